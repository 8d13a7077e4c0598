#pragma once

#include <compare>
#include <cstdint>

namespace xfa {

struct CalendarDate {
  int year = 1, month = 1, day = 1;  // there is no year 0: 31 December of -1 is followed by 1 January of 1

  bool operator==(const CalendarDate&) const = default;
};

}  // namespace xfa

bool IsLeapYear(int year);
// Day 0 is 1 January of the year 1; the calendar is Gregorian throughout.
int64_t DaysFromDate(xfa::CalendarDate date);
xfa::CalendarDate DateFromDays(int64_t days);

// A date, a time of day, or both: milliseconds since the year 1 began.
class CJXQ_CalendarTime {
 public:
  constexpr CJXQ_CalendarTime() = default;
  explicit constexpr CJXQ_CalendarTime(int64_t milliseconds) : milliseconds_(milliseconds) {}

  int64_t GetMilliseconds() const { return milliseconds_; }
  void SetMilliseconds(int64_t milliseconds) { milliseconds_ = milliseconds; }
  // A year of 0 or less leaves the date out.
  void SetDateTime(int year, int month, int day, int hour, int minute, int second, int millisecond = 0);

  xfa::CalendarDate GetDate() const;
  int GetYear() const { return GetDate().year; }
  int GetMonth() const { return GetDate().month; }
  int GetDay() const { return GetDate().day; }
  int GetHour() const;
  int GetMinute() const;
  int GetSecond() const;
  int GetMillisecond() const;

  auto operator<=>(const CJXQ_CalendarTime&) const = default;
  CJXQ_CalendarTime operator+(CJXQ_CalendarTime other) const {
    return CJXQ_CalendarTime(milliseconds_ + other.milliseconds_);
  }

 private:
  int64_t milliseconds_ = 0;
};

using CJXQ_DateTime = CJXQ_CalendarTime;
