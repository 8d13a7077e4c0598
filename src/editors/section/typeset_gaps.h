#pragma once

// Chinese and Japanese are set with thin gaps before and behind Latin letters and numbers, as in "12月1日".
// Nobody has typed them: keys act on the letters beside them.

#include "pdf/edit/edit.h"

namespace editors {

// Places in a text, as the caret counts them.
struct GapRange {
  int begin, end;
  bool IsEmpty() const { return begin == end; }
  bool operator==(const GapRange&) const = default;
};

// Returns the gaps between the caret and the letter before it, or behind it. Empty if there are none.
GapRange FindGapsBefore(CJXQ_Edit& edit, int caret);
GapRange FindGapsBehind(CJXQ_Edit& edit, int caret);

// Returns where a character goes that is typed at the caret: an ideograph next to ideographs, a digit next to
// its number, and each with one gap before the other kind. The range holds gaps that it has no use for.
GapRange FindPlaceAmongGaps(CJXQ_Edit& edit, int caret, char32_t character);

}  // namespace editors
