/*
 * Holds a value as canonical text with its type, and goes between that text and what users type or
 * see by way of the pictures in a clause. The alternatives of a clause are tried in order, and
 * CategoryOf decides how each is used, from the picture itself or else from the type.
 * ParseByPicture turns typed text into canonical text and may change the type; FormatByClause goes
 * the other way, and MatchesClause tries both. The conversions to numbers, dates and times give
 * nothing unless the value was found valid when it was made.
 */
#include "xfa/locale/canonical_value.h"

#include <algorithm>
#include <charconv>
#include <string>

#include "base/ascii.h"

namespace {

using xfa::DateTimeKind;
using xfa::PictureCategory;

// Callers pass only the three categories of dates and times, so what is left is a date-time.
DateTimeKind KindOf(PictureCategory category) {
  return category == PictureCategory::kDate   ? DateTimeKind::kDate
         : category == PictureCategory::kTime ? DateTimeKind::kTime
                                              : DateTimeKind::kDateTime;
}

XfaValueType TypeOf(DateTimeKind kind) {
  return kind == DateTimeKind::kDate   ? XfaValueType::kDate
         : kind == DateTimeKind::kTime ? XfaValueType::kTime
                                       : XfaValueType::kDateTime;
}

// With "T" or a space between them.
std::optional<std::pair<CJXQ_WideView, CJXQ_WideView>> SplitDateTimeText(CJXQ_WideView text) {
  size_t at = text.find(u'T');
  if (at == text.npos) at = text.find(u' ');
  if (at == text.npos) return std::nullopt;
  return std::pair(text.substr(0, at), text.substr(at + 1));
}

CJXQ_WideString WriteCanonical(CJXQ_CalendarTime value, DateTimeKind kind) {
  const auto [year, month, day] = value.GetDate();
  CJXQ_WideString text;
  if (kind != DateTimeKind::kTime) text = CJXQ_WideString::Format(u"%04d-%02d-%02d", year, month, day);
  if (kind == DateTimeKind::kDate) return text;
  if (kind != DateTimeKind::kTime) text += u'T';
  text += CJXQ_WideString::Format(u"%02d:%02d:%02d", value.GetHour(), value.GetMinute(), value.GetSecond());
  // Milliseconds appear only when there are some: "13:05:00", but "13:05:00.250".
  if (value.GetMillisecond()) text += CJXQ_WideString::Format(u".%03d", value.GetMillisecond());
  return text;
}

// Two digits between separators, or nothing but digits.
struct CanonicalReader {
  CJXQ_WideView text;

  bool Take(char16_t c) {
    if (!text.starts_with(c)) return false;
    text.remove_prefix(1);
    return true;
  }
  // Stops at the first character that is no digit, and returns nothing if that is the very first.
  // Callers ask for 3 digits at most, so the value cannot overflow.
  std::optional<int> Digits(size_t most) {
    int value = 0;
    size_t count = 0;
    for (; count < most && !text.empty() && base::IsAsciiDigit(text[0]); ++count, text.remove_prefix(1))
      value = value * 10 + (text[0] - '0');
    return count == 0 ? std::nullopt : std::optional(value);
  }
};

// Reads a number off the front of the text, as far as it is one; 0 without any.
double TakeNumber(CJXQ_WideView& text) {
  while (!text.empty() && base::IsAsciiSpace(text.front())) text.remove_prefix(1);
  // std::from_chars takes no leading plus, so it is dropped here. "+-5" keeps its plus and is thus
  // no number, instead of becoming -5.
  if (text.starts_with(u'+') && !text.starts_with(u"+-")) text.remove_prefix(1);
  std::string digits;
  for (const char16_t c : text) {
    if (!base::IsAsciiDigit(c) && CJXQ_WideView(u"+-.eE").find(c) == text.npos) break;
    digits += static_cast<char>(c);
  }
  double value = 0;
  // The number may end before the collected characters do: "1-2" gives 1 and leaves "-2" in the
  // text. If nothing can be read, the value stays 0 and nothing is removed.
  const char* const end = std::from_chars(digits.data(), digits.data() + digits.size(), value).ptr;
  text.remove_prefix(static_cast<size_t>(end - digits.data()));
  return value;
}

}  // namespace

bool IsCanonicalDate(CJXQ_WideView text) {
  // "2024-3-01" is refused: a month has two digits.
  const bool has_dashes = text.find(u'-') != text.npos;
  // The length comes first because text[4] and text[7] must exist, and the shape is tested at all
  // because ParseCanonicalDate treats dashes as optional. With dashes, "2024-03", "2024-03-1" and
  // "2024-03-01" have the right shape.
  const bool has_shape = has_dashes
                             ? (text.size() == 7 || text.size() == 9 || text.size() == 10) &&
                                   text[4] == '-' && (text.size() == 7 || text[7] == '-')
                             : text.size() == 4 || text.size() == 6 || text.size() == 7 || text.size() == 8;
  return has_shape && ParseCanonicalDate(text).has_value();
}

bool IsCanonicalTime(CJXQ_WideView text) {
  const bool has_colons = text.find(u':') != text.npos;
  CanonicalReader reader{text};
  const std::optional<int> hour = reader.Digits(2);
  if (text.size() < 2 || !hour || *hour >= 24) return false;
  // A part may be missing, so the end, a fraction or a zone is accepted without being read: "13"
  // and "13:05Z" pass. One colon anywhere in the text makes a colon necessary before each part, so
  // "13:05+0530" is refused.
  const auto is_part = [&](int limit) {
    if (reader.text.empty() || reader.text[0] == '.' || reader.text[0] == 'Z' || reader.text[0] == '+' ||
        reader.text[0] == '-')
      return true;
    if (has_colons && !reader.Take(u':')) return false;
    const std::optional<int> value = reader.Digits(2);
    return value && *value < limit;
  };
  if (!is_part(60) || !is_part(60)) return false;
  if (reader.Take(u'.') && !reader.Digits(3)) return false;
  if (reader.text.empty() || reader.text == u"Z") return true;
  if (!reader.Take(u'+') && !reader.Take(u'-')) return false;
  const std::optional<int> zone_hour = reader.Digits(2);
  // The text must be used up, since is_part also accepts a sign that it leaves in place.
  return zone_hour && *zone_hour <= 14 && is_part(60) && reader.text.empty();
}

// Empty text is valid whatever the type. A date or a time may also come as a full date-time, of
// which only its own half is checked; a date-time needs both halves.
bool IsValidCanonicalText(CJXQ_WideView text, XfaValueType type) {
  if (text.empty()) return true;
  const auto parts = SplitDateTimeText(text);
  switch (type) {
    case XfaValueType::kDate:
      return IsCanonicalDate(parts ? parts->first : text);
    case XfaValueType::kTime:
      return IsCanonicalTime(parts ? parts->second : text);
    case XfaValueType::kDateTime:
      return parts && IsCanonicalDate(parts->first) && IsCanonicalTime(parts->second);
    default:
      return true;
  }
}

double NumberTextToDouble(CJXQ_WideView text) {
  while (!text.empty() && base::IsAsciiSpace(text.back())) text.remove_suffix(1);
  const double value = TakeNumber(text);
  // Anything left over spoils the number: "12abc" gives 0 here, while ToNumber gives 12.
  return text.empty() ? value : 0;
}

CXFA_CanonicalValue::CXFA_CanonicalValue(XfaValueType type, CJXQ_WideView text, IJXQ_LocaleMgr& locales)
    : locales_(&locales), value_(text), type_(type), is_valid_(IsValidCanonicalText(text, type)) {}

CXFA_CanonicalValue::CXFA_CanonicalValue(XfaValueType type, CJXQ_WideView input, CJXQ_WideView clause,
                                         IJXQ_Locale* locale, IJXQ_LocaleMgr& locales)
    : locales_(&locales), value_(input), type_(type), is_valid_(false) {
  const CJXQ_FormatString format(locales, locale);
  // The first picture that fits wins, so the order of the alternatives matters. One that fails
  // leaves value_ and type_ as they were.
  for (const CJXQ_WideString& picture : CJXQ_FormatString::SplitPattern(clause)) {
    if (ParseByPicture(input, picture, format)) {
      is_valid_ = true;
      return;
    }
  }
}

PictureCategory CXFA_CanonicalValue::CategoryOf(CJXQ_WideView picture) const {
  const PictureCategory category = CJXQ_FormatString::ClassifyPicture(picture);
  // A picture that shows its own category outranks the type, which only decides for a plain one.
  if (category != PictureCategory::kUnknown) return category;
  switch (type_) {
    case XfaValueType::kBoolean:
    case XfaValueType::kInteger:
    case XfaValueType::kDecimal:
    case XfaValueType::kFloat:
      return PictureCategory::kNumber;
    case XfaValueType::kText:
      return PictureCategory::kText;
    case XfaValueType::kDate:
      return PictureCategory::kDate;
    case XfaValueType::kTime:
      return PictureCategory::kTime;
    case XfaValueType::kDateTime:
      return PictureCategory::kDateTime;
    default:
      return PictureCategory::kUnknown;
  }
}

// Sets value_ and, for dates and times, type_, but only on success. is_valid_ is left to the
// caller.
bool CXFA_CanonicalValue::ParseByPicture(CJXQ_WideView input, CJXQ_WideView picture,
                                         const CJXQ_FormatString& format) {
  const PictureCategory category = CategoryOf(picture);
  std::optional<CJXQ_WideString> value;
  switch (category) {
    case PictureCategory::kDate:
    case PictureCategory::kTime:
    case PictureCategory::kDateTime: {
      const DateTimeKind kind = KindOf(category);
      // A date already in canonical form is taken even if the picture has another order, so
      // "2024-03-01" passes for "DD/MM/YYYY".
      if (kind == DateTimeKind::kDate && IsCanonicalDate(input)) {
        value = WriteCanonical(*ParseCanonicalDate(input), kind);
      } else if (const auto time = format.ParseDateTimeValue(input, picture, kind)) {
        value = WriteCanonical(*time, kind);
      }
      if (value) type_ = TypeOf(kind);
      break;
    }
    case PictureCategory::kNumber:
      value = format.ParseNumberToText(input, picture);
      break;
    case PictureCategory::kText:
      value = format.ParseTextValue(input, picture);
      break;
    case PictureCategory::kZero:
      if (format.MatchZeroText(input, picture)) value = u"0";
      break;
    case PictureCategory::kNull:
      // The empty text is a value here, not a failure: has_value() below is true for it.
      if (format.MatchNullText(input, picture)) value = u"";
      break;
    case PictureCategory::kUnknown:
      // Without a category the text is taken as typed, so this case cannot fail.
      value = CJXQ_WideString(input);
      break;
  }
  if (value) value_ = *std::move(value);
  return value.has_value();
}

std::optional<double> CXFA_CanonicalValue::ToNumber() const {
  const bool is_number = type_ == XfaValueType::kBoolean || type_ == XfaValueType::kInteger ||
                         type_ == XfaValueType::kDecimal || type_ == XfaValueType::kFloat;
  // TakeNumber shortens the view it is given, hence a view of its own. A valid empty value gives
  // 0.
  CJXQ_WideView text = value_;
  return is_valid_ && is_number ? std::optional(TakeNumber(text)) : std::nullopt;
}

std::optional<CJXQ_CalendarTime> CXFA_CanonicalValue::ToDate() const {
  if (!is_valid_ || type_ != XfaValueType::kDate) return std::nullopt;
  const auto parts = SplitDateTimeText(value_);
  return ParseCanonicalDate(parts ? parts->first : CJXQ_WideView(value_));
}

std::optional<CJXQ_CalendarTime> CXFA_CanonicalValue::ToTime() const {
  if (!is_valid_ || type_ != XfaValueType::kTime) return std::nullopt;
  const auto parts = SplitDateTimeText(value_);
  return ParseCanonicalTime(parts ? parts->second : CJXQ_WideView(value_));
}

std::optional<CJXQ_WideString> CXFA_CanonicalValue::FormatByClause(CJXQ_WideView clause,
                                                                   IJXQ_Locale* locale) const {
  const CJXQ_FormatString format(*locales_, locale);
  for (const CJXQ_WideString& picture : CJXQ_FormatString::SplitPattern(clause)) {
    const PictureCategory category = CategoryOf(picture);
    std::optional<CJXQ_WideString> text;
    switch (category) {
      case PictureCategory::kDate:
      case PictureCategory::kTime:
      case PictureCategory::kDateTime:
        text = format.FormatDateTimeTextAs(value_, picture, KindOf(category));
        break;
      case PictureCategory::kNumber:
        text = format.FormatNumber(value_, picture);
        break;
      case PictureCategory::kText:
        text = format.FormatTextValue(value_, picture);
        break;
      case PictureCategory::kZero:
        // Compared as text, so "0.00" does not count as zero and goes on to the next alternative.
        if (value_ == u"0") text = format.WriteZeroText(picture);
        break;
      case PictureCategory::kNull:
        if (value_.empty()) text = format.WriteNullText(picture);
        break;
      case PictureCategory::kUnknown:
        text = value_;
        break;
    }
    if (text) return text;
  }
  return std::nullopt;
}

CJXQ_WideString CXFA_CanonicalValue::FormatForDisplay(CJXQ_WideView clause, IJXQ_Locale* locale) const {
  if (std::optional<CJXQ_WideString> text = FormatByClause(clause, locale)) return *std::move(text);
  // The last alternative decides how the value is shown when none could format it. For a number a
  // plain form is tried; if that fails too, or for other categories, the value appears as it is.
  const CJXQ_WideString last = CJXQ_FormatString::SplitPattern(clause).back();
  if (CategoryOf(last) != PictureCategory::kNumber) return value_;
  return CJXQ_FormatString(*locales_, locale).FormatPlainNumber(value_, last).value_or(value_);
}

std::optional<CJXQ_WideString> CXFA_CanonicalValue::MatchesClause(CJXQ_WideView input, CJXQ_WideView clause,
                                                                  IJXQ_Locale* locale) const {
  const CJXQ_FormatString format(*locales_, locale);
  for (const CJXQ_WideString& picture : CJXQ_FormatString::SplitPattern(clause)) {
    // Parsing overwrites the value and perhaps the type, so it is done on a scratch object with
    // the same type.
    CXFA_CanonicalValue typed(*locales_);
    typed.type_ = type_;
    // ParseByPicture accepts whatever text it gets for such a picture, so it would match
    // everything.
    if (CategoryOf(picture) == PictureCategory::kUnknown) continue;
    if (typed.ParseByPicture(input, picture, format)) return picture;
    // Text that does not parse as typed may still be canonical; the picture then matches if it can
    // format it.
    const CXFA_CanonicalValue canonical(type_, input, *locales_);
    if (canonical.FormatByClause(picture, locale)) return picture;
  }
  return std::nullopt;
}
