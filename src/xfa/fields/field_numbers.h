#pragma once

// Texts of numbers and dates as fields keep and show them.

#include <optional>

#include "xfa/locale/locale.h"

namespace xfa {

// "0012.500" as "12.5". A field whose fraction may have any length (-1) keeps the zeros at the end.
CJXQ_WideString NormalizeNumber(CJXQ_WideView value, std::optional<int> fraction_digits = {});

// "1234567.5" as "1,234,567.5", with the symbols of the locale.
CJXQ_WideString GroupNumber(CJXQ_WideView value, const IJXQ_Locale& locale);

// Reads a number as people of the locale write it: "1.234,5 €" in German gives "1234.5". Nothing where
// thousands are parted in other places, as in "12.5".
std::optional<CJXQ_WideString> ReadLocalNumber(CJXQ_WideView text, const IJXQ_Locale& locale);

// "7,5 %" or "7,5" in German gives "0.075". Nothing for "0,08", which is a fraction already.
std::optional<CJXQ_WideString> ReadPercentage(CJXQ_WideView text, const IJXQ_Locale& locale);

// "-12.5" or "1e3", without anything that belongs to a language.
bool IsPlainNumber(CJXQ_WideView text);

// Rounds the fraction; nothing when there are too many digits before the point. -1: any number.
std::optional<CJXQ_WideString> LimitDigits(CJXQ_WideView value, int lead_digits, int fraction_digits);

struct DateAndTime {
  CJXQ_WideString date, time;
};
// Splits the value at a "T" or else a space. Nothing for a date or a time alone.
std::optional<DateAndTime> SplitDateTime(CJXQ_WideView value);

}  // namespace xfa
