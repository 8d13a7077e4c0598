// Pictures of dates and times, such as "date{EEEE, MMMM D, YYYY} time{h:MM A}".

#include <algorithm>
#include <utility>

#include "base/ascii.h"
#include "xfa/locale/picture.h"
#include "xfa/locale/picture_parts.h"
#include "xfa/locale/time_zone.h"

using xfa::DateTimeKind;
using xfa::PictureSymbol;

namespace {

// M is in both lists, as the month here and as the minute below, so the two halves of a picture
// have to be kept apart and read each with its own list.
constexpr CJXQ_WideView kDateSymbols = u"DJMEeGgYwW";
constexpr CJXQ_WideView kTimeSymbols = u"hHkKMSFAzZ";

// The month indexes the table and must be 1 to 12; TimeOfDate tests that before it calls this.
int DaysOfMonth(int year, int month) {
  constexpr int kDays[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  return kDays[month - 1] + (month == 2 && IsLeapYear(year));
}

CJXQ_CalendarTime TimeOfDay(int hour, int minute, int second, int millisecond) {
  return CJXQ_CalendarTime(((hour * 60 + minute) * 60 + second) * int64_t{1000} + millisecond);
}

// Nothing for a day that does not exist.
std::optional<CJXQ_CalendarTime> TimeOfDate(int year, int month, int day) {
  if (year < 1 || month < 1 || month > 12 || day < 1 || day > DaysOfMonth(year, month)) return std::nullopt;
  return CJXQ_CalendarTime(DaysFromDate({year, month, day}) * xfa::kMillisecondsOfDay);
}

// ---- The picture ----

struct DateTimePicture {
  // Null until a section names one or the default is filled in.
  IJXQ_Locale* locale = nullptr;
  std::u16string date, time;
  DateTimeKind kind = DateTimeKind::kUnknown;
};

xfa::DateTimeStyle DateStyleNamed(CJXQ_WideView name) {
  using enum xfa::DateTimeStyle;
  if (name == u"default") return kDefault;
  if (name == u"short") return kShort;
  if (name == u"full") return kFull;
  // A name that is not known counts as medium.
  return name == u"long" ? kLong : kMedium;
}

// A character in quotes does not count: a quoted T must not part a date from a time, nor a quoted
// brace end a section.
size_t FindUnquoted(CJXQ_WideView text, char16_t c) {
  for (size_t i = 0; i < text.size();) {
    if (text[i] == c) return i;
    if (text[i] == '\'') {
      xfa::TakeQuoted(text, i);
    } else {
      ++i;
    }
  }
  return text.npos;
}

// "YYYY-MM-DDTHH:MM"; a space parts the two when they are shown.
void SplitAtT(CJXQ_WideView picture, size_t at, DateTimePicture& result) {
  // Both halves are overwritten, so text that belongs in front has to be added afterwards.
  // "YYYY-MM-DDTHH:MM" with `at` 10 becomes "YYYY-MM-DD" and " HH:MM".
  result.date = picture.substr(0, at);
  result.time = u" " + std::u16string(picture.substr(at + 1));
  result.kind = DateTimeKind::kDateTime;
}

void AddKind(DateTimeKind& kind, DateTimeKind seen) {
  if (kind == DateTimeKind::kUnknown) {
    kind = seen;
  } else if (kind != seen) {
    // Keeps the order of two sections: a date after a time gives kTimeDate, a time after a date
    // gives kDateTime.
    kind = seen == DateTimeKind::kDate ? DateTimeKind::kTimeDate : DateTimeKind::kDateTime;
  }
}

// Fills in the sections of a picture that has any. What stands between two belongs to the later one.
void ReadSections(CJXQ_WideView picture, IJXQ_LocaleMgr& locales, IJXQ_Locale* default_locale,
                  DateTimePicture& result) {
  // Literal text met outside the sections waits here. It goes in front of the pattern of the next
  // section or, when none follows, behind the last one.
  std::u16string pending;
  std::u16string* section = &result.time;
  for (size_t i = 0; i < picture.size();) {
    if (picture[i] == '\'') {
      pending += xfa::TakeQuoted(picture, i);
      continue;
    }
    if (xfa::IsConstantCharacter(picture[i]) || picture[i] == '}') {
      if (picture[i] != '}') pending += picture[i];
      ++i;
      continue;
    }
    const CJXQ_WideView word = xfa::PeekWord(picture, i);
    const bool is_date = word == u"date", is_time = word == u"time", is_both = word == u"datetime";
    if (!is_date && !is_time && !is_both) {
      // The word names no section but has a T outside quotes, so the whole picture is split there,
      // from its very start. `t` counts within the word, hence i + t.
      if (const size_t t = FindUnquoted(word, u'T'); t != word.npos) return SplitAtT(picture, i + t, result);
      // At least one character is passed, or an empty word would hold the loop in place.
      i += std::max<size_t>(word.size(), 1);
      continue;
    }

    const xfa::SectionHead head = xfa::TakeSectionHead(picture, i, locales);
    // A locale named in one section also holds for those after it. There is one locale for the
    // whole picture in the end, the last one named.
    if (head.locale) result.locale = head.locale;
    const IJXQ_Locale* const locale = result.locale ? result.locale : default_locale;
    section = is_time ? &result.time : &result.date;
    if (is_both) {
      result.kind = DateTimeKind::kDateTime;
    } else {
      AddKind(result.kind, is_date ? DateTimeKind::kDate : DateTimeKind::kTime);
    }
    // A named style stands for a pattern of the locale. Without any locale the style is passed
    // over, and a pattern the locale lacks counts as empty.
    if (!head.subcategory.empty() && locale) {
      const xfa::DateTimeStyle style = DateStyleNamed(head.subcategory);
      const CJXQ_WideString date = locale->GetDatePattern(style).value_or(CJXQ_WideString());
      const CJXQ_WideString time = locale->GetTimePattern(style).value_or(CJXQ_WideString());
      *section = pending + (is_time ? time : date);
      if (is_both) result.time = u" " + time;
      pending.clear();
    }
    if (!head.has_braces) continue;
    // Without a closing brace the body runs to the end of the picture. Otherwise i stops on the
    // brace, which the next round drops.
    const size_t end = std::min(FindUnquoted(picture.substr(i), u'}'), picture.size() - i);
    const CJXQ_WideView body = picture.substr(i, end);
    i += end;
    // Empty braces leave the pattern of a named style in place.
    if (body.empty()) continue;
    const size_t t = is_both ? FindUnquoted(body, u'T') : body.npos;
    if (t != body.npos) {
      SplitAtT(body, t, result);
      // SplitAtT has just replaced the date, so the waiting text can go in only now.
      result.date.insert(0, pending);
    } else {
      *section = pending + std::u16string(body);
    }
    pending.clear();
  }
  *section += pending;
}

std::optional<DateTimePicture> SplitDateTimePicture(CJXQ_WideView picture, IJXQ_LocaleMgr& locales,
                                                    IJXQ_Locale* default_locale) {
  DateTimePicture result;
  ReadSections(picture, locales, default_locale, result);
  if (!result.locale) result.locale = default_locale;
  // The code that reads and writes the parts uses the locale without testing for null.
  if (!result.locale) return std::nullopt;
  if (result.kind == DateTimeKind::kUnknown) {
    // With no section the whole picture counts as a date until AssumeKind moves it. ReadSections
    // has put its leftover literals into the time, so that is emptied.
    result.date = picture;
    result.time.clear();
  }
  return result;
}

// For a picture without sections: what its caller takes it for.
bool AssumeKind(DateTimePicture& picture, DateTimeKind kind) {
  // Sections in the picture outrank the kind the caller asks for. Without them, "HH:MM" with kTime
  // moves from the date to the time, and an unknown kind is refused.
  if (picture.kind != DateTimeKind::kUnknown) return true;
  if (kind == DateTimeKind::kTime) picture.time = std::exchange(picture.date, {});
  picture.kind = kind;
  return kind != DateTimeKind::kUnknown;
}

// ---- Formatting ----

CJXQ_WideString Number(int value, int digits) { return CJXQ_WideString::Format(u"%0*d", digits, value); }

// Day 0 is a Monday and gives 1. Adding 7 before the second % keeps earlier days in range: -2
// gives 6, a Saturday.
int DayOfWeek(int64_t days) { return static_cast<int>(((days + 1) % 7 + 7) % 7); }  // Sunday is 0

// A letter repeated in a number that has no meaning for it writes nothing instead of making the
// whole picture fail.
std::u16string WriteDateSymbol(const PictureSymbol& symbol, CJXQ_CalendarTime value,
                               const IJXQ_Locale& locale) {
  const auto [year, month, day] = value.GetDate();
  const int count = symbol.count;
  const int64_t days = DaysFromDate({year, month, day});
  // Counts from 1, so 1 March 2024 is 61.
  const int day_of_year = static_cast<int>(days - DaysFromDate({year, 1, 1})) + 1;
  const int day_of_week = DayOfWeek(days);
  switch (symbol.kind) {
    case 'D':
      return count <= 2 ? Number(day, count) : u"";
    case 'J':
      return count == 1 || count == 3 ? Number(day_of_year, count) : u"";
    case 'M':
      if (count <= 2) return Number(month, count);
      return count <= 4 ? locale.GetMonthName(month - 1, count == 3) : u"";
    case 'E':
      // E numbers the week from Sunday as 1; e below numbers it from Monday as 1 and makes Sunday
      // 7.
      if (count == 1) return Number(day_of_week + 1, 1);
      return count == 3 || count == 4 ? locale.GetDayName(day_of_week, count == 3) : u"";
    case 'e':
      return count == 1 ? Number(day_of_week == 0 ? 7 : day_of_week, 1) : u"";
    case 'G':
      return count == 1 ? locale.GetEraName(year >= 0) : u"";
    case 'Y':
      if (count == 2) return Number(year % 100, 2);
      return count == 4 ? Number(year, 1) : u"";
    case 'w': {
      const int first = DayOfWeek(days - day + 1);
      return count == 1 ? Number(day / 7 + (day % 7 + first >= 8), 1) : u"";
    }
    case 'W': {
      const int first = DayOfWeek(DaysFromDate({year, 1, 1}));
      return count == 2 ? Number(day_of_year / 7 + 1 + (first + day_of_year % 7 >= 8), 2) : u"";
    }
    default:
      return u"";
  }
}

std::u16string WriteZone(CJXQ_CalendarTime value) {
  const int minutes = xfa::OffsetOfLocalTime(value).InMinutes();
  // An offset of 0 writes nothing, so Z gives a bare "GMT". The sign is written by itself, as /
  // and % would otherwise carry it into both parts: -330 becomes "-05:30".
  if (minutes == 0) return u"";
  return CJXQ_WideString::Format(u"%c%02d:%02d", minutes < 0 ? '-' : '+', std::abs(minutes) / 60,
                                 std::abs(minutes) % 60);
}

std::u16string WriteTimeSymbol(const PictureSymbol& symbol, CJXQ_CalendarTime value,
                               const IJXQ_Locale& locale) {
  const int hour = value.GetHour();
  const int count = symbol.count;
  switch (symbol.kind) {
    case 'A':
      return locale.GetMeridiemName(hour < 12);
    case 'F':
      return count == 3 ? Number(value.GetMillisecond(), 3) : u"";
    case 'Z':
      return u"GMT" + WriteZone(value);
    case 'z':
      return WriteZone(value);
    default:
      break;
  }
  // The letters above have rules of their own for their count; hours, minutes and seconds take one
  // or two letters.
  if (count > 2) return u"";
  switch (symbol.kind) {
    // The hour letters differ in how they count: at midnight H writes 0, K writes 24 and h writes
    // 12.
    case 'H':
      return Number(hour, count);
    case 'K':
      return Number(hour == 0 ? 24 : hour, count);
    case 'h':
      return Number(hour % 12 == 0 ? 12 : hour % 12, count);
    case 'k':
      return Number(hour > 12 ? hour - 12 : hour, count);
    case 'M':
      return Number(value.GetMinute(), count);
    default:  // 'S'
      return Number(value.GetSecond(), count);
  }
}

// Literal text and characters that are no symbols in this half are copied; only the symbols go
// through `write`.
template <class WriteSymbol>
std::u16string WriteSymbols(CJXQ_WideView pattern, CJXQ_WideView symbols, const WriteSymbol& write) {
  std::u16string text;
  for (const PictureSymbol& symbol : xfa::ReadSymbols(pattern, symbols)) {
    if (symbol.kind == PictureSymbol::kLiteral) {
      text += symbol.text;
    } else if (symbols.find(symbol.kind) == symbols.npos) {
      text += symbol.kind;
    } else {
      text += write(symbol);
    }
  }
  return text;
}

CJXQ_WideString WriteDateTime(const DateTimePicture& picture, CJXQ_CalendarTime value) {
  const std::u16string date = WriteSymbols(picture.date, kDateSymbols, [&](const PictureSymbol& symbol) {
    return WriteDateSymbol(symbol, value, *picture.locale);
  });
  const std::u16string time = WriteSymbols(picture.time, kTimeSymbols, [&](const PictureSymbol& symbol) {
    return WriteTimeSymbol(symbol, value, *picture.locale);
  });
  // Both halves come from the same value, and the kind decides only their order.
  return picture.kind == DateTimeKind::kTimeDate ? time + date : date + time;
}

// ---- Parsing ----

struct Source {
  // Only a view, so the text must outlive the source.
  CJXQ_WideView text;
  size_t position = 0;

  bool IsEmpty() const { return position >= text.size(); }
  CJXQ_WideView Rest() const { return text.substr(std::min(position, text.size())); }
  bool Take(CJXQ_WideView part) {
    // An empty part is no match, so a caller for whom an empty literal is fine has to test for
    // that itself.
    if (part.empty() || !Rest().starts_with(part)) return false;
    position += part.size();
    return true;
  }
  void Skip(size_t count) { position = std::min(position + count, text.size()); }

  // Digits are used up even when there are too few and nothing is returned, so a caller cannot try
  // another reading at the same place. With least_digits 0, no digits at all give 0.
  std::optional<int> TakeNumber(size_t least_digits, size_t most_digits) {
    int value = 0;
    size_t digits = 0;
    for (; digits < most_digits && !IsEmpty() && base::IsAsciiDigit(text[position]); ++digits)
      value = value * 10 + (text[position++] - '0');
    return digits < least_digits ? std::nullopt : std::optional(value);
  }

  // Which of the names comes next, the longest of them if there are several: "10月" is not "1月".
  template <class GetName>
  std::optional<int> TakeName(int count, const GetName& get_name) {
    std::optional<int> found;
    size_t size = 0;
    for (int i = 0; i < count; ++i) {
      const CJXQ_WideString name = get_name(i);
      // As the size starts at 0, this also passes over empty names, which would fit any text.
      if (name.size() <= size || !Rest().starts_with(name)) continue;
      found = i;
      size = name.size();
    }
    position += size;
    return found;
  }
};

// "+05:30", "-8" or "+0530", without anything if there is no sign.
std::optional<xfa::ZoneOffset> TakeZoneOffset(Source& source) {
  // West makes both parts negative: "-05:30" is {-5, -30}. Missing digits count as 0, as do the
  // minutes of "-8".
  const bool is_west = source.Take(u"-");
  if (!is_west && !source.Take(u"+")) return std::nullopt;
  const int hours = source.TakeNumber(0, 2).value_or(0);
  source.Take(u":");
  const int minutes = source.TakeNumber(0, 2).value_or(0);
  return is_west ? xfa::ZoneOffset{-hours, -minutes} : xfa::ZoneOffset{hours, minutes};
}

// Reads a text along the patterns of a picture. One source runs through both halves, so ReadDate
// and ReadTime must be called in the order of the picture, and Result after them. The symbols only
// fill in fields; whether these make a real date or time is tested at the end of each half. The
// locale is held by reference and must outlive the reader.
class DateTimeReader {
 public:
  DateTimeReader(CJXQ_WideView text, const IJXQ_Locale& locale) : source_{text}, locale_(locale) {}

  bool ReadDate(CJXQ_WideView pattern, bool is_last) {
    if (!ReadSymbolsOf(pattern, kDateSymbols, &DateTimeReader::ReadDateSymbol)) return false;
    // When the time is still to come, text left over is expected.
    if (is_last && !source_.IsEmpty()) return false;
    // The date is tested as a whole, since 30 February shows only when month and day are both
    // known.
    const std::optional<CJXQ_CalendarTime> date = TimeOfDate(year_, month_, day_);
    if (date) date_ = *date;
    return date.has_value();
  }

  bool ReadTime(CJXQ_WideView pattern) {
    if (!ReadSymbolsOf(pattern, kTimeSymbols, &DateTimeReader::ReadTimeSymbol)) return false;
    if (!is_morning_) ReadHalfDay();  // "1:05 PM" may stand where hours are counted to 24, too
    // 12 AM becomes 0, 12 PM stays 12 and 1 PM becomes 13. This waits until the pattern is done,
    // as the half of the day may stand before the hour or after it.
    if (is_morning_) hour_ = hour_ % 12 + (*is_morning_ ? 0 : 12);
    // Midnight may be written as 24, as the letter K does; the range test below would refuse it.
    if (hour_ == 24) hour_ = 0;
    return hour_ < 24 && minute_ < 60 && second_ < 60;
  }

  CJXQ_CalendarTime Result(bool has_date) const {
    CJXQ_CalendarTime time = date_ + TimeOfDay(hour_, minute_, second_, millisecond_);
    // Date and time are shifted together, so a zone can move the result to another day.
    if (zone_) time = xfa::ToLocalTime(time, *zone_);
    if (has_date) return time;
    // A time alone is brought back into one day: 01:00 moved back by two hours is -3,600,000 and
    // becomes 82,800,000, which is 23:00.
    const int64_t of_day = time.GetMilliseconds() % xfa::kMillisecondsOfDay;
    return CJXQ_CalendarTime(of_day < 0 ? of_day + xfa::kMillisecondsOfDay : of_day);
  }

 private:
  // Ends with the text, or with the pattern.
  bool ReadSymbolsOf(CJXQ_WideView pattern, CJXQ_WideView symbols,
                     bool (DateTimeReader::*read)(const PictureSymbol&)) {
    const std::vector<PictureSymbol> parts = xfa::ReadSymbols(pattern, symbols);
    // When the text ends early, the rest of the pattern is ignored and its fields keep their
    // defaults: "13" fits "HH:MM" as 13:00.
    for (size_t i = 0; i < parts.size() && !source_.IsEmpty(); ++i) {
      const PictureSymbol& symbol = parts[i];
      const bool fits =
          symbol.kind == PictureSymbol::kLiteral      ? symbol.text.empty() || source_.Take(symbol.text)
          : symbols.find(symbol.kind) == symbols.npos ? source_.Take(CJXQ_WideView(&symbol.kind, 1))
                                                      : (this->*read)(symbol);
      if (fits) continue;
      // "2:30 PM" may leave out the seconds of "h:MM:SS A".
      const bool are_seconds_next = i + 2 < parts.size() && parts[i].kind == ':' && parts[i + 1].kind == 'S';
      if (!are_seconds_next) return false;
      // Together with the step of the loop this passes both the colon and the seconds, and second_
      // keeps its 0.
      ++i;
    }
    return true;
  }

  bool Store(std::optional<int> value, int& field) {
    if (value) field = *value;
    return value.has_value();
  }

  // One letter: one or two digits; two letters: two digits.
  bool ReadShortNumber(const PictureSymbol& symbol, int& field) {
    // Three letters or more are accepted without reading any text.
    return symbol.count > 2 || Store(source_.TakeNumber(symbol.count, 2), field);
  }

  bool ReadDateSymbol(const PictureSymbol& symbol) {
    const int count = symbol.count;
    switch (symbol.kind) {
      case 'D':
        return ReadShortNumber(symbol, day_);
      case 'M': {
        if (count <= 2) return ReadShortNumber(symbol, month_);
        const auto name = [&](int i) { return locale_.GetMonthName(i, count == 3); };
        // A name that is not found is no failure here: month_ and the place in the text stay as
        // they are, and the next symbol goes on from there.
        if (const std::optional<int> month = source_.TakeName(12, name)) month_ = *month + 1;
        return true;
      }
      case 'E':
        // The day of the week is passed over and not compared with the date.
        if (count == 1) source_.Skip(1);
        if (count >= 3) source_.TakeName(7, [&](int i) { return locale_.GetDayName(i, count == 3); });
        return true;
      case 'J':
        // The day of the year is passed over, too, and does not set the date.
        if (count == 1) source_.TakeNumber(0, 3);
        if (count == 3) source_.Skip(3);
        return true;
      case 'G':
        // The era leaves the year as it is. Where neither name fits, two characters are passed
        // instead.
        if (!source_.TakeName(2, [&](int i) { return locale_.GetEraName(i == 1); })) source_.Skip(2);
        return true;
      case 'Y':
        if (count == 2) {
          if (!Store(source_.TakeNumber(2, 2), year_)) return false;
          // 29 becomes 2029 and 30 becomes 1930.
          year_ += year_ < 30 ? 2000 : 1900;
        }
        return count != 4 || Store(source_.TakeNumber(4, 4), year_);
      case 'e':
      case 'w':
        if (count == 1) source_.Skip(1);
        return true;
      case 'W':
        if (count == 2) source_.Skip(2);
        return true;
      default:
        return true;
    }
  }

  bool ReadTimeSymbol(const PictureSymbol& symbol) {
    switch (symbol.kind) {
      case 'M':
        return ReadShortNumber(symbol, minute_);
      case 'S':
        return ReadShortNumber(symbol, second_);
      case 'F':
        return symbol.count != 3 || Store(source_.TakeNumber(3, 3), millisecond_);
      case 'A':
        ReadHalfDay();
        return true;
      case 'Z':
        ReadZoneName();
        return true;
      case 'z':
        if (!source_.Take(u"Z")) zone_ = TakeZoneOffset(source_);
        return true;
      default:
        // The hour letters share one field, whether they count to 12 or to 24; ReadTime settles
        // the value once the half of the day is known.
        return ReadShortNumber(symbol, hour_);
    }
  }

  // "PM" as the country writes it, or "pm" and "p.m." as people type it.
  void ReadHalfDay() {
    if (const auto name = source_.TakeName(2, [&](int i) { return locale_.GetMeridiemName(i == 0); })) {
      is_morning_ = *name == 0;
      return;
    }
    // Looks at all the text that is left, so " P.M." counts only at the very end. Other text stays
    // unread and sets no half.
    CJXQ_WideString typed(source_.Rest());
    typed.Remove(u' ');
    typed.Remove(u'.');
    typed.MakeLower();
    if (typed != u"am" && typed != u"pm") return;
    is_morning_ = typed == u"am";
    source_.Skip(source_.Rest().size());
  }

  void ReadZoneName() {
    constexpr std::pair<CJXQ_WideView, int> kZones[] = {{u"CDT", -5}, {u"CST", -6}, {u"EDT", -4},
                                                        {u"EST", -5}, {u"MDT", -6}, {u"MST", -7},
                                                        {u"PDT", -7}, {u"PST", -8}};
    if (source_.Take(u"GMT")) {
      // An offset may follow, as in "GMT+05:30"; without a sign after it, GMT stands alone.
      zone_ = TakeZoneOffset(source_).value_or(xfa::ZoneOffset());
      return;
    }
    for (const auto& [name, hours] : kZones) {
      if (!source_.Take(name)) continue;
      zone_ = xfa::ZoneOffset{.hours = hours};
      return;
    }
    // Another name is passed over as three characters and sets no zone, so Result does not shift
    // the time.
    if (source_.Rest().size() >= 3) source_.Skip(3);
  }

  Source source_;
  const IJXQ_Locale& locale_;
  // What the picture or a short text leaves out keeps these values: "2024" read by "YYYY" is 1
  // January 2024.
  int year_ = 1900, month_ = 1, day_ = 1;
  int hour_ = 0, minute_ = 0, second_ = 0, millisecond_ = 0;
  // Empty until one of the two halves was read, which tells ReadTime to look for it after the
  // pattern.
  std::optional<bool> is_morning_;
  std::optional<xfa::ZoneOffset> zone_;
  CJXQ_CalendarTime date_;
};

// "…T…"
std::optional<CJXQ_CalendarTime> ParseCanonicalDateTime(CJXQ_WideView text, DateTimeKind kind) {
  // A T outranks the kind: the text must then hold a date and a time. Without one, a kind that has
  // both halves gets nothing.
  const size_t t = text.find(u'T');
  if (t == text.npos) {
    if (kind == DateTimeKind::kDate) return ParseCanonicalDate(text);
    return kind == DateTimeKind::kTime ? ParseCanonicalTime(text) : std::nullopt;
  }
  const std::optional<CJXQ_CalendarTime> date = ParseCanonicalDate(text.substr(0, t));
  // The date goes along so that a zone can move the time into the day before or after.
  return date ? ParseCanonicalTime(text.substr(t + 1), *date) : std::nullopt;
}

}  // namespace

std::optional<CJXQ_CalendarTime> ParseCanonicalDate(CJXQ_WideView text) {
  Source source{text};
  const std::optional<int> year = source.TakeNumber(4, 4);
  source.Take(u"-");
  // A missing month or day is 1: "2024" is 1 January and "202403" is 1 March. Dashes are optional
  // here, unlike in IsCanonicalDate, which tests the shape first.
  const std::optional<int> month = source.IsEmpty() ? 1 : source.TakeNumber(2, 2);
  source.Take(u"-");
  const std::optional<int> day = source.IsEmpty() ? 1 : source.TakeNumber(1, 2);
  // The last test is for "2024-", where the dash was taken and the month then filled in as if it
  // had been left out.
  if (!year || *year < 1900 || !month || !day || !source.IsEmpty() || text.ends_with(u'-'))
    return std::nullopt;
  return TimeOfDate(*year, *month, *day);
}

std::optional<CJXQ_CalendarTime> ParseCanonicalTime(CJXQ_WideView text, CJXQ_CalendarTime date) {
  Source source{text};
  const std::optional<int> hour = source.TakeNumber(2, 2);
  int minute = 0, second = 0, millisecond = 0;
  for (int* const part : {&minute, &second}) {
    const bool has_colon = source.Take(u":");
    const bool has_digit = !source.IsEmpty() && base::IsAsciiDigit(source.Rest()[0]);
    // Without a colon or a digit the parts are over, so "13" and "13Z" are full hours. After a
    // colon two digits must follow.
    if (!has_colon && !has_digit) break;
    const std::optional<int> value = source.TakeNumber(2, 2);
    if (!value || *value >= 60) return std::nullopt;
    *part = *value;
  }
  if (source.Take(u".")) {
    const std::optional<int> value = source.TakeNumber(3, 3);
    if (!value) return std::nullopt;
    millisecond = *value;
  }
  if (!hour || *hour >= 24) return std::nullopt;
  const CJXQ_CalendarTime time = date + TimeOfDay(*hour, minute, second, millisecond);
  // Without a zone the time is returned as it was written; only one with a zone is shifted, which
  // can move it out of the given date.
  if (source.IsEmpty()) return time;
  const std::optional<xfa::ZoneOffset> zone = source.Take(u"Z") ? xfa::ZoneOffset() : TakeZoneOffset(source);
  if (!zone || !source.IsEmpty()) return std::nullopt;
  return xfa::ToLocalTime(time, *zone);
}

std::optional<CJXQ_WideString> CJXQ_FormatString::FormatDateTimeValue(CJXQ_CalendarTime value,
                                                                      CJXQ_WideView picture) const {
  // No kind is passed in here, so a picture without sections is written with the symbols of dates.
  const std::optional<DateTimePicture> parts = SplitDateTimePicture(picture, locales_, default_locale_);
  if (!parts) return std::nullopt;
  return WriteDateTime(*parts, value);
}

std::optional<CJXQ_WideString> CJXQ_FormatString::FormatDateTimeTextAs(CJXQ_WideView value,
                                                                       CJXQ_WideView picture,
                                                                       DateTimeKind kind) const {
  if (value.empty() || picture.empty()) return std::nullopt;
  std::optional<DateTimePicture> parts = SplitDateTimePicture(picture, locales_, default_locale_);
  if (!parts || !AssumeKind(*parts, kind)) return std::nullopt;
  // The kind of the picture counts, not the one asked for: a picture with sections for date and
  // time needs a value that has both.
  const std::optional<CJXQ_CalendarTime> time = ParseCanonicalDateTime(value, parts->kind);
  if (!time) return std::nullopt;
  return WriteDateTime(*parts, *time);
}

std::optional<CJXQ_CalendarTime> CJXQ_FormatString::ParseDateTimeValue(CJXQ_WideView text,
                                                                       CJXQ_WideView picture,
                                                                       DateTimeKind kind) const {
  if (text.empty() || picture.empty()) return std::nullopt;
  std::optional<DateTimePicture> parts = SplitDateTimePicture(picture, locales_, default_locale_);
  if (!parts || !AssumeKind(*parts, kind)) return std::nullopt;
  const bool has_date = parts->kind != DateTimeKind::kTime;
  const bool has_time = parts->kind != DateTimeKind::kDate;
  const bool time_first = parts->kind == DateTimeKind::kTimeDate;

  DateTimeReader reader(text, *parts->locale);
  // The halves are read in the order of the picture, as both move through the same text. A date
  // must use up the text when it stands alone or after the time.
  if (time_first && !reader.ReadTime(parts->time)) return std::nullopt;
  if (has_date && !reader.ReadDate(parts->date, !has_time || time_first)) return std::nullopt;
  if (has_time && !time_first && !reader.ReadTime(parts->time)) return std::nullopt;
  return reader.Result(has_date);
}
