#pragma once

// The system's time zone, with its summer time; or the one that the application sets.

#include "xfa/locale/calendar_time.h"
#include "xfa/locale/locale.h"

namespace xfa {

inline constexpr int64_t kMillisecondsOfDay = 86'400'000;

CJXQ_CalendarTime CurrentTime();  // UTC

// For all forms, all year round. Nothing stands for the system's time zone.
void SetZoneOffset(std::optional<ZoneOffset> offset);

// Returns what local clocks add to UTC at an instant.
ZoneOffset LocalOffset(CJXQ_CalendarTime utc);
// The same for a time that such a clock shows. A time without a date is one of today.
ZoneOffset OffsetOfLocalTime(CJXQ_CalendarTime local);

// Returns what local clocks show when it is `time` at that offset. A time without a date may come out
// negative, or at a day and more.
CJXQ_CalendarTime ToLocalTime(CJXQ_CalendarTime time, ZoneOffset offset);

}  // namespace xfa
