#pragma once

// Which rectangles cover a selection, and which word lies at a point? Asked of an edit engine; points and
// rectangles are those of the text before it is turned.

#include <optional>
#include <vector>

#include "pdf/edit/edit.h"

namespace editors {

// Text of one line that stands together.
struct TextStretch {
  CJXQ_FloatRect rect;
  bool right_to_left = false;
};

std::vector<TextStretch> StretchesOfSelection(CJXQ_Edit& edit);
// One for each line, as a rule. Right-to-left text is never cut into words.
std::vector<TextStretch> StretchesOfText(CJXQ_Edit& edit);

// Characters, counted from 1.
struct CharacterSpan {
  int first = -1, last = -1;
};
// The Latin word at the point, or the single character there if it is no letter. Nothing in an empty text.
std::optional<CharacterSpan> WordAtPoint(CJXQ_Edit& edit, CJXQ_PointF point);

}  // namespace editors
