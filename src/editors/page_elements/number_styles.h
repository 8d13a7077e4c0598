#pragma once

// Numbers as headers and footers print them.

#include <string>

namespace editors {

enum class ChineseDigits { Financial = 0, Plain = 1 };

std::u16string GetCircledNumber(int number);  // 0 to 50; 0 is empty
std::u16string FormatChineseNumber(int number, ChineseDigits digits);
std::u16string FormatChineseGroup(int number, ChineseDigits digits);  // 0 to 9999; 0 is empty
// Writes 1 as A and 27 as AA; below 1 the text is empty.
std::u16string FormatLetters(int number, bool lower_case);

}  // namespace editors
