/*
 * Converts between wall times, script times and date parts. A wall time is stored as if it were
 * universal time, so its parts are read with gmtime_r and built with timegm; the time zone of the
 * system enters only in LocalTime and ScriptTimeOf.
 */
#include "scripting/formats/wall_time.h"

#include <time.h>

#include <chrono>
#include <cmath>

namespace scripting {
namespace {

// Rounds down before 1970 too: -500 belongs to second -1, not to 0.
time_t SecondsOf(double milliseconds) { return static_cast<time_t>(std::floor(milliseconds / 1000)); }

}  // namespace

DateParts ScriptDateParts(WallTime time) {
  const time_t seconds = SecondsOf(time);
  tm parts{};
  gmtime_r(&seconds, &parts);
  return {parts.tm_year + 1900, parts.tm_mon + 1, parts.tm_mday, parts.tm_hour, parts.tm_min, parts.tm_sec};
}

WallTime ScriptMakeDate(const DateParts& date) {
  tm parts{};
  parts.tm_year = date.year - 1900;
  parts.tm_mon = date.month - 1;
  parts.tm_mday = date.day;
  parts.tm_hour = date.hour;
  parts.tm_min = date.minute;
  parts.tm_sec = date.second;
  return static_cast<double>(timegm(&parts)) * 1000;
}

WallTime ScriptNow() {
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  return LocalTime(static_cast<double>(std::chrono::floor<std::chrono::seconds>(now).count()) * 1000);
}

WallTime LocalTime(double script_time) {
  const time_t seconds = SecondsOf(script_time);
  tm parts{};
  localtime_r(&seconds, &parts);
  return script_time + static_cast<double>(parts.tm_gmtoff) * 1000;
}

double ScriptTimeOf(WallTime time) {
  const time_t seconds = SecondsOf(time);
  tm parts{};
  gmtime_r(&seconds, &parts);
  // gmtime_r leaves 0 here, with which mktime would take summer times for standard time.
  parts.tm_isdst = -1;  // as it is at that time
  return static_cast<double>(mktime(&parts)) * 1000;
}

}  // namespace scripting
