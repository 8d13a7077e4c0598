#pragma once

// Dates as the forms of a document mean them: without a time zone.

namespace scripting {

// Milliseconds since 1970 as clocks on the wall show them.
using WallTime = double;

struct DateParts {
  int year = 1970, month = 1, day = 1;  // month and day count from 1
  int hour = 0, minute = 0, second = 0;
};

DateParts ScriptDateParts(WallTime time);
// Parts beyond their range carry over: 30 February is 1 or 2 March.
WallTime ScriptMakeDate(const DateParts& date);

WallTime ScriptNow();
// Convert from and to the time values of scripts, which are in universal time.
WallTime LocalTime(double script_time);
double ScriptTimeOf(WallTime time);

}  // namespace scripting
