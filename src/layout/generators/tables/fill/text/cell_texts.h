#pragma once

// What kind of text stands in a cell?

#include <string_view>

#include "layout/framework/characters/text_checks.h"

namespace layout {

// "(a)", "（一）": a mark in brackets, which must be Latin, or Chinese. A plain number in brackets is none.
bool IsParenthesizedLabel(std::u16string_view text);
// Chinese, perhaps with numbers in it. Numbers alone are not.
bool IsMostlyDigitsOrHan(std::u16string_view text);
// ASCII, and more letters than digits.
bool IsMostlyAsciiAlphanumeric(std::u16string_view text);
// Any kind of number: digits, Roman numerals, fractions.
bool IsAllNumberChars(std::u16string_view text);
// Two lines of one number: "12,345" and ",678.90".
bool IsGroupedNumberPair(std::u16string_view first, std::u16string_view second);

// "2021", "2021年".
bool IsYearText(std::u16string_view text);
// Accepts also "2021年5月" and "2021年5月1日".
bool IsYearMonthDayText(std::u16string_view text);

// "Audited" or "unaudited", above the columns of a Chinese account.
bool IsAuditStatusText(std::u16string_view text);

// Chinese marks between clauses, and at the end of a sentence.
constexpr CharSet GetCjkPausePunctuationSet() { return U"\uFE50\uFF0C\u3001\uFE51\uFE55\uFF1B"; }
constexpr CharSet GetCjkStopPunctuationSet() { return U"\u3002\uFE52\uFF0E\uFE56\uFF1F\uFE57\uFF01"; }
// A clause that is more than a word, and not the last one.
bool EndsWithCjkPausePunctuation(std::u16string_view text);

}  // namespace layout
