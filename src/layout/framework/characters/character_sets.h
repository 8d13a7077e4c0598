#pragma once

// What the characters at the ends of a line, or of a cell, give away: a number, a label, the end of a clause.

#include "base/wide_string.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/text_checks.h"

namespace layout {

// ---- By Unicode's classes

inline bool IsUnicodeDigit(char32_t c) { return GetCharClass(c) == base::CharClass::Digit; }
inline bool IsMathSymbol(char32_t c) { return GetCharClass(c) == base::CharClass::MathSymbol; }
inline bool IsOpenPunctuation(char32_t c) { return GetCharClass(c) == base::CharClass::OpenPunctuation; }
inline bool IsClosePunctuation(char32_t c) { return GetCharClass(c) == base::CharClass::ClosePunctuation; }

bool CharHasClassInSet(char32_t c);  // digits, letters that have case, mathematical symbols
bool IsDigitMathLowerOrPunctChar(
    char32_t c);  // digits, small letters, mathematical symbols, most punctuation
bool IsPunctuationOrEnclosedNumberChar(char32_t c);  // also mathematical symbols
bool IsNonSpacingMarkOrHiragana(char32_t c);
bool IsLatinLowercaseChar(char32_t c);
inline bool IsCjkScriptChar(char32_t c) { return IsCjkScript(GetUnicodeScript(c)); }

// ---- By the character

// Returns whether a sentence or a clause ends there: full stops, colons, commas and semicolons.
constexpr bool IsSentenceEndChar(char32_t c) {
  return IsOneOf(c, U".:,;\u2024\u3002\uFE10\uFE12\uFE13\uFE14\uFE50\uFE54\uFE55\uFF0C\uFF1A\uFF1B\uFF61");
}
constexpr bool IsBasicColonChar(char32_t c) { return IsOneOf(c, U":\uFE13\uFE55\uFF1A"); }
// Returns whether it stands behind a number in a list, or leads to one.
constexpr bool IsLeaderDotChar(char32_t c) {
  return IsOneOf(
      c,
      U".\u00B7\u0387\u2022\u2024\u2025\u2026\u2504\u2505\u2508\u2509\u3001\uFE11\uFE51\uFF0E\uFF64"
      U"\uFF65");
}
constexpr bool IsEmDashChar(char32_t c) { return c == U'—'; }
constexpr bool IsDashOrTildeChar(char32_t c) { return IsOneOf(c, U"-—~"); }
constexpr bool IsEqualsSignChar(char32_t c) { return IsOneOf(c, U"=\u207C\u208C\u2260\u2A75"); }
constexpr bool IsLowercaseOChar(char32_t c) { return c == 'o'; }
constexpr bool IsPlusChar(char32_t c) { return c == '+'; }
constexpr bool IsChineseNumeralChar(char32_t c) { return IsOneOf(c, U"零一二三四五六七八九十百千"); }
inline bool IsDigitOrChineseNumeral(char32_t c) { return IsUnicodeDigit(c) || IsChineseNumeralChar(c); }

// Returns whether numbers in lists are made of it, the marks between their parts included.
bool IsNumberingChar(char32_t c);
// Returns whether the label of an option in a question can begin with it: "(", "A", "①".
bool IsListMarkerLeadChar(char32_t c);

constexpr bool IsDigitOfAnyWidth(char32_t c) {  // "7" or "７"
  return base::InRange(c, '0', '9') || base::InRange(c, U'０', U'９');
}
constexpr bool IsLatinLetterOrFullwidth(char32_t c) {
  using base::InRange;
  return InRange(c, 'a', 'z') || InRange(c, 'A', 'Z') || InRange(c, U'ａ', U'ｚ') || InRange(c, U'Ａ', U'Ｚ');
}

// Returns whether Chinese names often begin with it. IsChineseSurname knows the complete names.
bool IsCommonSurnameChar(char32_t c);

// ---- In texts

inline bool IsCjkClosingOrSeparatorText(std::u16string_view text) {
  return std::ranges::any_of(text, IsSentenceEndChar);
}
bool AnyTextHasSeparatorChar(std::span<const CJXQ_WideString> texts);

}  // namespace layout
