#pragma once

// In which script is a text written, and is it the stuff of formulas? For the same about elements see
// element_scripts.h.

#include <string_view>

#include "layout/basics/edition.h"

namespace layout {

// Asks for 95 % of the characters, blanks included.
bool IsMostlyArabicText(std::u16string_view text);
bool IsMostlyHebrewText(std::u16string_view text);
bool IsMostlyDevanagari(std::u16string_view text);
bool IsMostlyMyanmar(std::u16string_view text);
// Asks for more than 40 %.
bool IsMostlyMongolianText(std::u16string_view text);

// Returns whether it may be a misread mark.
constexpr bool IsRingChar(char32_t c) {
  return c == U'。' || c == 'o' || c == 'O' || c == '0' || c == 0xFFFE;
}
// Allows nothing but that script. A ring behind one of its letters is taken for a mark that has been misread.
bool IsThaiText(std::u16string_view text);
bool IsTibetanText(std::u16string_view text);

// Returns whether it has a Chinese, Japanese or Korean character.
bool HasCjkCharacter(std::u16string_view text);

// Returns whether it is Latin letters, digits and their punctuation; also for an empty text.
bool IsWesternText(std::u16string_view text, Edition edition);

// The same for one character; it may also be Greek, or a mathematical operator.
bool IsWesternOrMathChar(char32_t c, Edition edition);

// Returns whether it is dot and dash leaders only; false for an empty text.
bool HasLeadersOnly(std::u16string_view text);

// ---- Formulas

bool IsLargeOperatorChar(char32_t c);     // sums, products, integrals
bool IsFormulaDelimiterChar(char32_t c);  // brackets and their pieces, radicals, "=" and a few more
inline bool IsFormulaChar(char32_t c) { return IsLargeOperatorChar(c) || IsFormulaDelimiterChar(c); }
bool IsOperatorChar(char32_t c);
bool IsArrowOrComparisonChar(char32_t c);
// Returns whether it is a Chinese character that cannot be mistaken for an operator, as 一 can.
bool IsHanButNoOperator(char32_t c);

}  // namespace layout
