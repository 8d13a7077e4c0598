// Days count from 1 January 1900, which is 1. Times are milliseconds since midnight GMT, of which the first
// is 1.

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "xfa/formcalc/functions/groups.h"
#include "xfa/locale/canonical_value.h"
#include "xfa/locale/time_zone.h"

namespace {

using xfa::DateTimeStyle;
using xfa::kMillisecondsOfDay;
using xfa::Value;
using OptionalText = std::optional<CJXQ_WideString>;

// The day before the first one, so that subtracting it makes 1 January 1900 day 1.
const int64_t kDayZero = DaysFromDate({1899, 12, 31});

// Dates before 1900 are raised to 0, the same number that the readers below return for text that
// is not a date.
int DayNumber(CJXQ_CalendarTime date) {
  return static_cast<int>(std::max<int64_t>(date.GetMilliseconds() / kMillisecondsOfDay - kDayZero, 0));
}

// The remainder in C++ keeps the sign of its left side, so a day is added and the remainder taken
// again. The result lies in 0 to one day less a millisecond: -1 becomes 86,399,999.
int64_t WrapDay(int64_t milliseconds) {
  return (milliseconds % kMillisecondsOfDay + kMillisecondsOfDay) % kMillisecondsOfDay;
}

// A time of day on local clocks as a time number.
int GmtNumber(CJXQ_CalendarTime local) {
  // Clocks ahead of GMT have a positive offset, which is taken away. Midnight one hour ahead is 0
  // - 3,600,000, which wraps to 82,800,000 and becomes 82,800,001 once the count starts at 1.
  const int64_t offset = xfa::OffsetOfLocalTime(local).InMinutes() * int64_t{60'000};
  return static_cast<int>(WrapDay(local.GetMilliseconds() - offset)) + 1;
}

// The one that is named, or that of the field whose script runs.
IJXQ_Locale* ChooseLocale(FormCalcRuntime& runtime, const OptionalText& name) {
  // Without a manager there is no locale at all. Callers that got a locale may therefore
  // dereference the manager without testing it again.
  IJXQ_LocaleMgr* const locales = runtime.GetHost().GetLocaleMgr();
  if (!locales) return nullptr;
  if (name && !name->empty()) return locales->FindLocale(*name);
  IJXQ_Locale* const current = runtime.GetHost().GetCurrentLocale();
  return current ? current : locales->DefaultLocale();
}

// An empty picture counts as one left out. If the locale has no pattern either, the result is
// empty.
CJXQ_WideString DatePicture(const IJXQ_Locale& locale, const OptionalText& picture) {
  if (picture && !picture->empty()) return *picture;
  return locale.GetDatePattern(DateTimeStyle::kDefault).value_or(CJXQ_WideString());
}

CJXQ_WideString TimePicture(const IJXQ_Locale& locale, const OptionalText& picture) {
  const bool is_given = picture && !picture->empty();
  const CJXQ_WideString body =
      is_given ? *picture : locale.GetTimePattern(DateTimeStyle::kDefault).value_or(CJXQ_WideString());
  // A picture whose category can be told is kept, whatever it is. Otherwise it is wrapped in
  // time{...}, so that it is taken as a time.
  if (CJXQ_FormatString::ClassifyPicture(body) != xfa::PictureCategory::kUnknown) return body;
  return u"time{" + body + u"}";
}

Value Date(FormCalcRuntime&, FormCalcArguments) { return DayNumber(xfa::CurrentTime()); }

Value Time(FormCalcRuntime&, FormCalcArguments) {
  const int64_t now = xfa::CurrentTime().GetMilliseconds() % kMillisecondsOfDay;
  return static_cast<int>(now - now % 1000);
}

// Text that cannot be read and an unknown locale both give 0, which no valid day from 1900 on has.
int Date2Num(FormCalcRuntime& runtime, CJXQ_WideString text, OptionalText picture, OptionalText locale_name) {
  IJXQ_Locale* const locale = ChooseLocale(runtime, locale_name);
  if (!locale) return 0;
  const CXFA_CanonicalValue value(XfaValueType::kDate, text, DatePicture(*locale, picture), locale,
                                  *runtime.GetHost().GetLocaleMgr());
  const std::optional<CJXQ_CalendarTime> date = value.ToDate();
  return date ? DayNumber(*date) : 0;
}

// Here 0 means failure and cannot be confused with midnight GMT, which is 1.
int Time2Num(FormCalcRuntime& runtime, CJXQ_WideString text, OptionalText picture, OptionalText locale_name) {
  IJXQ_Locale* const locale = ChooseLocale(runtime, locale_name);
  if (!locale) return 0;
  const CXFA_CanonicalValue value(XfaValueType::kTime, text, TimePicture(*locale, picture), locale,
                                  *runtime.GetHost().GetLocaleMgr());
  const std::optional<CJXQ_CalendarTime> time = value.ToTime();
  return time ? GmtNumber(*time) : 0;
}

int IsoDate2Num(CJXQ_WideString text) {
  // A "T" may stand after 8 characters, as in 20000301T, or after 10, as in 2000-03-01T, and a
  // valid time must follow it. Without a "T" the whole text has to be a date, so a space before
  // the time gives 0.
  const size_t t = text.find_first_of(u"Tt");
  if (t != text.npos && ((t != 8 && t != 10) || !IsCanonicalTime(CJXQ_WideView(text).substr(t + 1))))
    return 0;
  const CJXQ_WideView date = CJXQ_WideView(text).substr(0, t);
  // The check has to come before the dereference. "19000301" gives 31 + 28 + 1 = 60, as 1900 was
  // no leap year.
  return IsCanonicalDate(date) ? DayNumber(*ParseCanonicalDate(date)) : 0;
}

int IsoTime2Num(CJXQ_WideString text) {
  const size_t t = text.find(u'T');
  // Text without a "T" is read as a time from its start; otherwise reading begins just after the
  // "T".
  const CJXQ_WideView time_text = CJXQ_WideView(text).substr(t == text.npos ? 0 : t + 1);
  const std::optional<CJXQ_CalendarTime> time = ParseCanonicalTime(time_text);
  // Brought into a single day before GmtNumber looks up the offset for it.
  return time ? GmtNumber(CJXQ_CalendarTime(WrapDay(time->GetMilliseconds()))) : 0;
}

Value Num2Date(FormCalcRuntime& runtime, double number, OptionalText picture, OptionalText locale_name) {
  constexpr int kMaxDays = 2'958'464;  // 31 December 9999
  const int day = base::ToIntClamped(number);
  // Tested before the locale, so a number below 1 is null in any case. A day past the last one
  // gives empty text instead.
  if (day < 1) return nullptr;
  IJXQ_Locale* const locale = ChooseLocale(runtime, locale_name);
  if (!locale || day > kMaxDays) return u"";
  // Undoes DayNumber: day 1 is kDayZero + 1, which is 1 January 1900 at midnight.
  const CJXQ_CalendarTime date((kDayZero + day) * kMillisecondsOfDay);
  return CJXQ_FormatString(*runtime.GetHost().GetLocaleMgr(), locale)
      .FormatDateTimeValue(date, DatePicture(*locale, picture))
      .value_or(CJXQ_WideString());
}

Value WriteTime(FormCalcRuntime& runtime, int64_t milliseconds, const OptionalText& picture,
                const OptionalText& locale_name) {
  IJXQ_Locale* const locale = ChooseLocale(runtime, locale_name);
  if (!locale) return u"";
  // Wrapped here because callers may pass negative numbers or a local time beyond midnight.
  // Dropping the part below a second also removes the extra 1 of time numbers: 3,600,001 is
  // written as 01:00:00.
  const int64_t of_day = WrapDay(milliseconds);
  return CJXQ_FormatString(*runtime.GetHost().GetLocaleMgr(), locale)
      .FormatDateTimeValue(CJXQ_CalendarTime(of_day - of_day % 1000), TimePicture(*locale, picture))
      .value_or(CJXQ_WideString());
}

Value Num2GMTime(FormCalcRuntime& runtime, double number, OptionalText picture, OptionalText locale) {
  // Written so that NaN gives null too. Negative numbers count back from midnight: -1000 becomes
  // 86,399,000, which is 23:59:59.
  if (!(std::abs(number) >= 1)) return nullptr;
  return WriteTime(runtime, base::ToIntClamped(number), picture, locale);
}

Value Num2Time(FormCalcRuntime& runtime, double number, OptionalText picture, OptionalText locale) {
  if (!(std::abs(number) >= 1)) return nullptr;
  // Wrapped before the conversion to local time, and again in WriteTime, as the zone can move the
  // result into the day before or after.
  const CJXQ_CalendarTime gmt(WrapDay(base::ToIntClamped(number)));
  return WriteTime(runtime, xfa::ToLocalTime(gmt, {}).GetMilliseconds(), picture, locale);
}

// ---- Pictures of a style ----

constexpr DateTimeStyle StyleNumbered(int style) {
  // Any other number, such as 0, 2 or 7, means the medium style.
  switch (style) {
    case 1:
      return DateTimeStyle::kShort;
    case 3:
      return DateTimeStyle::kLong;
    case 4:
      return DateTimeStyle::kFull;
    default:
      return DateTimeStyle::kMedium;
  }
}

// Where the locale's letters name those of our pictures.
using LetterPlace = std::pair<char16_t, size_t>;
// Pairs a letter of our pictures with its index in the string of letters that the locale supplies.
constexpr LetterPlace kDateLetters[] = {{u'Y', 1}, {u'M', 2}, {u'D', 3}, {u'E', 9}};
// Times need a table of their own because the same letter has another place there: "M" is at 6
// instead of 2. Both "H" and "h" take the letter at 15.
constexpr LetterPlace kTimeLetters[] = {{u'Y', 1},  {u'D', 3},  {u'M', 6},  {u'S', 7}, {u'E', 9},
                                        {u'A', 14}, {u'H', 15}, {u'h', 15}, {u'Z', 17}};

// In the letters that users of the locale know, without quotes.
CJXQ_WideString Localize(CJXQ_WideView picture, CJXQ_WideView letters, std::span<const LetterPlace> places) {
  CJXQ_WideString text;
  bool is_quoted = false;
  for (size_t i = 0; i < picture.size(); ++i) {
    // Two quotes in a row stand for one quote character, inside quoted text or outside. The first
    // is skipped and the second copied. A single quote, also one at the very end, merely switches
    // quoting on or off.
    if (picture[i] == '\'') {
      if (i + 1 == picture.size() || picture[i + 1] != '\'') {
        is_quoted = !is_quoted;
        continue;
      }
      ++i;
    }
    const auto place = std::ranges::find(places, picture[i], &LetterPlace::first);
    // Quoted letters, characters without a place and places beyond the locale's string are copied
    // unchanged. With no letters from the locale, the picture just loses its quotes.
    const bool is_known = !is_quoted && place != places.end() && place->second < letters.size();
    text += is_known ? letters[place->second] : picture[i];
  }
  return text;
}

// Serves four script functions: the first flag picks date or time patterns, the second whether the
// letters are localized. A style left out stays 0 and so means medium, but a null one makes the
// result null.
template <bool kIsDate, bool kIsLocal>
Value PictureOfStyle(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  int style = 0;
  if (!arguments.empty()) {
    const Value given = runtime.ResolveArgument(arguments[0]);
    if (given.IsNull()) return nullptr;
    style = base::ToIntClamped(runtime.ToDoubleValue(given));
  }
  const IJXQ_Locale* const locale =
      ChooseLocale(runtime, arguments.size() > 1 ? OptionalText(runtime.ToText(arguments[1])) : std::nullopt);
  if (!locale) return u"";
  const OptionalText pattern =
      kIsDate ? locale->GetDatePattern(StyleNumbered(style)) : locale->GetTimePattern(StyleNumbered(style));
  // The functions that are not local return the pattern with its quotes, so it can still be used
  // as a picture.
  if (!pattern || !kIsLocal) return pattern.value_or(CJXQ_WideString());
  return Localize(*pattern, locale->GetDateTimeSymbols().value_or(CJXQ_WideString()),
                  kIsDate ? std::span<const LetterPlace>(kDateLetters) : kTimeLetters);
}

// The pictures of a style use CallWith because null is treated differently in their two arguments:
// a null style ends the call, a null locale does not.
constexpr xfa::FormCalcFunction kDates[] = {
    xfa::CallWith<Date>(u"Date", 0, 0),
    xfa::Call<Date2Num>(u"Date2Num"),
    xfa::CallWith<PictureOfStyle<true, false>>(u"DateFmt", 0, 2),
    xfa::Call<IsoDate2Num>(u"IsoDate2Num"),
    xfa::Call<IsoTime2Num>(u"IsoTime2Num"),
    xfa::CallWith<PictureOfStyle<true, true>>(u"LocalDateFmt", 0, 2),
    xfa::CallWith<PictureOfStyle<false, true>>(u"LocalTimeFmt", 0, 2),
    xfa::Call<Num2Date>(u"Num2Date"),
    xfa::Call<Num2GMTime>(u"Num2GMTime"),
    xfa::Call<Num2Time>(u"Num2Time"),
    xfa::CallWith<Time>(u"Time", 0, 0),
    xfa::Call<Time2Num>(u"Time2Num"),
    xfa::CallWith<PictureOfStyle<false, false>>(u"TimeFmt", 0, 2),
};

}  // namespace

std::span<const xfa::FormCalcFunction> xfa::GetDateFunctions() { return kDates; }
