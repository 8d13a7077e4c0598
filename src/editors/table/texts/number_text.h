#pragma once

// Numbers as people write them into cells: "1,200.50", "-3", "12%". They stay texts, so that no digit is
// lost.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace editors {

std::vector<std::u16string_view> SplitWords(std::u16string_view text);
// The number at the start of a word, without its separators of thousands; nothing if no digit is there.
std::optional<std::string> FindNumber(std::u16string_view word);
// Without "+" and needless zeros. A single character stays as it is.
std::string NormalizeNumber(std::string_view number);
// "12.5%" is "0.125". Nothing for a number that is no percentage.
std::optional<std::string> PercentToDecimal(std::string_view number);
// "0.125" is "12.5%", and "0.005" is ".5%".
std::string DecimalToPercent(std::string_view number);

}  // namespace editors
