/*
 * Checks pictures from both sides, values shown as text and typed text read back as values, and
 * with them the locales, time zones and decimal numbers they rest on. Most tests walk a table of
 * inputs and expected texts, in which "fails" stands for an empty optional. The fixture gives its
 * tests an en_US manager and a formatter bound to it. Time zones are state of the whole process,
 * so tests that change them must put them back.
 */
#include "xfa/locale/picture.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <ctime>

#include "base/utf8.h"
#include "xfa/locale/canonical_value.h"
#include "xfa/locale/decimal.h"
#include "xfa/locale/locale_manager.h"
#include "xfa/locale/time_zone.h"

namespace {

std::string Utf8(CJXQ_WideView text) { return Utf16ToUtf8String(text); }
// Lets a table hold successes and failures in one column. No row may therefore expect the real
// text "fails".
std::string TextOr(const std::optional<CJXQ_WideString>& text) { return text ? Utf8(*text) : "fails"; }

// The system's zone for the length of a test.
class Zone {
 public:
  explicit Zone(const char* name) { Set(name); }
  // Goes back to UTC, not to the zone that was set before. Tests without a Zone of their own that
  // write an offset count on UTC.
  ~Zone() { Set("UTC"); }

 private:
  static void Set(const char* name) {
    setenv("TZ", name, 1);
    // The C library may go on using the old zone until it is told to read TZ again.
    tzset();
  }
};

// The order of the members matters: `format_` keeps a reference to `locales_` and asks it for the
// default locale while it is being built.
class Pictures : public testing::Test {
 protected:
  CXFA_LocaleMgr locales_{{}, u"en_US"};
  CJXQ_FormatString format_{locales_};
};

TEST_F(Pictures, FormatNumbers) {
  struct Case {
    const char16_t* value;
    const char16_t* picture;
    const char* text;
  };
  // Four integer digits don't fit "zz9", which fails rather than cutting the number. CR turns into
  // two blanks for a positive value, so columns stay aligned, and -0.001 loses its sign once it
  // rounds to zero. In "z9.9' % of 'z" the literal splits the digits: 1.25 puts the 2 before it
  // and the 5 behind it, and the quoted percent sign does not scale the value. With an exponent,
  // 9.996 rounds up to 10.00 and is shifted again to 1.00E+1.
  const Case cases[] = {
      {u"1234.5", u"zzz,zz9.99", "1,234.50"},
      {u"1234.5", u"num{$z,zz9.99}", "$1,234.50"},
      {u"1234.5", u"zz9", "fails"},
      {u"-1234.5", u"z,zz9.99CR", "1,234.50CR"},
      {u"1234.5", u"z,zz9.99CR", "1,234.50  "},
      {u"-1234.5", u"z,zz9.99", "-1,234.50"},
      {u"-1234.5", u"($z,zz9.99)", "($1,234.50)"},
      {u"0.5", u"z9.99", "0.50"},
      {u"0.5", u"zz.99", ".50"},
      {u"0.5", u"ZZ9.99", "  0.50"},
      {u"1.995", u"z9.99", "2.00"},
      {u"1.25", u"z9.9' % of 'z", "1.2 % of 5"},
      {u"3.14159", u"z9.8", "3.14159"},
      {u"-0.001", u"9.99", "0.00"},
      {u"12345", u"9.99E", "1.23E+4"},
      {u"0.0123", u"9.99E", "1.23E-2"},
      {u"-12345", u"9.99E", "-1.23E+4"},
      {u"1000", u"9.99E", "1.00E+3"},
      {u"9.996", u"9.99E", "1.00E+1"},
      {u"0.25", u"num.percent{}", "25%"},
      {u"1234567.891", u"num(de_DE).decimal{}", "1.234.567,891"},
      {u"1234.5", u"num(fr_FR){z,zz9.99 $}", "1\u00a0234,50 €"},
      {u"1234567.8", u"num.currency{}", "$1,234,567.80"},
      {u"1234567.8", u"num(de_DE).currency{}", "1.234.567,80 €"},
      {u"abc", u"zz9", "fails"},
      {u"", u"zz9", "fails"},
  };
  for (const Case& c : cases)
    EXPECT_EQ(TextOr(format_.FormatNumber(c.value, c.picture)), c.text) << Utf8(c.picture);
  // Seven digits would not fit "99", yet this call must not fail: it takes just the grouping and
  // sign of the locale, and rounds the half up to 1,234,568.
  EXPECT_EQ(TextOr(format_.FormatPlainNumber(u"-1234567.5", u"99")), "-1,234,568");
  EXPECT_EQ(TextOr(format_.FormatFloat(-0.1f, u"9.8")),
            "-0.1");  // all digits, but none that a float makes up
  // A value without digits must give nothing, not a text such as "nan".
  EXPECT_EQ(TextOr(format_.FormatFloat(NAN, u"9.8")), "fails");
}

TEST_F(Pictures, ParseNumbers) {
  struct Case {
    const char16_t* text;
    const char16_t* picture;
    const char* value;
  };
  // Parentheses make the value negative, and a fraction may be left out, so "(5)" is -5. A percent
  // sign divides by 100, but only if it was typed: "2.5%" is 0.025 and "2.5" stays 2.5. Grouping
  // is checked, so "12,50" is not taken for 1250. In de_DE the point groups, which makes "1.234"
  // 1234 and "1234.50" an error. An enormous exponent fails instead of overflowing.
  const Case cases[] = {
      {u"(1,234.50)", u"(z,zz9.99)", "-1234.50"},
      {u"(5)", u"(z,zz9.99)", "-5"},
      {u"1,234.5x", u"z,zz9.9", "fails"},
      {u"12345", u"99", "fails"},
      {u"-5", u"zz9", "-5"},
      {u"1.5E+03", u"9.9E", "1500"},
      {u"1.5E3", u"9.9E", "1500"},
      {u"1.5E999999999", u"9.9E", "fails"},
      {u"2.5%", u"9.9%", "0.025"},
      {u"2.5", u"9.9%", "2.5"},
      {u"1.234", u"num(de_DE){z,zz9.zzz}", "1234"},
      {u"1.234,5", u"num(de_DE){z,zz9.zzz}", "1234.5"},
      {u"25%", u"zz9.zz%", "0.25"},
      {u"1,234,567", u"z,zzz,zz9.99", "1234567"},
      {u"12,50", u"z,zzz,zz9.99", "fails"},  // no 1,250
      {u"1234.50", u"num(de_DE){z,zzz,zz9.99}", "fails"},
  };
  for (const Case& c : cases)
    EXPECT_EQ(TextOr(format_.ParseNumberToText(c.text, c.picture)), c.value) << Utf8(c.text);
  EXPECT_EQ(format_.ParseNumberToFloat(u"(1,234.50)", u"(z,zz9.99)"), -1234.5f);
  // Failure must stay distinct from a value of 0.
  EXPECT_EQ(format_.ParseNumberToFloat(u"12345", u"99"), std::nullopt);
}

TEST_F(Pictures, FormatAndParseDates) {
  struct Case {
    const char16_t* value;
    const char16_t* picture;
    const char* text;
  };
  // The kind passed below settles bare pictures such as "J / WW / e / E". J is the day of the
  // year: 31 + 29 + 1 = 61 for 1 March 2024. That Friday is 5 for e, which counts from Monday, and
  // 6 for E, which counts from Sunday. K shows the hour after midnight as 24. M is the month next
  // to a date and the minute next to hours, and a value without a time can't fill "time{HH}".
  const Case dates[] = {
      {u"2024-03-01", u"EEEE, MMMM D, YYYY", "Friday, March 1, 2024"},
      {u"2024-03-01", u"date{DD.MM.YY}", "01.03.24"},
      {u"2024-03-01", u"J / WW / e / E", "61 / 09 / 5 / 6"},
      {u"20240915", u"date{J}", "259"},
      {u"2024-03-01", u"date(ru_RU).long{}", "1 марта 2024 г."},
      {u"2035-12-24", u"date(de_DE){EEE, D. MMM}", "Mo, 24. Dez"},
      {u"13:05:09.042", u"time{h:MM A}", "1:05 PM"},
      {u"13:05:09.042", u"time{HH:MM:SS.FFF}", "13:05:09.042"},
      {u"00:30", u"time{K' h'}", "24 h"},
      {u"13:05", u"time{HH Z/z}", "13 GMT/"},
      {u"2024-03-01T13:05:00", u"date{YYYY-MM-DD} time{HH:MM}", "2024-03-01 13:05"},
      {u"2024-03-01T13:05:00", u"time{h:MM A}date{ D/M}", "1:05 PM 1/3"},
      {u"2024-03-01T13:05:00", u"YYYY-MM-DDTHH:MM", "2024-03-01 13:05"},
      {u"2024-02-30", u"date{D}", "fails"},
      {u"2024-03-01", u"time{HH}", "fails"},
  };
  for (const Case& c : dates)
    EXPECT_EQ(TextOr(format_.FormatDateTimeTextAs(c.value, c.picture, xfa::DateTimeKind::kDate)), c.text)
        << Utf8(c.picture);
  // Here the picture itself must tell the kind, which "time{" does.
  EXPECT_EQ(TextOr(format_.FormatDateTimeText(u"13:05", u"time{h:MM A}")), "1:05 PM");
  EXPECT_EQ(TextOr(format_.FormatDateTimeText(u"2024-03-01", u"D.M.")), "fails");  // of what?

  // `text` is what a user types and `value` what must come of it. Two-digit years land in
  // different centuries: 99 is 1999 and 29 is 2029. Twelve is the edge of the half-day clock:
  // 12:00 AM is 00:00 and 12:30 PM stays 12:30, while 01:15 PM adds twelve hours. The marker
  // counts even for "HH:MM", which doesn't ask for one. A day that doesn't exist leaves the typed
  // text as it is.
  const Case typed[] = {
      {u"1999-12-31", u"date{MM/DD/YY}", "12/31/99"},
      {u"2029-01-02", u"date{MM/DD/YY}", "01/02/29"},
      {u"2024-01-02", u"date{M/D/YYYY}", "1/2/2024"},
      {u"2024-11-02", u"date(zh_CN){YYYY'年'MMMD'日'}", "2024年11月2日"},
      {u"00:00:00", u"time{hh:MM A}", "12:00 AM"},
      {u"12:30:00", u"time{hh:MM A}", "12:30 PM"},
      {u"13:15:00", u"time{hh:MM A}", "01:15 PM"},
      {u"13:15:00", u"time{h:MM A}", "1:15 p.m."},
      {u"13:15:00", u"time{HH:MM}", "01:15 pm"},
      {u"2024-01-02T13:15:00", u"date{D.M.YYYY} time{HH:MM}", "2.1.2024 13:15"},
      {u"2/30/2024", u"date{M/D/YYYY}", "2/30/2024"},
  };
  for (const Case& c : typed) {
    const CJXQ_WideString text = CJXQ_WideString::FromUTF8(c.text);
    EXPECT_EQ(Utf8(CXFA_CanonicalValue(XfaValueType::kText, text, c.picture, nullptr, locales_).GetValue()),
              Utf8(c.value));
  }
}

// A bare picture is one for the value's own type, whatever stood before it.
TEST_F(Pictures, AreTriedInTurn) {
  // The text fits the second alternative. The date section tried first must leave no trace in the
  // type.
  const CXFA_CanonicalValue value(XfaValueType::kDecimal, u"123.5", u"date{M/D/YYYY}|zz9.9", nullptr,
                                  locales_);
  EXPECT_TRUE(value.IsValid());
  EXPECT_EQ(value.GetType(), XfaValueType::kDecimal);
}

TEST_F(Pictures, MoveTimesBetweenZones) {
  const Zone india("Asia/Kolkata");
  const auto parse = [&](const char16_t* text, const char16_t* picture) {
    return Utf8(CXFA_CanonicalValue(XfaValueType::kText, text, picture, nullptr, locales_).GetValue());
  };
  // 20:30 plus 5:30 is 26:00. Without a date the extra day is dropped; with one, as in the next
  // check, it moves the value into the new year.
  EXPECT_EQ(parse(u"20:30 GMT", u"time{HH:MM Z}"), "02:00:00");
  EXPECT_EQ(parse(u"2024-12-31 20:30 GMT", u"date{YYYY-MM-DD} time{HH:MM Z}"), "2025-01-01T02:00:00");
  // EST is five hours behind GMT, so 20:30 is 01:30 GMT on the next day, and 5:30 more makes
  // 07:00.
  EXPECT_EQ(parse(u"20:30 EST", u"time{HH:MM Z}"), "07:00:00");
  EXPECT_EQ(TextOr(format_.FormatDateTimeTextAs(u"2024-12-31T20:30:00Z", u"date{D.M.} time{HH:MM z}", {})),
            "1.1. 02:00 +05:30");

  // Takes over from `india`, which is still alive. Both destructors set UTC, so their order does
  // not matter.
  const Zone berlin("Europe/Berlin");
  // The offset must come from the date of the value, not from today: +02:00 in July and +01:00 in
  // January. The expected texts begin with a blank because "date{}" writes nothing while the blank
  // behind it stays.
  for (const auto& [value, text] : {std::pair(u"2024-07-01T10:00:00Z", " 12:00 +02:00"),
                                    std::pair(u"2024-01-01T10:00:00Z", " 11:00 +01:00")})
    EXPECT_EQ(TextOr(format_.FormatDateTimeTextAs(value, u"date{} time{HH:MM z}", {})), text);
}

TEST_F(Pictures, MaskText) {
  struct Case {
    const char16_t* value;
    const char16_t* picture;
    const char* text;
  };
  // A mask must use up the value exactly: eight digits are too few for nine places and ten are too
  // many. In the quoted part '' is one quote, so ' ''x''' means a blank and 'x' with its quotes.
  const Case cases[] = {
      {u"123456789", u"text{999-99-9999}", "123-45-6789"},
      {u"12345678", u"text{999-99-9999}", "fails"},
      {u"1234567890", u"text{999-99-9999}", "fails"},
      {u"ab12", u"text{AA-99' ''x'''}", "ab-12 'x'"},
      {u"a1", u"text{AA}", "fails"},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(TextOr(format_.FormatTextValue(c.value, c.picture)), c.text);
    if (std::string_view(c.text) == "fails") continue;
    // Reading the shown text must drop the constants again and give back the bare value.
    EXPECT_EQ(TextOr(format_.ParseTextValue(CJXQ_WideString::FromUTF8(c.text), c.picture)), Utf8(c.value));
  }
  // Typed text needs the constants: after 123 the mask wants "-" but finds 4.
  EXPECT_EQ(format_.ParseTextValue(u"123456789", u"text{999-99-9999}"), std::nullopt);
  EXPECT_EQ(Utf8(format_.WriteNullText(u"null{'n/a \\u0041'}")), "n/a A");
  EXPECT_TRUE(format_.MatchNullText(u"n/a", u"null{'n/a'}"));
}

TEST_F(Pictures, AreClassified) {
  using enum xfa::PictureCategory;
  struct Case {
    const char16_t* picture;
    xfa::PictureCategory category;
  };
  // The quoted 'num{' must not count as a section. "num" and "999-9999" run to the end with no
  // brace behind them, so neither is taken for a name.
  for (const Case& c : std::initializer_list<Case>{{u"time{h:MM A}date{MM/DD/YY}", kDateTime},
                                                   {u"date{D}time{h}", kDateTime},
                                                   {u"'num{'date(de_DE).short{}", kDate},
                                                   {u"num.integer{zz9}", kNumber},
                                                   {u"num", kUnknown},
                                                   {u"999-9999", kUnknown}})
    EXPECT_EQ(CJXQ_FormatString::ClassifyPicture(c.picture), c.category) << Utf8(c.picture);
  // The quoted bar doesn't split, and the one at the end adds an empty third part.
  EXPECT_EQ(CJXQ_FormatString::SplitPattern(u"num{z9}|'a|b'|").size(), 3u);
  EXPECT_EQ(CJXQ_FormatString::ReadLocaleId(u"'(1)'num(040c){z9}"), 0x40C);
}

// What a field shows must be read back as the same value, in every language.
TEST_F(Pictures, AreReadBackInAllLocales) {
  for (const char16_t* name : {u"zh_TW", u"de_DE", u"en_US", u"fr_FR", u"it_IT", u"ja_JP", u"ko_KR", u"nl_NL",
                               u"pt_BR", u"ru_RU", u"zh_CN", u"en_GB", u"es_MX", u"zh_HK", u"es_ES"}) {
    IJXQ_Locale* const locale = locales_.FindLocale(name);
    // A lookup may settle for a related locale, which would leave the named one untested.
    ASSERT_EQ(locale->GetName(), name);
    // Shows the value in the locale, reads that text with the same clause and locale, and expects
    // the value it began with. The assertion leaves just this lambda, so the remaining checks
    // still run.
    const auto check = [&](XfaValueType type, const char16_t* value, const char16_t* clause) {
      const auto text = CXFA_CanonicalValue(type, value, locales_).FormatByClause(clause, locale);
      ASSERT_TRUE(text) << Utf8(name) << " " << Utf8(clause);
      EXPECT_EQ(Utf8(CXFA_CanonicalValue(type, *text, clause, locale, locales_).GetValue()), Utf8(value))
          << Utf8(name) << " " << Utf8(clause) << ": " << Utf8(*text);
    };
    for (const char16_t* number : {u"1234", u"-1234567.89", u"0.05", u"12"})
      check(XfaValueType::kDecimal, number, u"num.decimal{}");
    check(XfaValueType::kDecimal, u"-1234.50", u"num.currency{}");
    check(XfaValueType::kDecimal, u"0.25", u"num.percent{}");
    for (const char16_t* picture : {u"date.short{}", u"date.medium{}", u"date.long{}", u"date.full{}"}) {
      // Days up to 12 reveal a swap: 2024-06-01 with day and month mixed up would come back as
      // 2024-01-06.
      for (const char16_t* date : {u"2024-01-31", u"2024-06-01", u"2024-07-12", u"2025-11-30"})
        check(XfaValueType::kDate, date, picture);
    }
    // Half past midnight and noon are where 12-hour clocks go wrong. The seconds are zero, so a
    // style that leaves them out loses nothing.
    for (const char16_t* time : {u"00:30:00", u"12:00:00", u"23:59:00"}) {
      check(XfaValueType::kTime, time, u"time.short{}");
      check(XfaValueType::kTime, time, u"time.medium{}");
    }
  }
}

TEST(CanonicalValue, IsTold) {
  // A year alone, a year and month, the form without dashes and a date with a time behind it all
  // pass as dates.
  for (const char16_t* date :
       {u"2024-03-01", u"2050-01-01", u"2024", u"202403", u"20240229", u"2024-03-01T10:00"})
    EXPECT_TRUE(IsValidCanonicalText(date, XfaValueType::kDate)) << Utf8(date);
  for (const char16_t* date : {u"2024-3-01", u"1899-12-31", u"2024-02-30", u"03/01/2024"})
    EXPECT_FALSE(IsValidCanonicalText(date, XfaValueType::kDate)) << Utf8(date);
  for (const char16_t* time :
       {u"13:45:00", u"13:45:00.123", u"13:45:00Z", u"13:45:00+05:30", u"134500", u"13:45"})
    EXPECT_TRUE(IsCanonicalTime(time)) << Utf8(time);
  // The hour ends at 23, and an offset of 15 hours is too large.
  for (const char16_t* time : {u"24:00:00", u"13:45:00+15:00", u"13:4x", u"1:99"})
    EXPECT_FALSE(IsCanonicalTime(time)) << Utf8(time);
  struct Number {
    CJXQ_WideView text;
    // `whole` is 0 unless the entire text is a number, while `at_start` takes what leads it: "12
    // kg" gives 0 and 12.
    double whole, at_start;
  };
  CXFA_LocaleMgr locales({}, u"en_US");
  for (const auto& [text, whole, at_start] : {Number{u" 12.5 ", 12.5, 12.5},
                                              {u"1e3", 1000, 1000},
                                              {u"-.5", -0.5, -0.5},
                                              {u"+7", 7, 7},
                                              {u"12 kg", 0, 12},
                                              {u"1.5e", 0, 1.5},
                                              {u"nan", 0, 0},
                                              {u"", 0, 0}}) {
    EXPECT_EQ(NumberTextToDouble(text), whole) << Utf8(text);
    EXPECT_EQ(CXFA_CanonicalValue(XfaValueType::kDecimal, text, locales).ToNumber(), at_start) << Utf8(text);
  }
}

TEST(LocaleManager, FindsTheNearestLocale) {
  struct Case {
    const char16_t* name;
    int id;
  };
  // Case doesn't matter. A language alone or an unknown country gets a related locale, as "pt_PT"
  // gets the number of pt_BR, and "x" falls back to 1033, that of en_US.
  for (const Case& c : std::initializer_list<Case>{{u"en_GB", 2057},
                                                   {u"EN-gb", 2057},
                                                   {u"en", 1033},
                                                   {u"es", 2058},
                                                   {u"es_ES", 3082},
                                                   {u"zh_TW", 1028},
                                                   {u"zh", 1033},
                                                   {u"x", 1033},
                                                   {u"pt_PT", 1046}})
    EXPECT_EQ(GetLanguageId(c.name), c.id) << Utf8(c.name);
  CXFA_LocaleMgr locales;
  EXPECT_EQ(locales.FindLocale(u"de_AT"), locales.FindLocale(u"de_DE"));
  // Unlike the numbers above, a lookup by name has no fallback for an unknown language, so callers
  // must expect null.
  EXPECT_EQ(locales.FindLocale(u"x"), nullptr);
  EXPECT_EQ(locales.DefaultLocale()->GetName(), u"en_US");
  locales.UseDefaultLocale(locales.FindLocale(u"de_DE"));
  // The formatter picks up the default locale when it is built, hence a new one after each change.
  EXPECT_EQ(CJXQ_FormatString(locales).FormatNumber(u"1234.5", u"z,zz9.99"), u"1.234,50");
  // Null brings back the manager's own default.
  locales.UseDefaultLocale(nullptr);
  EXPECT_EQ(CJXQ_FormatString(locales).FormatNumber(u"1234.5", u"z,zz9.99"), u"1,234.50");
}

TEST(TimeZone, IsTheSystemsUnlessTheApplicationSetsOne) {
  const Zone zone("Asia/Kolkata");
  CJXQ_CalendarTime noon;
  noon.SetDateTime(2024, 7, 1, 12, 0, 0, 0);
  // Both parts carry the sign: -3 hours and -30 minutes make -210 minutes.
  const xfa::ZoneOffset newfoundland{.hours = -3, .minutes = -30};
  xfa::SetZoneOffset(newfoundland);
  EXPECT_EQ(CXFA_LocaleMgr().DefaultLocale()->GetTimeZone(), newfoundland);
  const CJXQ_CalendarTime local = xfa::ToLocalTime(noon, {});
  // Noon at offset zero less 3:30 is 08:30, written here as 8 * 100 + 30.
  EXPECT_EQ(local.GetHour() * 100 + local.GetMinute(), 830);
  // Gives the system's zone its say again. The setting lies outside the manager, so it would
  // otherwise reach later tests.
  xfa::SetZoneOffset(std::nullopt);
  EXPECT_EQ(xfa::LocalOffset(noon), (xfa::ZoneOffset{.hours = 5, .minutes = 30}));
}

TEST(DecimalNumber, CalculatesExactly) {
  const auto number = [](const char16_t* text) { return CJXQ_DecimalNumber(CJXQ_WideView(text)); };
  // Rescale changes the number in place, so it works on a copy made from the text.
  const auto rescaled = [&](const char16_t* text, int scale) {
    CJXQ_DecimalNumber result = number(text);
    result.Rescale(scale);
    return Utf8(result.ToText());
  };
  struct Case {
    std::string result;
    const char* expected;
  };
  // Zeros at the end are kept, since the scale is part of the number: 0.1 times 10 is 1.0. A
  // second point is passed over, division by zero gives 0, and a result that rounds to zero has no
  // sign. The long product would need 1 + 14 = 15 decimal places and is rounded to nine to fit.
  // From a double, 1.005 must become 1.01 although its binary value lies slightly below, and -2.5
  // rounds away from zero.
  const Case cases[] = {
      {Utf8(number(u" -12.50").ToText()), "-12.50"},
      {Utf8(number(u"+.5").ToText()), "0.5"},
      {Utf8(number(u"1.2.3").ToText()), "1.23"},
      {Utf8(number(u"-0").ToText()), "0"},
      {rescaled(u"1.2345", 2), "1.23"},
      {rescaled(u"-1.235", 2), "-1.24"},
      {rescaled(u"-0.004", 2), "0.00"},
      {Utf8(number(u"12345").Divide(number(u"10")).ToText()), "1234.5"},
      {Utf8(number(u"1").Divide(number(u"3")).ToText()), "0.3333333333333333333333333333"},
      {Utf8(number(u"2.5").Divide(number(u"100")).ToText()), "0.025"},
      {Utf8(number(u"7").Divide(number(u"0")).ToText()), "0"},
      {Utf8(number(u"0.1").Multiply(number(u"10")).ToText()), "1.0"},
      {Utf8(number(u"12345678901234567890.5").Multiply(number(u"1.23456789012345")).ToText()),
       "15241578753238752935.993743451"},
      {Utf8(CJXQ_DecimalNumber(1.005, 2).ToText()), "1.01"},
      {Utf8(CJXQ_DecimalNumber(-2.5, 0).ToText()), "-3"},
      {Utf8(CJXQ_DecimalNumber(1e-7, 8).ToText()), "0.00000010"},
      {Utf8(CJXQ_DecimalNumber(1.5e20, 1).ToText()), "150000000000000000000.0"},
  };
  for (const Case& c : cases) EXPECT_EQ(c.result, c.expected);
  // The scales differ, so the digits 105 and 10 can't be compared as they stand.
  EXPECT_EQ(number(u"1.05").CompareTo(number(u"1.0")), 1);
  EXPECT_EQ(number(u"-2").CompareTo(number(u"-1")), -1);
}

}  // namespace
