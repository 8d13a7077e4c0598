#pragma once

// How the numbers of a form are shown and typed.

#include <optional>
#include <string_view>
#include <vector>

#include "base/wide_string.h"
#include "pdf/interaction/field_event.h"

namespace scripting {

enum class SeparatorStyle {
  CommaPoint = 0,  // 1,234.56
  Point = 1,       // 1234.56
  PointComma = 2,  // 1.234,56
  Comma = 3,       // 1234,56
  Apostrophe = 4,  // 1'234.56
};

enum class NegativeStyle { Minus = 0, Red = 1, Parentheses = 2, RedParentheses = 3 };
constexpr bool IsRed(NegativeStyle style) {
  return style == NegativeStyle::Red || style == NegativeStyle::RedParentheses;
}

struct NumberFormat {
  int decimals = 0;  // at most 15
  SeparatorStyle separators = SeparatorStyle::CommaPoint;
  NegativeStyle negative = NegativeStyle::Minus;
  std::u16string_view currency = {};
  bool has_currency_first = false;
};

// "1,234.50" is 1234.50, "1,200" 1200, and "1.234,5" 1234,5. "1,5", "0,125" and "1.200" stay.
CJXQ_WideString WithoutThousandsMarks(std::u16string_view text);

struct FormattedNumber {
  CJXQ_WideString text;
  bool is_negative = false;
};

// The number at the start of the text, 0 if there is none. A comma marks decimals. NaN if it is too large.
double ReadDecimal(std::u16string_view text);

// Returns nothing for a blank value, which stays as it is.
std::optional<FormattedNumber> FormatNumber(std::u16string_view value, const NumberFormat& format);
// "0.256" is "26%".
std::optional<CJXQ_WideString> FormatPercent(std::u16string_view value, int decimals,
                                             SeparatorStyle separators);

// Returns whether it may be committed as a number, with a point or a comma. An exponent needs its sign.
bool IsNumericText(std::u16string_view text);

struct NumberKeystroke {
  bool is_accepted = true;
  bool turns_red = false;
};

// Checks what is being typed, pasted or committed. Of accepted characters the event gets the new value.
// Without a style for negative numbers nothing can be typed before a minus sign. Pasted amounts lose
// `currency`, other signs for money, and the marks between thousands.
NumberKeystroke CheckNumberKeystroke(CPDFSDK_FieldActionData& event, SeparatorStyle separators,
                                     std::optional<NegativeStyle> negative,
                                     std::u16string_view currency = {});

// The value with what is being typed in the place of the selection.
CJXQ_WideString MergeChange(const CPDFSDK_FieldActionData& event);

// "a12b345": 12 and 345.
std::vector<CJXQ_WideString> ExtractNumbers(std::u16string_view text);

}  // namespace scripting
