#pragma once

#include <string_view>

namespace layout {

// Returns whether it is "12", or "- 12 -" without its blanks, of at most `longest` characters.
bool IsPageNumberText(std::u16string_view text, size_t longest);
// Returns whether "3/12" or "3 of 12" stands in it.
bool HasPageCount(std::u16string_view text);

}  // namespace layout
