#pragma once

#include <string_view>

namespace editors {

// The parser needs minutes, or all of the stack, for elements that lie a hundred thousand deep. So they are
// counted before: false for HTML that nests deeper than any program writes it, or that leaves so many
// elements open that the parser would have to repeat them everywhere.
bool IsParsable(std::string_view html);

}  // namespace editors
