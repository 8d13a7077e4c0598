#pragma once

// Finds and converts numbers as people write them: "1,200.50", "1.200,50", "-3", "12%". They remain
// text, so that no digit is lost.

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace editors {

struct Amount {
  std::u16string number;  // as FindNumber reads it: "-1.200,50"
  bool is_money = false;
};
// Returns the amounts in the lines of a text. Where one stands alone in its line, its sign may be anywhere,
// and brackets are a minus, too: "-$500", "- 500 €", "500.00-", "($ 500)". In "25 (2)" they hold a note, and
// a single amount in brackets below words or one other amount is a remark: "VAT" above "(19 %)".
std::vector<Amount> FindAmounts(std::u16string_view text);
// Returns the comma or the point. Amounts that make sense in one way only, such as "45,50" or "0.375", tell
// it for those beside them. If none does, "1.234" has a fraction, but money has no three decimals.
char16_t FindDecimalSign(std::span<const Amount> amounts);
// Returns the number at the start of a word, with a point before its fraction and without thousands
// separators; nothing if there is none. The usual decimal sign decides what "1.234" and "1,234" mean.
std::optional<std::string> FindNumber(std::u16string_view word, char16_t usual_decimal_sign = u'.');
// Removes "+" and unnecessary zeros. A single character is returned as it is.
std::string NormalizeNumber(std::string_view number);
// Converts "12.5%" into "0.125". Returns nothing if the number is not a percentage.
std::optional<std::string> PercentToDecimal(std::string_view number);
// Converts "0.125" into "12.5%", and "0.005" into ".5%".
std::string DecimalToPercent(std::string_view number);

}  // namespace editors
