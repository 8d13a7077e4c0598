#pragma once

#include <optional>
#include <string_view>

#include "layout/basics/ranges.h"

namespace layout {

// Returns where "References" stands in the text, in either language that the rules know.
std::optional<CJXQDFLR_IntRange> FindReferenceHeading(std::u16string_view text, int from);

// The next place from `from` on where a label may begin: a number, or a letter with a point. -1 when there is
// none.
int FindNumber(std::u16string_view text, int from);
int FindLetterLabel(std::u16string_view text, int from);

}  // namespace layout
