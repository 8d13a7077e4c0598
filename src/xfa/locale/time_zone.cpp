/*
 * Converts clock times between UTC, a given offset and local time. LocalOffset decides what local
 * means: the minutes that the application has set, or else the system's zone at that instant. The
 * other conversions ask it, after completing a time below one day with today's UTC date.
 */
#include "xfa/locale/time_zone.h"

#include <atomic>
#include <chrono>
#include <climits>
#include <ctime>

namespace xfa {
namespace {

constexpr int64_t kMillisecondsOfMinute = 60'000;

constexpr int kSystemZone = INT_MIN;
std::atomic<int> set_minutes = kSystemZone;  // what the application has set

// Both parts take the sign: -210 minutes give -3 hours and -30 minutes.
ZoneOffset FromMinutes(int minutes) { return {.hours = minutes / 60, .minutes = minutes % 60}; }

int64_t MillisecondsOf(ZoneOffset offset) { return offset.InMinutes() * kMillisecondsOfMinute; }

CJXQ_CalendarTime Today() {
  const int64_t now = CurrentTime().GetMilliseconds();
  return CJXQ_CalendarTime(now - now % kMillisecondsOfDay);
}

bool HasDate(CJXQ_CalendarTime time) {
  return time.GetMilliseconds() < 0 || time.GetMilliseconds() >= kMillisecondsOfDay;
}

}  // namespace

CJXQ_CalendarTime CurrentTime() {
  const auto since_1970 = std::chrono::system_clock::now().time_since_epoch();
  return CJXQ_CalendarTime(DaysFromDate({1970, 1, 1}) * kMillisecondsOfDay +
                           std::chrono::duration_cast<std::chrono::milliseconds>(since_1970).count());
}

void SetZoneOffset(std::optional<ZoneOffset> offset) {
  set_minutes = offset ? offset->InMinutes() : kSystemZone;
}

ZoneOffset LocalOffset(CJXQ_CalendarTime utc) {
  if (const int minutes = set_minutes; minutes != kSystemZone) return FromMinutes(minutes);
  const std::time_t seconds =
      (utc.GetMilliseconds() - DaysFromDate({1970, 1, 1}) * kMillisecondsOfDay) / 1000;
  std::tm local = {};
  if (!localtime_r(&seconds, &local)) return {};
  return FromMinutes(static_cast<int>(local.tm_gmtoff / 60));
}

ZoneOffset OffsetOfLocalTime(CJXQ_CalendarTime local) {
  if (!HasDate(local)) local = local + Today();
  // The time is first read as if it were UTC, which may fall beyond a clock change. If clocks go
  // from +1 to +2 at 01:00 UTC, 01:30 local guesses +2, and 23:30 UTC of the day before then gives
  // +1.
  const ZoneOffset guess = LocalOffset(local);
  return LocalOffset(CJXQ_CalendarTime(local.GetMilliseconds() - MillisecondsOf(guess)));
}

CJXQ_CalendarTime ToLocalTime(CJXQ_CalendarTime time, ZoneOffset offset) {
  const CJXQ_CalendarTime utc(time.GetMilliseconds() - MillisecondsOf(offset));
  // Tests `time`, as 00:30 at +1 makes `utc` negative, which would pass for a date.
  const ZoneOffset local = LocalOffset(HasDate(time) ? utc : utc + Today());
  return CJXQ_CalendarTime(utc.GetMilliseconds() + MillisecondsOf(local));
}

}  // namespace xfa
