#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/geometry.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/page/fwd.h"
#include "pdf/page/page_object.h"

class CJXQPDF_ContentParser;
class IJXQ_Pause;

struct CJXQPDF_ContentParseOptions {
  bool text_only = false;  // no paths, images or shadings
  bool keep_marked_content = true;
  bool separate_forms = true;  // else a form's objects go straight into the list of its user
  bool decode_inline_images = false;
  bool measure_texts = true;  // else when somebody asks; clips around them that cut nothing off then stay
};

namespace pdf {

enum class ParseState : std::uint8_t { NotParsed = 0, Parsing = 1, Parsed = 2 };

// What the "Group" of a page or form says.
struct Transparency {
  bool group = false;
  bool isolated = false;
  bool knockout = false;
};

}  // namespace pdf

// The objects of a page or form in painting order, and where they were parsed from. One thread at a time
// may use it.
class CJXQPDF_PageObjects {
 public:
  using ObjectList = std::vector<std::unique_ptr<CJXQPDF_PageObject>>;

  // A bare list, without content to parse.
  CJXQPDF_PageObjects();
  CJXQPDF_PageObjects(const CJXQPDF_PageObjects&) = delete;
  CJXQPDF_PageObjects& operator=(const CJXQPDF_PageObjects&) = delete;
  virtual ~CJXQPDF_PageObjects();

  // These are borrowed; each may be null.
  CJXQPDF_Document* GetDocument() const { return document_; }
  CJXQPDF_Dictionary* GetDict() const { return dictionary_; }  // of the page, or of the form's stream
  CJXQPDF_Dictionary* GetResources() const { return resources_; }
  CJXQPDF_Dictionary* GetPageResources() const { return page_resources_; }
  void SetResources(CJXQPDF_Dictionary* resources) { resources_ = resources; }

  // A page's crop box within its media box; all zero for a form.
  const CJXQ_FloatRect& GetBBox() const { return bbox_; }
  const pdf::Transparency& GetTransparency() const { return transparency_; }
  // Returns whether the content uses a blend mode that needs the alpha of what lies beneath.
  bool IsBackgroundAlphaNeeded() const { return background_alpha_needed_; }
  void SetBackgroundAlphaNeeded() { background_alpha_needed_ = true; }

  // Parses until the content ends or `pause` asks for a break. Call again while the state is Parsing.
  void ContinueParse(IJXQ_Pause* pause = nullptr);
  pdf::ParseState GetParseState() const { return parse_state_; }
  // Returns false while the list lacks some of the content: not yet parsed, parsed for its text only, or cut
  // short by a limit. Content written from such a list would lose the rest.
  bool IsCompletelyParsed() const { return completely_parsed_; }
  // Returns whether a limit on hostile content has cut anything off, here or in a form within.
  bool HasLostContent() const { return has_lost_content_; }

  const ObjectList& GetObjects() const { return objects_; }
  std::size_t CountObjects() const { return objects_.size(); }
  // Returns another number whenever the list has changed.
  std::uint64_t GetRevision() const { return revision_; }
  // Returns null beyond the end.
  CJXQPDF_PageObject* GetObjectAtIndex(std::size_t index) const;
  std::optional<std::size_t> GetObjectIndex(const CJXQPDF_PageObject* object) const;
  // The box around the boxes of all objects.
  CJXQ_FloatRect CalcBoundingBox() const;

  template <class Object>
  Object& AppendObject(std::unique_ptr<Object> object) {
    ForgetPlaces();
    Object& appended = *object;
    objects_.push_back(std::move(object));
    return appended;
  }
  // The object gets this index: 0 is painted first, beyond the end appends.
  CJXQPDF_PageObject& InsertObject(std::size_t index, std::unique_ptr<CJXQPDF_PageObject> object);
  // Returns null beyond the end.
  std::unique_ptr<CJXQPDF_PageObject> RemoveObject(std::size_t index);
  // Returns those that were on the list, in its order.
  ObjectList RemoveObjects(const std::unordered_set<const CJXQPDF_PageObject*>& objects);

  // The index names objects of the list that are shown, but left out when the content is written again. An
  // object that is removed leaves the index too.
  void RegisterObject(const CJXQPDF_PageObject* object) { object_index_.insert(object); }
  void UnregisterObject(const CJXQPDF_PageObject* object) { object_index_.erase(object); }
  bool IsObjectInIndex(const CJXQPDF_PageObject* object) const { return object_index_.contains(object); }
  void ClearObjectIndex() { object_index_.clear(); }

 protected:
  void LoadTransparencyInfo();
  void BeginParsing(std::unique_ptr<CJXQPDF_ContentParser> parser);
  // Destroys all objects and goes back to NotParsed.
  void ClearContent();

  CJXQPDF_Document* document_ = nullptr;
  CJXQPDF_Dictionary* dictionary_ = nullptr;
  CJXQPDF_Dictionary* resources_ = nullptr;
  CJXQPDF_Dictionary* page_resources_ = nullptr;
  CJXQ_FloatRect bbox_;
  pdf::Transparency transparency_;
  pdf::ParseState parse_state_ = pdf::ParseState::NotParsed;
  bool completely_parsed_ = false;
  bool has_lost_content_ = false;

 private:
  bool background_alpha_needed_ = false;
  // To be called with each change of the list.
  void ForgetPlaces() {
    ++revision_;
    steps_of_search_ = 0;
    if (!places_.empty()) places_.clear();
  }

  ObjectList objects_;
  std::uint64_t revision_ = 0;
  // Where each object is, once many were looked for since the list last changed.
  mutable std::unordered_map<const CJXQPDF_PageObject*, std::size_t> places_;
  mutable std::size_t steps_of_search_ = 0;
  std::unique_ptr<CJXQPDF_ContentParser> parser_;  // while the state is Parsing
  std::unordered_set<const CJXQPDF_PageObject*> object_index_;
};
