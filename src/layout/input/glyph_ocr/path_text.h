#pragma once

// Finds text that is drawn as paths, a glyph or a word each, and leaves out what belongs to drawings.

#include <span>
#include <vector>

#include "layout/input/glyph_ocr/text_picture.h"

namespace layout {

// Gives such paths their characters as parts, a few paths at a time.
class PathTextReader {
 public:
  // Chooses the paths and draws them. The job has a root, and both OCR models.
  explicit PathTextReader(CJXQDFLR_RecognizeContext& context);

  bool IsDone() const { return next_ == pictures_.size(); }
  void ReadNextBatch();

 private:
  void Judge(const TextPicture& picture, LineReading& reading);
  bool IsPathCoveredByHiddenText(const CJXQDFLR_ContentElement& path);

  CJXQDFLR_RecognizeContext& context_;
  std::vector<CJXQDFLR_Rect> hidden_texts_;
  std::vector<TextPicture> pictures_;
  std::vector<int> widths_;  // of the pictures
  size_t next_ = 0;
};

// Returns how many pictures of these widths, from the first on, go through the model together.
size_t CountNextBatch(std::span<const int> widths);

// Returns whether two boxes lie over each other like parts of one symbol, not side by side like letters.
bool ArePathBoxesStacked(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b);

// Removes those that are stacked with a path painted just before or after, unless one of those has the same
// box: a glyph is often filled first and then stroked. The paths are in painting order.
void FilterPathTextCandidates(ElementList& paths);

}  // namespace layout
