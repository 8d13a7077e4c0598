#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <unordered_set>
#include <vector>

#include "pdf/page/state/clip_path.h"
#include "pdf/text/merge/box_index.h"
#include "pdf/text/merge/merge_records.h"

class IJXQ_Page;

namespace pdf {

// Text records by writing direction and by angle in whole degrees.
struct TextGroups {
  // Joins the horizontal texts, the vertical ones, then the contents.
  TextGroup Concatenated() const;

  std::map<int, TextGroup> horizontal;
  std::map<int, TextGroup> vertical;
  TextGroup contents;  // of forms that are marked as a table of contents
};

// The forms around an object, as far as they show in it.
struct FormNesting {
  CJXQPDF_FormObject* form = nullptr;  // the innermost
  CJXQ_Matrix matrix;
  float fill_alpha = 1;
  float stroke_alpha = 1;
  CJXQPDF_ClipPath clip = {};  // of them all, where the outermost stands
  bool is_watermark = false;
};

// Returns whether the host has told the engine that it edits pages.
bool RunsInEditor();

}  // namespace pdf

// Collects the text objects of a page or form into groups and puts each into reading order. Unless the mode
// keeps forms, this changes the page: text is lifted out of its forms. One thread at a time may use it.
class CPDFSDK_TextObjMerge {
 public:
  virtual ~CPDFSDK_TextObjMerge() = default;

  virtual void SetMergeOption(IJXQ_Page* page) { option_page_ = page; }
  // Text is turned upright about the centre of this one's box instead of the collected list's; may be null.
  void SetBoxOwner(const CJXQPDF_PageObjects* owner) { box_owner_ = owner; }

  // Empties the groups.
  virtual std::vector<CJXQPDF_PageObject*> TakeTextObjects();
  virtual void AddTextObject(std::shared_ptr<TextObjAttr> attr);
  virtual bool IsAttachedScript(const TextObjAttr& /*previous*/, const TextObjAttr& /*candidate*/) const {
    return false;
  }

 protected:
  bool HasMode(uint32_t any_of) const { return (mode_ & any_of) != 0; }
  bool KeepsForms() const { return HasMode(pdf::merge_mode::kKeepForms | pdf::merge_mode::kReading); }

  // ---- object_collection.cpp ----
  void ResetMerge();
  void CollectPageObjects(CJXQPDF_PageObjects& owner, uint32_t mode, const CJXQ_Matrix* matrix);
  // The objects of `nesting.form`, or without one of `owner`.
  void WalkObjectList(CJXQPDF_PageObjects& owner, const pdf::FormNesting& nesting = {});
  bool IsFormContentTaken(const CJXQPDF_FormObject& form) const;
  // Files a record, unless nothing of the object shows.
  bool MakeTextObjAttr(const CJXQPDF_PageObjects& owner, CJXQPDF_TextObject& text,
                       const pdf::FormNesting& nesting);
  void AddPathRect(const CJXQPDF_PageObjects& owner, CJXQPDF_PathObject& path,
                   const pdf::FormNesting& nesting);
  // Collects the paths for kReading, whose walk passes over them.
  void CollectPathsLate();
  CJXQ_Matrix UprightRotation(const CJXQPDF_PageObjects& owner, float degrees) const;

  // ---- reading_order.cpp ----
  // Rows from top to bottom, each from left to right; marks superscripts and subscripts as attached.
  void OrderGroup(pdf::TextGroup& group) const;
  // Makes one text object of those that go on with each other. `group` is in order.
  void JoinAdjacentObjects(CJXQPDF_PageObjects& owner, pdf::TextGroup& group) const;

  // ---- separators.cpp ----
  // Prepares SeparatorBetween. With too many paths there is no index, and nothing separates.
  void IndexPaths();
  bool SeparatorBetween(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) const;
  bool ObjectBetweenInContentOrder(const TextObjAttr& a, const TextObjAttr& b) const;

  pdf::TextGroups groups_;
  pdf::TextGroups content_order_;             // only with kReading
  std::map<int, pdf::TextGroup> watermarks_;  // by angle; without kReading they are like other texts
  std::vector<MergePathRect> paths_;
  std::optional<pdf::BoxIndex> path_index_;                      // of paths_, see IndexPaths
  std::unordered_set<const CJXQPDF_PathObject*> claimed_paths_;  // decorations separate nothing
  std::vector<CJXQ_FloatRect> grid_rules_;                       // of tables that are drawn as one path
  CJXQPDF_PageObjects* page_ = nullptr;
  CJXQ_Matrix page_matrix_;
  const CJXQPDF_PageObjects* box_owner_ = nullptr;
  IJXQ_Page* option_page_ = nullptr;
  uint32_t mode_ = 0;
};
