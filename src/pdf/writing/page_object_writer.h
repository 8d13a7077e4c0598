#pragma once

#include <optional>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "pdf/page/page_objects.h"
#include "pdf/writing/state_writer.h"

namespace pdf {

// Writes objects of one page or form as operators, each between a "q" and a "Q" of its own. Only marked
// content and great numbers of clips reach from one object to the next. Of a form object it writes the use,
// not the content.
class PageObjectWriter {
 public:
  // The owner has a document.
  PageObjectWriter(CJXQPDF_PageObjects& owner, ResourceNames::Mode mode, ContentText& content);

  // Passes over what has nothing to show, and what the owner's index leaves out.
  void Write(const CJXQPDF_PageObject& object);
  void Finish();

 private:
  bool IsWrittenAsClip(const CJXQPDF_PageObject& object);
  bool HasOwnActualText(const CJXQPDF_PageObject& object);
  void WriteTextObject(const CJXQPDF_TextObject& text);
  void WritePathObject(const CJXQPDF_PathObject& path);
  void WriteImageObject(const CJXQPDF_ImageObject& image);
  void WriteShadingObject(const CJXQPDF_ShadingObject& shading);
  void WriteFormObject(const CJXQPDF_FormObject& form);

  void WriteMarks(const CJXQPDF_ContentMarks& marks);
  void WriteMark(const CJXQPDF_MarkedContentItem& mark);
  void WriteEmptySequences();
  using ClipPaths = base::SharedStack<CJXQPDF_ClipPathData::Entry>;
  void ShareClipPaths(ClipPaths paths);
  void WriteClip(const CJXQPDF_PageObject& object);
  void WriteClipPaths(std::span<const CJXQPDF_ClipPathData::Entry* const> paths);
  std::vector<const CJXQPDF_ClipPathData::Entry*> EffectiveClipPaths(const CJXQPDF_PageObject& object) const;
  const MatrixAsRead* SpaceAsRead(const CJXQPDF_TextObject& text) const;
  void WriteTextMatrix(const CJXQPDF_TextObject& text, const MatrixAsRead* space = nullptr);

  CJXQPDF_PageObjects& owner_;
  ContentText& content_;
  ResourceNames names_;
  StateWriter state_;
  CJXQPDF_ContentMarks open_marks_;
  std::unordered_set<int> numbers_;  // "MCID" of all marks so far
  ClipPaths shared_clip_paths_;
  // Both are found on first use. The latter tells how many objects are marked with the same properties.
  std::optional<std::unordered_set<uint64_t>> clip_origins_;
  std::optional<std::unordered_map<const CJXQPDF_Dictionary*, int>> actual_texts_;
};

}  // namespace pdf
