#pragma once

// What a page number looks like, and whether a column of numbers could be the page numbers of printed
// contents.

#include <optional>
#include <span>
#include <string_view>

namespace layout {

// Returns the number with which the text ends; nothing for one that is too long for a page.
std::optional<int> NumberAtEnd(std::u16string_view text);

// Returns whether it is "Page", "p" or "Seite", in small or capital letters.
bool IsPageWord(std::u16string_view word);

// Returns whether it reads as "Page 14", "p. 2", "Seite 1 von 3" or "P1-33".
bool IsLabelledPageNumber(std::u16string_view text);

// Pages are numbered upwards, and only a second list begins anew; the numbers of a table go up and down.
bool DoNumbersGoUpAndDown(std::span<const int> numbers);

}  // namespace layout
