#pragma once

// What lines are built of where their cells touch: single characters, and elements that go into a line whole.

#include "layout/generators/text/text_line.h"

namespace layout {

struct CJXQDFLR_CharData {
  static constexpr int kWholeElement = -1;

  // Returns whether it is a row of dashes, dots or underscores.
  bool IsLeaderRule() const;

  CJXQDFLR_ContentElement* element;
  int index = kWholeElement;  // of the character
  CJXQDFLR_Rect box{};        // in page space; levelled, if the block is slanted
  float font_size = kDefaultFontSize;
  bool runs_down = false;
  bool is_cjk = false;
  bool is_dot_like = false;
  bool is_tilde_like = false;  // also drawn over letters: it does not count for the height of a line
};

// Follows the order of the elements. Only those that gave any leave the list: blanks stay. `frame` is that of
// the whole block.
std::vector<CJXQDFLR_CharData> BuildCharData(ElementList& elements, const ReadingFrame& frame);

}  // namespace layout
