/*
 * Turns dates and times of day into one signed count of milliseconds and back. std::chrono does
 * the calendar work; the shift between its year 0 and the year -1 used here is made in ChronoYear
 * on the way in and in DateFromDays on the way out. The getters take the count apart with
 * remainders that are not negative, so they also hold before the year 1.
 */
#include "xfa/locale/calendar_time.h"

#include <chrono>

namespace {

constexpr int64_t kDay = 86'400'000, kHour = 3'600'000, kMinute = 60'000, kSecond = 1000;

// There is no year 0: the year before 1 is -1, which std::chrono calls 0.
std::chrono::year ChronoYear(int year) { return std::chrono::year(year > 0 ? year : year + 1); }

const std::chrono::sys_days kFirstDay = std::chrono::year(1) / 1 / 1;

// The % operator keeps the sign of the value. For a day, -1 must give 86,399,999, the last
// millisecond of the day before.
int64_t Remainder(int64_t value, int64_t divisor) {
  const int64_t rest = value % divisor;
  return rest < 0 ? rest + divisor : rest;
}

}  // namespace

bool IsLeapYear(int year) { return ChronoYear(year).is_leap(); }

int64_t DaysFromDate(xfa::CalendarDate date) {
  const std::chrono::sys_days first_of_month = ChronoYear(date.year) / date.month / 1;
  return (first_of_month - kFirstDay).count() + date.day - 1;
}

xfa::CalendarDate DateFromDays(int64_t days) {
  const std::chrono::year_month_day date = kFirstDay + std::chrono::days(days);
  const int year = static_cast<int>(date.year());
  return {.year = year > 0 ? year : year - 1,
          .month = static_cast<int>(static_cast<unsigned>(date.month())),
          .day = static_cast<int>(static_cast<unsigned>(date.day()))};
}

void CJXQ_CalendarTime::SetDateTime(int year, int month, int day, int hour, int minute, int second,
                                    int millisecond) {
  milliseconds_ = hour * kHour + minute * kMinute + second * kSecond + millisecond;
  if (year > 0) milliseconds_ += DaysFromDate({year, month, day}) * kDay;
}

// Taking off the remainder first makes the division round down: -1 falls on day -1, not on day 0.
xfa::CalendarDate CJXQ_CalendarTime::GetDate() const {
  return DateFromDays((milliseconds_ - Remainder(milliseconds_, kDay)) / kDay);
}

int CJXQ_CalendarTime::GetHour() const { return static_cast<int>(Remainder(milliseconds_, kDay) / kHour); }
int CJXQ_CalendarTime::GetMinute() const {
  return static_cast<int>(Remainder(milliseconds_, kHour) / kMinute);
}
int CJXQ_CalendarTime::GetSecond() const {
  return static_cast<int>(Remainder(milliseconds_, kMinute) / kSecond);
}
int CJXQ_CalendarTime::GetMillisecond() const { return static_cast<int>(Remainder(milliseconds_, kSecond)); }
