/*
 * Reads and writes dates by formats that are cut into runs of one letter, such as "mmm" or "yy".
 * For reading, text and format are walked side by side and fill a DateParts that starts as the
 * current time, so what the format leaves out keeps today's value. If that fails and the format
 * asks for a date, the bare numbers of the text are tried in the usual orders.
 * FormatDateWithFormat takes the same runs as the reader, so that its texts can be read back.
 * PrintDate goes another way: it turns its tokens into directives of strftime.
 */
#include "scripting/formats/date_formats.h"

#include <locale.h>
#include <time.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <iterator>
#include <vector>

#include "base/ascii.h"

namespace scripting {
namespace {

// The index is the number by which a form names the format, so the order must stay. The first one
// also serves for numbers out of range.
constexpr std::u16string_view kDateFormats[] = {
    u"m/d",      u"m/d/yy", u"mm/dd/yy", u"mm/yy",       u"d-mmm",        u"d-mmm-yy",       u"dd-mmm-yy",
    u"yy-mm-dd", u"mmm-yy", u"mmmm-yy",  u"mmm d, yyyy", u"mmmm d, yyyy", u"m/d/yy h:MM tt", u"m/d/yy HH:MM"};
constexpr std::u16string_view kTimeFormats[] = {u"HH:MM", u"h:MM tt", u"HH:MM:ss", u"h:MM:ss tt"};

// Both the length of "Jan" and the length of the run "mmm" that asks for it.
constexpr size_t kShortName = 3;
constexpr std::u16string_view kMonths[] = {u"January",   u"February", u"March",    u"April",
                                           u"May",       u"June",     u"July",     u"August",
                                           u"September", u"October",  u"November", u"December"};

// When reading, a separator in the format fits any other of them in the text: "1-2-03" fits
// "m/d/yy".
constexpr std::u16string_view kDateLetters = u"ymd", kFormatLetters = u"ymdHhMst", kSeparators = u"-./:\\";

bool IsOneOfLetters(char16_t c, std::u16string_view letters) { return letters.find(c) != letters.npos; }

// `month` must point at an element of kMonths; callers rule out the end first, which would give
// 13.
int MonthByNumber(const std::u16string_view* month) { return static_cast<int>(month - kMonths) + 1; }

// Up to one more than the longest run that means anything.
constexpr size_t kLongestRun = 4;

// `start` must be inside the format. Gives 1 to 5: "mmm d" gives 3, and five or more equal letters
// give 5, which callers take as plain text, one character at a time. So "yyyyy" is a plain "y"
// followed by the run "yyyy".
size_t RunLength(std::u16string_view format, size_t start) {
  const std::u16string_view next = format.substr(start, kLongestRun + 1);
  return std::min(next.find_first_not_of(next[0]), next.size());
}

// ---- Reading ----

class TextReader {
 public:
  explicit TextReader(std::u16string_view text) : text_(text) {}

  size_t Place() const { return at_; }
  bool IsAtEnd() const { return at_ >= text_.size(); }
  char16_t Next() const { return IsAtEnd() ? u'\0' : text_[at_]; }
  // May go beyond the end. IsAtEnd() allows for that, and Next() then gives a null character, so
  // callers can compare without checking bounds.
  void Skip(size_t count = 1) { at_ += count; }

  // Stops after `most` digits, which keeps the value within an int: callers ask for six at the
  // most. Without a digit it gives 0 and the place stays, which is how ReadRun tells a missing
  // number from a zero.
  int ReadDigits(int most) {
    int value = 0;
    for (; most > 0 && base::IsAsciiDigit(Next()); --most, ++at_) value = 10 * value + (Next() - u'0');
    return value;
  }
  // In lower case. Longer words than any month's name come cut off.
  CJXQ_WideString PeekLetters() const {
    // One more than the nine letters of "September", so a longer word cannot match by its
    // beginning.
    constexpr size_t kMaxLetters = 10;
    CJXQ_WideString letters;
    for (size_t i = at_; i < text_.size() && letters.size() < kMaxLetters; ++i) {
      if (!base::IsAsciiLetter(text_[i])) break;
      letters += text_[i];
    }
    letters.MakeLower();
    return letters;
  }

 private:
  std::u16string_view text_;
  size_t at_ = 0;
};

// "nov" under "mmm", "nov" or "november" under "mmmm", and numbers under both.
int ReadMonth(TextReader& value, size_t run) {
  // Under "mmm" the word must be exactly the first three letters. Under "mmmm" any part of a name
  // will do and the first month that has it wins, so "ma" is March. An empty word is part of every
  // name, hence the check for it before the month is used.
  const CJXQ_WideString letters = value.PeekLetters();
  const auto* const month = std::ranges::find_if(kMonths, [&](std::u16string_view name) {
    CJXQ_WideString full(name);
    full.MakeLower();
    return run == kShortName ? full.substr(0, kShortName) == letters : base::Contains(full, letters);
  });
  if (letters.empty() || month == std::end(kMonths)) return value.ReadDigits(static_cast<int>(run));
  value.Skip(letters.size());
  return MonthByNumber(month);
}

// Of two digits, 50 and more belong to the last century: nobody is born in 2085.
int WithCentury(int year) { return year >= 100 ? year : year + (year < 50 ? 2000 : 1900); }

enum class HalfDay { Unknown, Morning, Afternoon };

// Takes "pm", "PM", "p.m." or "p".
HalfDay ReadHalfDay(TextReader& value) {
  while (value.Next() == u' ') value.Skip();
  // The blanks before the mark stay skipped even if no mark follows.
  const CJXQ_WideString letters = value.PeekLetters();
  const bool is_morning = letters == u"a" || letters == u"am";
  if (!is_morning && letters != u"p" && letters != u"pm") return HalfDay::Unknown;
  value.Skip(letters.size());
  // Of "p.m." the peeked word is just "p", as the point ends it. The rest is taken here, and each
  // of the three characters may be missing.
  for (const char16_t next : std::u16string_view(u".m.")) {
    if (base::ToAsciiLower(value.Next()) == next) value.Skip();
  }
  return is_morning ? HalfDay::Morning : HalfDay::Afternoon;
}

// The day is checked against 31 only; the length of the month is up to ParseDateWithFormat, which
// needs a month from 1 to 12 for it. A month that was not found is 0 and fails here.
bool AreInRange(const DateParts& date) {
  const auto is_within = [](int number, int least, int most) { return number >= least && number <= most; };
  return is_within(date.month, 1, 12) && is_within(date.day, 1, 31) && is_within(date.hour, 0, 24) &&
         is_within(date.minute, 0, 60) && is_within(date.second, 0, 60);
}

// False if there is something else than the letters ask for.
bool ReadRun(TextReader& value, char16_t letter, size_t run, DateParts& date, HalfDay& half_day) {
  const size_t start = value.Place();
  if (letter == u'y') {
    if (run == 3) return false;
    // FormatRun writes a single "y" as it stands, so one character is passed over here and the
    // year is kept.
    if (run == 1) {
      value.Skip();
    } else {
      // Up to four digits are taken under "yy" as well as "yyyy", so "85" gives 1985 under both.
      date.year = WithCentury(value.ReadDigits(4));
      // "12/5/21" has no year in front, though a format may want one there.
      if (start == 0 && value.Place() < run) return false;
    }
  } else if (letter == u'm' && run > 2) {
    date.month = ReadMonth(value, run);
  } else if (run > 2) {
    // Runs such as "ddd" mean nothing here and are written as they stand, so the same number of
    // characters is passed over.
    value.Skip(run);
  } else if (letter == u't') {
    half_day = ReadHalfDay(value);
    // The mark may be missing, but the place has to move all the same, or the comparison at the
    // end would refuse the text.
    if (half_day == HalfDay::Unknown) value.Skip(run);
  } else {
    // Two digits are taken even for a single letter, so "12" fits "m", and "5" fits "mm". Both "h"
    // and "H" set the hour; the half of the day is added at the end of ReadByFormat.
    int& part = letter == u'm'   ? date.month
                : letter == u'd' ? date.day
                : letter == u'M' ? date.minute
                : letter == u's' ? date.second
                                 : date.hour;
    part = value.ReadDigits(2);
  }
  return value.Place() != start;
}

// On failure `date` may be partly overwritten, so the caller has to start again from a fresh one.
bool ReadByFormat(std::u16string_view text, std::u16string_view format, DateParts& date) {
  TextReader value(text);
  HalfDay half_day = HalfDay::Unknown;
  for (size_t i = 0; i < format.size();) {
    const char16_t c = format[i];
    const size_t run = RunLength(format, i);
    if (IsOneOfLetters(c, kSeparators)) {
      // At the end of the text a separator counts as found. If a run follows it, ReadRun then
      // finds nothing and refuses.
      if (!value.IsAtEnd() && !IsOneOfLetters(value.Next(), kSeparators)) return false;
      value.Skip();
      ++i;
    } else if (IsOneOfLetters(c, kFormatLetters) && run <= kLongestRun) {
      if (!ReadRun(value, c, run, date, half_day)) return false;
      i += run;
    } else {
      // The text may end before the format does: "5:30" under "h:MM tt" stops at the blank and
      // stays 05:30.
      if (value.IsAtEnd() && !IsOneOfLetters(c, kFormatLetters)) break;
      // Blanks may be left out: "5:30pm".
      if (value.Next() == c) {
        value.Skip();
      } else if (c != u' ') {
        return false;
      }
      ++i;
    }
  }
  if (base::IsAsciiDigit(value.Next())) return false;  // "3/7/2021" is no year 3
  constexpr int kNoon = 12;
  if (half_day == HalfDay::Unknown) half_day = ReadHalfDay(value);  // also where hours are counted to 24
  // 5 pm becomes 17, while 12 pm stays 12 and 12 am becomes 0. An hour already above 12, as in
  // "17:30 pm", is left alone.
  if (half_day == HalfDay::Afternoon && date.hour < kNoon) date.hour += kNoon;
  if (half_day == HalfDay::Morning && date.hour == kNoon) date.hour = 0;
  return AreInRange(date);
}

// Two numbers are month and day, three a date with its year at either end. The rest of `date` stays.
bool ReadByNumbers(std::u16string_view text, DateParts& date) {
  std::vector<int> numbers;
  // Whatever stands between the numbers is ignored, and so is all after the third. Digits are cut
  // into fours: "20210307" gives 2021 and 307, which is no date.
  for (TextReader value(text); !value.IsAtEnd() && numbers.size() < 3;) {
    if (base::IsAsciiDigit(value.Next())) {
      numbers.push_back(value.ReadDigits(4));
    } else {
      value.Skip();
    }
  }
  const auto is_month = [](int number) { return number >= 1 && number <= 12; };
  const auto is_day = [](int number) { return number >= 1 && number <= 31; };
  if (numbers.size() < 2) return false;
  const int a = numbers[0], b = numbers[1];
  // A year in front is tried first if the number cannot be a month: "13-5-20" is May 20, 2013, not
  // a day 13.
  if (numbers.size() == 3 && a > 12 && is_month(b) && is_day(numbers[2])) {
    date.year = a;
    date.month = b;
    date.day = numbers[2];
  } else {
    if (numbers.size() == 3) {
      // A last number that could be a day leaves the order open, so "12/5/21" is refused, while
      // "12/5/85" is December 5, 1985.
      if (is_day(numbers[2]) || numbers[2] == 0) return false;
      date.year = numbers[2];
    }
    // If both orders are possible the month goes first: "1/2/85" is January 2. "31.12.1999" is
    // read with the day first, as there is no month 31.
    const bool is_month_first = is_month(a) && is_day(b);
    if (!is_month_first && !(is_day(a) && is_month(b))) return false;
    date.month = is_month_first ? a : b;
    date.day = is_month_first ? b : a;
  }
  // With two numbers this is the year the caller put in, and one of 100 or more stays as it is.
  date.year = WithCentury(date.year);
  return true;
}

// ---- Writing ----

CJXQ_WideString Number(int value, int width = 1) { return CJXQ_WideString::Format(u"%0*d", width, value); }

// 0 and 12 both give 12, and 13 gives 1.
int HourOfHalfDay(int hour) { return hour % 12 == 0 ? 12 : hour % 12; }

CJXQ_WideString FormatRun(const DateParts& date, char16_t letter, size_t run) {
  const bool has_month = date.month >= 1 && date.month <= 12;
  if (letter == u'm' && run > 2) {
    // Keeps the index below within kMonths.
    if (!has_month) return {};
    return kMonths[date.month - 1].substr(0, run == kShortName ? kShortName : std::u16string_view::npos);
  }
  if (letter == u'y' && run == 4) return Number(date.year, 4);
  // Runs without a meaning, such as "yyy", "ddd" or a single "y", are copied. ReadRun passes over
  // "ddd" and "y" in turn, but refuses "yyy".
  if (run > 2 || (letter == u'y' && run == 1)) return CJXQ_WideString(run, letter);
  // One letter gives the bare number and two fill up with a zero: 5 is "5" under "d" and "05"
  // under "dd".
  const int width = static_cast<int>(run);
  switch (letter) {
    case u'y':
      return Number(date.year % 100, width);
    case u'm':
      return Number(date.month, width);
    case u'd':
      return Number(date.day, width);
    case u'H':
      return Number(date.hour, width);
    case u'h':
      return Number(HourOfHalfDay(date.hour), width);
    case u'M':
      return Number(date.minute, width);
    case u's':
      return Number(date.second, width);
    // Only "t" is left: "a" or "p" for one letter, "am" or "pm" for two.
    default:
      return std::u16string_view(date.hour < 12 ? u"am" : u"pm").substr(0, run);
  }
}

// One directive of the C library, in English.
CJXQ_WideString FormatDirective(const tm& parts, char16_t directive) {
  // Made once and kept for good, so the names stay English whatever locale the program has set.
  static const locale_t english = newlocale(LC_ALL_MASK, "C", nullptr);
  // The directive must be ASCII for the cast to keep it. PrintDate lets no other through.
  const char format[] = {'%', static_cast<char>(directive), '\0'};
  std::array<char, 64> text;
  return CJXQ_WideString::FromLatin1(
      {text.data(), strftime_l(text.data(), text.size(), format, &parts, english)});
}

}  // namespace

std::u16string_view BuiltInDateFormat(int number) {
  return kDateFormats[number >= 0 && number < std::ssize(kDateFormats) ? number : 0];
}

std::u16string_view BuiltInTimeFormat(int number) {
  return kTimeFormats[number >= 0 && number < std::ssize(kTimeFormats) ? number : 0];
}

std::optional<WallTime> ParseDateWithFormat(std::u16string_view value, std::u16string_view format,
                                            WallTime now) {
  if (value.empty() || format.empty()) return now;
  // Needs a month from 1 to 12, which both readers have checked by the time it is called.
  const auto last_day = [](const DateParts& date) {
    const std::chrono::year_month month(std::chrono::year(date.year),
                                        std::chrono::month(static_cast<unsigned>(date.month)));
    return static_cast<int>(static_cast<unsigned>((month / std::chrono::last).day()));
  };
  DateParts date = ScriptDateParts(now);
  if (ReadByFormat(value, format, date)) {
    // With "mm/yyyy" on the 31st, "2/2025" becomes February 28. A day that the text gives itself
    // is not moved: "31.2.2025" is refused.
    if (format.find(u'd') == format.npos) date.day = std::min(date.day, last_day(date));  // it is today's
    if (date.day <= last_day(date)) return ScriptMakeDate(date);
  }
  // "5 30" is no day in May where a time is asked for.
  if (format.find_first_of(kDateLetters) == format.npos) return {};
  // The first attempt may have left parts behind: "2020-03-07" under "mm/dd/yyyy" has set the
  // month to 20 before it fails.
  date = ScriptDateParts(now);
  if (ReadByNumbers(value, date) && date.day <= last_day(date)) return ScriptMakeDate(date);
  return {};
}

std::optional<WallTime> ParseDateGmtText(std::u16string_view value) {
  constexpr size_t kParts = 8;
  std::vector<std::u16string_view> parts;
  // Goes on to a ninth part at the most, which is enough to see that there are too many. Two
  // blanks in a row make an empty part, which counts too.
  for (size_t start = 0; start <= value.size() && parts.size() <= kParts;) {
    const size_t end = std::min(value.find_first_of(u" :", start), value.size());
    parts.push_back(value.substr(start, end - start));
    start = end + 1;
  }
  if (parts.size() != kParts) return {};
  const auto* const month = std::ranges::find_if(
      kMonths, [&](std::u16string_view name) { return name.substr(0, kShortName) == parts[1]; });
  if (month == std::end(kMonths)) return {};
  // Reads the parts in their places: 1 is the month, 2 the day, 3 to 5 the time and 7 the year.
  // The weekday and "GMT+0800" are not used, so the time stays as written. A part without digits
  // gives 0.
  const auto number = [&](size_t part) { return TextReader(parts[part]).ReadDigits(6); };
  return ScriptMakeDate({number(7), MonthByNumber(month), number(2), number(3), number(4), number(5)});
}

CJXQ_WideString FormatDateWithFormat(WallTime time, std::u16string_view format) {
  const DateParts date = ScriptDateParts(time);
  CJXQ_WideString text;
  for (size_t i = 0; i < format.size();) {
    const size_t run = RunLength(format, i);
    // Other characters, and letters in runs of five or more, are copied one by one.
    const bool is_part = IsOneOfLetters(format[i], kFormatLetters) && run <= kLongestRun;
    text += is_part ? FormatRun(date, format[i], run) : CJXQ_WideString(1, format[i]);
    i += is_part ? run : 1;
  }
  return text;
}

CJXQ_WideString PrintDate(WallTime time, std::u16string_view format) {
  constexpr size_t kMaxCharacters = 63, kLongestToken = 4;
  // Longer tokens must come before the shorter ones they contain: with "mm" first, "mmmm" would
  // become "%m%m", the number twice.
  constexpr std::u16string_view kTokens[][2] = {
      {u"mmmm", u"%B"}, {u"mmm", u"%b"},  {u"mm", u"%m"}, {u"dddd", u"%A"}, {u"ddd", u"%a"},
      {u"dd", u"%d"},   {u"yyyy", u"%Y"}, {u"yy", u"%y"}, {u"HH", u"%H"},   {u"hh", u"%I"},
      {u"MM", u"%M"},   {u"ss", u"%S"},   {u"TT", u"%p"}, {u"tt", u"%p"}};
  // What strftime does with an unknown directive is undefined, so these are checked before it is
  // called.
  constexpr std::u16string_view kKnownDirectives = u"aAbBcCdDeFgGhHIjmMnprRStTuUVwWxXyYzZ%";

  if (format.size() > kLongestToken * kMaxCharacters) return {};  // each token makes a character or more

  // Rounds down, so that half a second before 1970 is 23:59:59 of the last day of 1969; the cast
  // alone would give 0. The time is a wall time already, and gmtime_r adds no time zone.
  const time_t seconds = static_cast<time_t>(std::floor(time / 1000));
  tm parts{};
  gmtime_r(&seconds, &parts);
  CJXQ_WideString pattern(format);
  for (const auto& [token, directive] : kTokens) pattern.Replace(token, directive);

  CJXQ_WideString text;
  // Goes on at exactly 63 characters, as nothing may follow, and stops beyond. The check at the
  // end then drops the whole text instead of cutting it.
  for (size_t i = 0; i < pattern.size() && text.size() <= kMaxCharacters; ++i) {
    switch (pattern[i]) {
      case u'%':
        if (++i == pattern.size() || !IsOneOfLetters(pattern[i], kKnownDirectives)) return {};
        text += FormatDirective(parts, pattern[i]);
        break;
      // Pairs have become directives by now, so the letters met here are single and give numbers
      // without a leading zero. This holds inside words too: the "d" of "Today" becomes the day.
      case u'm':
        text += Number(parts.tm_mon + 1);
        break;
      case u'd':
        text += Number(parts.tm_mday);
        break;
      case u'H':
        text += Number(parts.tm_hour);
        break;
      case u'h':
        text += Number(HourOfHalfDay(parts.tm_hour));
        break;
      case u'M':
        text += Number(parts.tm_min);
        break;
      case u's':
        text += Number(parts.tm_sec);
        break;
      default:
        text += pattern[i];
    }
  }
  return text.size() > kMaxCharacters ? CJXQ_WideString() : text;
}

}  // namespace scripting
