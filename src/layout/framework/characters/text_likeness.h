#pragma once

// Is one text another with a few letters changed? And does it have the leader dots of a table of contents?

#include <string_view>

namespace layout {

// Returns how many characters differ, are missing or too many. What one of the texts has in front of the
// other counts nothing.
int EditDistance(std::u16string_view a, std::u16string_view b);

// Asks for more than seven dots in a row.
bool HasLeaderDots(std::u16string_view text);

}  // namespace layout
