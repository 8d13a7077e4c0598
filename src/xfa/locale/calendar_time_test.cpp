/*
 * Checks the day count in both directions, around the missing year 0 and far from it, and then the
 * parts of a time.
 */
#include "xfa/locale/calendar_time.h"

#include <gtest/gtest.h>

namespace {

TEST(CalendarTime, CountsDaysWithoutAYearZero) {
  struct Case {
    xfa::CalendarDate date;
    int64_t days;
  };
  // The year -1 is a leap year, so it begins 366 days before day 0.
  const Case cases[] = {{{1, 1, 1}, 0},          {{-1, 12, 31}, -1},        {{-1, 1, 1}, -366},
                        {{2000, 3, 1}, 730'179}, {{1899, 12, 31}, 693'594}, {{2400, 12, 31}, 876'581}};
  for (const Case& c : cases) {
    EXPECT_EQ(DaysFromDate(c.date), c.days);
    EXPECT_EQ(DateFromDays(c.days), c.date);
  }
  CJXQ_CalendarTime time;
  time.SetDateTime(2024, 2, 29, 23, 59, 58, 7);
  EXPECT_EQ(time.GetDate(), (xfa::CalendarDate{2024, 2, 29}));
  EXPECT_EQ(time.GetHour() * 10000 + time.GetMinute() * 100 + time.GetSecond(), 235958);
  EXPECT_EQ(time.GetMillisecond(), 7);
  // One millisecond before day 0 still belongs to the last hour of the day before.
  EXPECT_EQ(CJXQ_CalendarTime(-1).GetHour(), 23);
}

}  // namespace
