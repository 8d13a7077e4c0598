#pragma once

// Pictures say how a value is shown and typed: "num{zzz,zz9.99}", "date{MMM D, YYYY}", "text{999-99-9999}".
// Values are canonical: "1234.5", "2024-02-29", "13:05:00".

#include <optional>
#include <vector>

#include "xfa/locale/calendar_time.h"
#include "xfa/locale/locale.h"

namespace xfa {

enum class PictureCategory { kUnknown, kDate, kTime, kDateTime, kNumber, kText, kZero, kNull };

enum class DateTimeKind { kUnknown, kDate, kTime, kDateTime, kTimeDate };

}  // namespace xfa

// Takes one alternative of a picture at a time. Nothing comes back when the text does not fit the picture.
class CJXQ_FormatString {
 public:
  // The manager must outlive it. The default locale, which holds for pictures that name none, may be null: it
  // is then the manager's.
  explicit CJXQ_FormatString(IJXQ_LocaleMgr& locales, IJXQ_Locale* default_locale = nullptr)
      : locales_(locales), default_locale_(default_locale ? default_locale : locales.DefaultLocale()) {}

  static std::vector<CJXQ_WideString> SplitPattern(CJXQ_WideView picture);  // at "|"
  static xfa::PictureCategory ClassifyPicture(CJXQ_WideView picture);
  static CJXQ_WideString ReadLocaleName(CJXQ_WideView picture);  // empty without one
  static uint16_t ReadLocaleId(CJXQ_WideView picture);           // for "num(0407){z9}"; else 0

  std::optional<CJXQ_WideString> ParseTextValue(CJXQ_WideView text, CJXQ_WideView picture) const;
  std::optional<CJXQ_WideString> ParseNumberToText(CJXQ_WideView text, CJXQ_WideView picture) const;
  std::optional<float> ParseNumberToFloat(CJXQ_WideView text, CJXQ_WideView picture) const;
  std::optional<CJXQ_CalendarTime> ParseDateTimeValue(CJXQ_WideView text, CJXQ_WideView picture,
                                                      xfa::DateTimeKind kind) const;
  bool ShowsPercent(CJXQ_WideView picture) const;  // as "z9%" does; "z9'%'" does not
  bool MatchZeroText(CJXQ_WideView text, CJXQ_WideView picture) const;
  bool MatchNullText(CJXQ_WideView text, CJXQ_WideView picture) const;

  std::optional<CJXQ_WideString> FormatTextValue(CJXQ_WideView value, CJXQ_WideView picture) const;
  std::optional<CJXQ_WideString> FormatNumber(CJXQ_WideView value, CJXQ_WideView picture) const;
  std::optional<CJXQ_WideString> FormatFloat(float value, CJXQ_WideView picture) const;
  // Formats with the symbols of the picture's locale only, for a number that is too long for the picture.
  std::optional<CJXQ_WideString> FormatPlainNumber(CJXQ_WideView value, CJXQ_WideView picture) const;
  std::optional<CJXQ_WideString> FormatDateTimeValue(CJXQ_CalendarTime value, CJXQ_WideView picture) const;
  std::optional<CJXQ_WideString> FormatDateTimeTextAs(CJXQ_WideView value, CJXQ_WideView picture,
                                                      xfa::DateTimeKind kind) const;
  // For a picture that says itself whether it is one of dates or of times.
  std::optional<CJXQ_WideString> FormatDateTimeText(CJXQ_WideView value, CJXQ_WideView picture) const {
    return FormatDateTimeTextAs(value, picture, xfa::DateTimeKind::kUnknown);
  }
  CJXQ_WideString WriteZeroText(CJXQ_WideView picture) const;
  CJXQ_WideString WriteNullText(CJXQ_WideView picture) const;

 private:
  IJXQ_LocaleMgr& locales_;
  IJXQ_Locale* default_locale_;  // may be null
};

// Dates and times as data hold them: "2024-02-29" or "20240229", "13:05:00.123+01:00". A time in another zone
// becomes one of ours, which may lie on another day. Without a date the result is then negative, or a day and
// more.
std::optional<CJXQ_CalendarTime> ParseCanonicalDate(CJXQ_WideView text);
std::optional<CJXQ_CalendarTime> ParseCanonicalTime(CJXQ_WideView text, CJXQ_CalendarTime date = {});
