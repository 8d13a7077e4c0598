#pragma once

// What kind of text stands in a cell?

#include <string_view>

#include "layout/framework/characters/text_checks.h"

namespace layout {

// Returns whether it is a mark in brackets, which must be Latin, or Chinese: "(a)", "（一）". A plain number
// in brackets is none.
bool IsParenthesizedLabel(std::u16string_view text);
// Returns whether it is Chinese, perhaps with numbers in it. Numbers alone are not.
bool IsMostlyDigitsOrHan(std::u16string_view text);
// Returns whether it is ASCII, and has more letters than digits.
bool IsMostlyAsciiAlphanumeric(std::u16string_view text);
// Returns whether it is any kind of number: digits, Roman numerals, fractions.
bool IsAllNumberChars(std::u16string_view text);
// Returns whether it has digits and no letters: "1,234.5", "-7 %", "2021".
bool IsNumberWithoutWords(std::u16string_view text);
// Returns whether they are two lines of one number: "12,345" and ",678.90".
bool IsGroupedNumberPair(std::u16string_view first, std::u16string_view second);

// Returns whether it is a year: "2021", "2021年".
bool IsYearText(std::u16string_view text);
// Returns whether it is a date. Accepts also "2021年5月" and "2021年5月1日".
bool IsYearMonthDayText(std::u16string_view text);

// Returns whether it is "audited" or "unaudited", which stands above the columns of a Chinese account.
bool IsAuditStatusText(std::u16string_view text);

// Chinese marks between clauses, and at the end of a sentence.
constexpr CharSet GetCjkPausePunctuationSet() { return U"\uFE50\uFF0C\u3001\uFE51\uFE55\uFF1B"; }
constexpr CharSet GetCjkStopPunctuationSet() { return U"\u3002\uFE52\uFF0E\uFE56\uFF1F\uFE57\uFF01"; }
// Returns whether it is a clause that is more than a word, and not the last one.
bool EndsWithCjkPausePunctuation(std::u16string_view text);

}  // namespace layout
