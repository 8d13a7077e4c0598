/*
 * Checks how form fields show and accept numbers, dates, masked texts and sums, largely through
 * tables of inputs with their expected results. For what is typed, Typing() builds an event, the
 * check under test changes it in place, and the event is compared afterwards. Dates are read
 * against the fixed kNow, so the results do not depend on the day of the run.
 */
#include <gtest/gtest.h>

#include "scripting/formats/date_formats.h"
#include "scripting/formats/masks.h"
#include "scripting/formats/number_formats.h"
#include "scripting/formats/sums.h"

namespace {

using scripting::NegativeStyle;
using scripting::NumberFormat;
using scripting::SeparatorStyle;

// The change replaces the characters of `value` from `start` up to `end`; if both are equal it is
// inserted there.
CPDFSDK_FieldActionData Typing(const char16_t* value, const char16_t* change, int start, int end) {
  CPDFSDK_FieldActionData event;
  event.value = value;
  event.change = change;
  event.selection_start = start;
  event.selection_end = end;
  return event;
}

TEST(NumberFormats, ShowNumbers) {
  // Halves are rounded away from zero by the decimal digits, not by the double: 1.005 gives 1.01
  // although its double lies slightly below. A comma in a value groups or marks decimals depending
  // on what follows: "12,000" is twelve thousand and "1,5" is one and a half, but with
  // SeparatorStyle::Comma "1,125" has three decimals.
  const struct {
    const char16_t* value;
    NumberFormat format;
    const char16_t* text;
  } kCases[] = {
      {u"1234.5", {.decimals = 2}, u"1,234.50"},
      {u"1234567,5", {.decimals = 2, .separators = SeparatorStyle::PointComma}, u"1.234.567,50"},
      {u" 1234.5 ", {.decimals = 1, .separators = SeparatorStyle::Apostrophe}, u"1'234.5"},
      {u"5551234567", {.separators = SeparatorStyle::Point}, u"5551234567"},
      {u"999999.5", {}, u"1,000,000"},
      {u"1.005", {.decimals = 2}, u"1.01"},
      {u"-0.004", {.decimals = 2}, u"-0.00"},
      {u"150.385", {.decimals = 2}, u"150.39"},
      {u"150.38499999999999", {.decimals = 2}, u"150.39"},  // as some calculate it
      {u"150.3849", {.decimals = 2}, u"150.38"},
      {u"-150.385", {.decimals = 2}, u"-150.39"},
      {u"-2.7e-17", {.decimals = 2}, u"0.00"},
      {u"1234567890.12", {.decimals = 6, .separators = SeparatorStyle::Point}, u"1234567890.120000"},
      {u"2.5", {}, u"3"},
      {u"1,234.50", {.decimals = 2}, u"1,234.50"},
      {u"12,000", {.decimals = 2}, u"12,000.00"},
      {u"1,5", {.decimals = 2}, u"1.50"},
      {u"1,125", {.decimals = 3, .separators = SeparatorStyle::Comma}, u"1,125"},
      {u"-1234.5",
       {.decimals = 2,
        .negative = NegativeStyle::RedParentheses,
        .currency = u"$",
        .has_currency_first = true},
       u"($1,234.50)"},
      {u"-7", {.currency = u" €"}, u"-7 €"},
      {u"1e300", {.decimals = 99, .separators = SeparatorStyle::Point}, nullptr},
      {u"12abc", {}, u"12"},
      {u"abc", {}, u"0"},
  };
  for (const auto& c : kCases) {
    const auto shown = scripting::FormatNumber(c.value, c.format);
    ASSERT_TRUE(shown);
    // Without a text just the length is compared: 301 digits, the point and 15 decimals make 317,
    // so the 99 decimals asked for are cut down.
    if (c.text)
      EXPECT_EQ(shown->text, c.text);
    else
      EXPECT_EQ(shown->text.size(), 317u);  // 301 digits, 15 of them behind the point
  }
  // Blanks are no number and 1e999 is beyond a double, so both give nothing, unlike "abc", which
  // is shown as 0.
  EXPECT_FALSE(scripting::FormatNumber(u"  ", {}));
  EXPECT_FALSE(scripting::FormatNumber(u"1e999", {}));
  EXPECT_EQ(scripting::FormatPercent(u"0,256", 1, SeparatorStyle::Comma), u"25,6%");
  EXPECT_EQ(scripting::FormatPercent(u"-1", 0, SeparatorStyle::CommaPoint), u"-100%");
}

TEST(NumberFormats, CheckWhatIsTyped) {
  // A sign is accepted only in front, and "3" before "-12" only if it replaces the sign. The
  // selection from -5 to 900 lies outside of the text, and the change is then appended. In pasted
  // text a separator must suit the style: "2.500" has a whole group of three behind the point and
  // becomes 2500, while "12.50" is refused.
  const struct {
    const char16_t *value, *change;
    int start, end;
    SeparatorStyle separators;
    const char16_t* result;  // null if it is refused
  } kCases[] = {
      {u"12", u"5", 2, 2, {}, u"125"},
      {u"12", u"1a", 2, 2, {}, nullptr},
      {u"12", u".", 2, 2, SeparatorStyle::PointComma, nullptr},
      {u"12", u",", 2, 2, SeparatorStyle::PointComma, u"12,"},
      {u"1.2", u".", 3, 3, {}, nullptr},
      {u"1.2", u"3.1", 0, 3, {}, u"3.1"},
      {u"12", u"-", 0, 0, {}, u"-12"},
      {u"12", u"-", 1, 1, {}, nullptr},
      {u"-12", u"3", 0, 0, {}, nullptr},
      {u"-12", u"3", 0, 1, {}, u"312"},
      {u"12", u"3", -5, 900, {}, u"123"},
      // Pasted amounts
      {u"", u"-$1,234.56 ", 0, 0, {}, u"-1234.56"},
      {u"", u"1'234.50 CHF", 0, 0, {}, u"1234.50"},
      {u"", u"1\u00A0234\u00A0567,5 €", 0, 0, SeparatorStyle::PointComma, u"1234567,5"},
      {u"", u"2.500", 0, 0, SeparatorStyle::PointComma, u"2500"},
      {u"", u"12,50", 0, 0, {}, nullptr},
      {u"", u"12.50", 0, 0, SeparatorStyle::PointComma, nullptr},
      {u"7", u"$ ", 0, 1, {}, nullptr},
  };
  for (const auto& c : kCases) {
    CPDFSDK_FieldActionData event = Typing(c.value, c.change, c.start, c.end);
    // The currency is the same for all cases, but "$" and "€" are dropped from pasted amounts
    // without being named here.
    const bool accepted = scripting::CheckNumberKeystroke(event, c.separators, {}, u" CHF").is_accepted;
    EXPECT_EQ(accepted, c.result != nullptr) << CJXQ_WideString(c.value).UTF8Encode();
    // A refused change must leave the value as it was.
    EXPECT_EQ(event.value, c.result ? c.result : c.value);
  }
  // A comma may stand for the point, but grouped numbers do not pass. An exponent needs its minus:
  // "1e-5" passes and "1e5" does not.
  for (const char16_t* const number : {u"", u" 12 ", u"-1,5", u"+.5", u"1e-5"})
    EXPECT_TRUE(scripting::IsNumericText(number)) << CJXQ_WideString(number).UTF8Encode();
  for (const char16_t* const other : {u"1e5", u"1e", u"1,234.56", u"1-2", u"1 2", u"abc"})
    EXPECT_FALSE(scripting::IsNumericText(other)) << CJXQ_WideString(other).UTF8Encode();
}

// A Friday.
const scripting::WallTime kNow = scripting::ScriptMakeDate({2024, 1, 5, 13, 4, 9});

TEST(DateFormats, ReadAndShowDates) {
  // What a value leaves out comes from kNow, hence 13:04:09 behind the dates and 2024-01-05 before
  // the times. Several rows do not fit their format and are read by their numbers alone, such as
  // "2020-03-07" under "mm/dd/yyyy". The row of nines fails both ways: there is no month 99, and
  // its numbers are 9999 three times.
  const struct {
    const char16_t *value, *read_as, *text;  // null if it is no date
  } kCases[] = {
      {u"3/7/2021", u"mm/dd/yyyy", u"2021-03-07 13:04:09"},
      {u"1-2-03", u"m/d/yy", u"2003-01-02 13:04:09"},
      {u"Nov 23, 2021", u"mmm d, yyyy", u"2021-11-23 13:04:09"},
      {u"3/7/85", u"mm/dd/yyyy", u"1985-03-07 13:04:09"},
      {u"3/7/2021", u"yyyy-mm-dd", u"2021-03-07 13:04:09"},
      {u"12/5/21", u"yyyy-mm-dd", nullptr},  // not in 2012
      {u"21-3-7", u"yyyy-mm-dd", u"2021-03-07 13:04:09"},
      {u"23-november-21", u"d-mmmm-yy", u"2021-11-23 13:04:09"},
      {u"2020-03-07", u"mm/dd/yyyy", u"2020-03-07 13:04:09"},
      {u"31.12.1999", u"mm/dd/yyyy", u"1999-12-31 13:04:09"},
      {u"13/45/2020", u"mm/dd/yyyy", nullptr},
      {u"31.2.2025", u"d.m.yyyy", nullptr},
      {u"abc", u"mm/dd/yyyy", nullptr},
      {u"", u"mm/dd/yyyy", u"2024-01-05 13:04:09"},
      {u"5:30", u"h:MM tt", u"2024-01-05 05:30:09"},
      {u"5:30 pm", u"h:MM tt", u"2024-01-05 17:30:09"},
      {u"5:30PM", u"h:MM tt", u"2024-01-05 17:30:09"},
      {u"5:30 p.m.", u"h:MM tt", u"2024-01-05 17:30:09"},
      {u"5:30 PM", u"HH:MM", u"2024-01-05 17:30:09"},
      {u"12:30 pm", u"h:MM tt", u"2024-01-05 12:30:09"},
      {u"12:30 am", u"h:MM tt", u"2024-01-05 00:30:09"},
      {u"5 30", u"HH:MM", nullptr},
      {u"25:10", u"HH:MM", nullptr},
      {u"99999999999999999999", u"yyyymmdd", nullptr},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(CJXQ_WideString(c.value).UTF8Encode());
    const auto time = scripting::ParseDateWithFormat(c.value, c.read_as, kNow);
    ASSERT_EQ(time.has_value(), c.text != nullptr);
    // Nothing was expected here, so there is no text to compare.
    if (!time) continue;
    EXPECT_EQ(scripting::FormatDateWithFormat(*time, u"yyyy-mm-dd HH:MM:ss"), c.text);
  }
  EXPECT_EQ(scripting::FormatDateWithFormat(kNow, u"mmmm d, yy h:MM tt"), u"January 5, 24 1:04 pm");
  // The offset is not applied: 00:24 stays 12:24 in the morning.
  const auto script_date = scripting::ParseDateGmtText(u"Tue Aug 11 00:24:16 GMT+0800 2009");
  ASSERT_TRUE(script_date);
  EXPECT_EQ(scripting::FormatDateWithFormat(*script_date, u"d-mmm-yyyy h:MMt"), u"11-Aug-2009 12:24a");
  // Has four parts where eight are needed.
  EXPECT_FALSE(scripting::ParseDateGmtText(u"Tue Aug 11 GMT"));
}

// What a form's own format writes must be read back as the same date.
TEST(DateFormats, BuiltInFormatsReadWhatTheyShow) {
  // 14 date formats and then 4 time formats; a format added to either list must be counted here.
  // The dates can come back equal because the parts a format leaves out are filled from the same
  // kNow, and "24" is read as 2024.
  for (int i = 0; i < 18; ++i) {
    const auto format = i < 14 ? scripting::BuiltInDateFormat(i) : scripting::BuiltInTimeFormat(i - 14);
    const CJXQ_WideString shown = scripting::FormatDateWithFormat(kNow, format);
    const auto time = scripting::ParseDateWithFormat(shown, format, kNow);
    ASSERT_TRUE(time) << shown.UTF8Encode();
    EXPECT_EQ(*time, kNow) << shown.UTF8Encode();
  }
}

TEST(DateFormats, PrintDates) {
  // The tokens are replaced inside words too, so "Today" shows the 5th in its middle. Nine times
  // "January" with eight blanks is 9 * 7 + 8 = 71 characters, over the limit of 63, and gives an
  // empty text.
  const std::pair<const char16_t*, const char16_t*> kCases[] = {
      {u"mmm d, yyyy", u"Jan 5, 2024"},
      {u"yyyy-mm-dd HH:MM", u"2024-01-05 13:04"},
      {u"h:MM tt", u"1:04 PM"},
      {u"dddd", u"Friday"},
      {u"Today: %j", u"To5ay: 005"},
      {u"%k", u""},
      {u"%", u""},
      {u"mmmm mmmm mmmm mmmm mmmm mmmm mmmm mmmm mmmm", u""},
  };
  for (const auto& [format, text] : kCases) EXPECT_EQ(scripting::PrintDate(kNow, format), text);
}

TEST(Masks, ShowSpecialNumbers) {
  // Other characters are passed over and digits beyond the pattern dropped. The shape may depend
  // on how many digits there are: kind 2 writes ten of them as "(555) 123-4567" and seven as
  // "555-1234". An unknown kind gives an empty text.
  const std::pair<int, std::pair<const char16_t*, const char16_t*>> kCases[] = {
      {0, {u"1a2b3c4d5e6", u"12345"}},
      {1, {u"12345", u"12345"}},
      {1, {u"205001234", u"20500-1234"}},
      {2, {u"5551234567", u"(555) 123-4567"}},
      {2, {u"555 1234", u"555-1234"}},
      {3, {u"078051120", u"078-05-1120"}},
      {7, {u"123", u""}},
  };
  for (const auto& [kind, texts] : kCases)
    EXPECT_EQ(scripting::FormatSpecial(kind, texts.first), texts.second);
  // "A" passes over the 1 and takes the "a", which ">" turns into a capital, while the "ü" taken
  // by "?" stays as it is. After "<", "X" passes over the "ß" and gives "a", and "*" takes the
  // rest.
  EXPECT_EQ(scripting::ApplyMask(u">A?-<X*=", u"1aüßAB"), u"Aü-ab");
  // "*" takes the whole rest without using it up, so "9" finds the 7 once more.
  EXPECT_EQ(scripting::ApplyMask(u"*9", u"a7"), u"a77");
}

TEST(Masks, CheckWhatIsTyped) {
  using enum scripting::MaskAnswer;
  // `typed` is the change after the check. If accepted it has the mask's own characters put in: a
  // "4" behind "123" becomes "-4", and a "." typed where the dash belongs becomes the dash. If
  // refused or too long it stays as typed. Selected text makes room, so "456" over "123" fits
  // "999". The "maxl:" rows are no patterns and let the text through unchanged. "X" takes the "?"
  // here, though in ApplyMask it passes over "ß".
  const struct {
    const char16_t *mask, *value, *change;
    int start, end;
    scripting::MaskAnswer answer;
    const char16_t* typed;
  } kCases[] = {
      {u"999-99-9999", u"", u"12", 0, 0, Accepted, u"12"},
      {u"999-99-9999", u"123", u"4", 3, 3, Accepted, u"-4"},
      {u"999-99-9999", u"123", u".", 3, 3, Accepted, u"-"},
      {u"(999) 999-9999", u"", u"5551234567", 0, 0, Accepted, u"(555) 123-4567"},
      {u"99-99", u"1", u"2345", 1, 1, TooLong, u"2345"},
      {u"DE999", u"", u"d12", 0, 0, Accepted, u"DE12"},
      {u"DE999", u"", u"x", 0, 0, Refused, u"x"},
      {u"maxl:17", u"", u"Main Road", 0, 0, Accepted, u"Main Road"},
      {u"maxl:9", u"", u"12", 0, 0, Accepted, u"12"},
      {u"999", u"", u"a", 0, 0, Refused, u"a"},
      {u"999", u"123", u"4", 3, 3, TooLong, u"4"},
      {u"999", u"123", u"456", 0, 3, Accepted, u"456"},
      {u"999", u"1", u"45", -7, -7, Accepted, u"45"},
      {u"OXA", u"", u"1?b", 0, 0, Accepted, u"1?b"},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(CJXQ_WideString(c.change).UTF8Encode());
    CPDFSDK_FieldActionData event = Typing(c.value, c.change, c.start, c.end);
    EXPECT_EQ(scripting::CheckAgainstMask(event, c.mask), c.answer);
    EXPECT_EQ(event.change, c.typed);
  }
  // A digit typed in front of the dash lands behind it, and the dash is not doubled.
  CPDFSDK_FieldActionData before_dash = Typing(u"12-34", u"9", 2, 2);
  EXPECT_EQ(scripting::CheckAgainstMask(before_dash, u"99-99999"), Accepted);
  EXPECT_EQ(scripting::MergeChange(before_dash), u"12-934");
  for (const char16_t* const value : {u"12345", u"", u"1234", u"123456"}) {
    CPDFSDK_FieldActionData event = Typing(value, u"", 0, 0);
    // On commit the whole value is checked instead of the change. It must fill the mask or be
    // empty: four digits are as invalid as six.
    event.will_commit = true;
    const bool is_whole = event.value.size() == 5 || event.value.empty();
    EXPECT_EQ(scripting::CheckAgainstMask(event, u"99999"), is_whole ? Accepted : Invalid);
  }
}

TEST(Sums, CalculateFields) {
  // The results are compared exactly, so they must come out rounded: as doubles, 0.1 + 0.2 is
  // 0.30000000000000004. Operations are known in any case of letters, and an unknown one gives 0.
  const double numbers[] = {0.1, 0.2, -6};
  const std::pair<const char16_t*, double> kCases[] = {{u"SUM", -5.7}, {u"avg", -1.9}, {u"Prd", -0.12},
                                                       {u"min", -6},   {u"MAX", 0.2},  {u"FOO", 0}};
  for (const auto& [operation, result] : kCases)
    EXPECT_EQ(scripting::CalculateSimple(operation, numbers), result);
  EXPECT_EQ(scripting::CalculateSimple(u"MIN", std::span(numbers).first(1)), 0.1);
  EXPECT_EQ(scripting::CombineSimple(u"AVG", 1, 2), 1.5);
  // Blanks around a name are dropped. The empty name between two commas is kept, but none is added
  // after the last comma.
  EXPECT_EQ(scripting::SplitFieldNames(u"a, b,,c,"), (std::vector<CJXQ_WideString>{u"a", u"b", u"", u"c"}));
}

}  // namespace
