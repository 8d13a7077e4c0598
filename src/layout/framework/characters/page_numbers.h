#pragma once

// Could a column of numbers be the page numbers of printed contents?

#include <optional>
#include <span>
#include <string_view>

namespace layout {

// Returns the number with which the text ends; nothing for one that is too long for a page.
std::optional<int> NumberAtEnd(std::u16string_view text);

// Pages are numbered upwards, and only a second list begins anew; the numbers of a table go up and down.
bool DoNumbersGoUpAndDown(std::span<const int> numbers);

}  // namespace layout
