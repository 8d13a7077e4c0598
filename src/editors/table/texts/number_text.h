#pragma once

// Finds and converts numbers as people write them: "1,200.50", "1.200,50", "-3", "12%". They remain
// text, so that no digit is lost.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace editors {

// Writes amounts as FindNumber reads them: "−$1'200" becomes "-1200". Call it before SplitWords.
std::u16string WithPlainSigns(std::u16string_view text);
// Blanks between thousands part no words, but the ends of lines do.
std::vector<std::u16string> SplitWords(std::u16string_view text);
// Tells whether the number at the start of a word is written as in "45,50", "1.234,5" or "1.234.567". In
// "1,234" the comma parts thousands.
bool HasDecimalComma(std::u16string_view word);
// Returns the number at the start of a word, with a point before its fraction and without thousands
// separators; nothing if there is none. "1.234" has thousands if numbers beside it have decimal commas.
std::optional<std::string> FindNumber(std::u16string_view word, bool others_have_decimal_commas = false);
// Removes "+" and unnecessary zeros. A single character is returned as it is.
std::string NormalizeNumber(std::string_view number);
// Converts "12.5%" into "0.125". Returns nothing if the number is not a percentage.
std::optional<std::string> PercentToDecimal(std::string_view number);
// Converts "0.125" into "12.5%", and "0.005" into ".5%".
std::string DecimalToPercent(std::string_view number);

}  // namespace editors
