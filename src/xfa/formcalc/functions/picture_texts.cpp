// Format and Parse: values through a picture, which may lack the name of its kind.

#include <algorithm>

#include "base/ascii.h"
#include "xfa/formcalc/functions/groups.h"
#include "xfa/locale/canonical_value.h"

namespace {

using xfa::Value;

// Formats a value through a picture or reads one back. Both functions first classify the picture
// by its leading word, or else by its letters, and carry the result in this struct. A picture
// without a leading word is wrapped in the name of its guessed kind, and where the guess fails it
// is tried as a number and then as text. The first attempt that succeeds gives the answer; if none
// does, it is empty text.
struct ScriptPicture {
  XfaValueType type = XfaValueType::kNull;  // kNull: text or a number
  bool is_complete = false;
};

// Some letters settle the kind at once, others only suggest one that later letters may overrule.
// In "DD.MM.YYYY" the points suggest a number, then the Y makes it a date. "999" suggests nothing
// and yields kNull.
XfaValueType GuessByLetters(CJXQ_WideView picture) {
  XfaValueType type = XfaValueType::kNull;
  bool is_quoted = false;
  for (size_t i = 0; i < picture.size(); ++i) {
    const char16_t c = base::ToAsciiLower(picture[i]);
    if (c == '\'') is_quoted = !is_quoted;
    // Quoted text is literal and must not influence the guess.
    if (is_quoted) continue;
    switch (c) {
      case 'y':
      case 'j':
        // After a year only an unquoted t still matters: it separates a date from a time, as in
        // "YYYY-MM-DDTHH:MM".
        for (++i; i < picture.size(); ++i) {
          if (picture[i] == '\'') is_quoted = !is_quoted;
          if (!is_quoted && base::ToAsciiLower(picture[i]) == 't') return XfaValueType::kDateTime;
        }
        return XfaValueType::kDate;
      case 'h':
      case 'k':
        return XfaValueType::kTime;
      case 'x':
      case 'o':
      case '0':
        return XfaValueType::kText;
      case 'v':
      case '8':
      case '$':
        return XfaValueType::kFloat;
      case 'a':
        type = XfaValueType::kText;
        break;
      case 'z':
      case 's':
      case 'e':
      case ',':
      case '.':
        type = XfaValueType::kFloat;
        break;
      default:
        break;
    }
  }
  return type;
}

ScriptPicture GetPictureCategory(CJXQ_WideView picture) {
  if (picture.starts_with(u"datetime")) return {XfaValueType::kDateTime, true};
  if (picture.starts_with(u"date")) {
    const bool has_time = picture.find(u"time", 4) != picture.npos;
    return {has_time ? XfaValueType::kDateTime : XfaValueType::kDate, true};
  }
  if (picture.starts_with(u"time")) return {XfaValueType::kTime, true};
  if (picture.starts_with(u"text")) return {XfaValueType::kText, true};
  if (picture.starts_with(u"num")) {
    // Skips "num" and the character behind it, so "num.integer{zz9}" leaves "integer{zz9}". The
    // minimum keeps substr within a picture that is just "num".
    const CJXQ_WideView rest = picture.substr(std::min<size_t>(4, picture.size()));
    if (rest.starts_with(u"integer")) return {XfaValueType::kInteger, true};
    return {rest.starts_with(u"decimal") ? XfaValueType::kDecimal : XfaValueType::kFloat, true};
  }
  return {GuessByLetters(picture), false};
}

CJXQ_WideString NameKind(CJXQ_WideString picture, XfaValueType type) {
  switch (type) {
    case XfaValueType::kText:
      return u"text{" + picture + u"}";
    case XfaValueType::kDate:
      return u"date{" + picture + u"}";
    case XfaValueType::kTime:
      return u"time{" + picture + u"}";
    case XfaValueType::kDateTime: {
      // The T itself is dropped: "YYYY-MM-DDTHH:MM" becomes "date{YYYY-MM-DD} time{HH:MM}".
      const size_t t = picture.find(u'T');
      if (t == picture.npos) return u"time{" + picture + u"}";
      return u"date{" + picture.substr(0, t) + u"} time{" + picture.substr(t + 1) + u"}";
    }
    default:
      return u"num{" + picture + u"}";
  }
}

// The complete pictures to try, one after the other.
std::vector<std::pair<XfaValueType, CJXQ_WideString>> PicturesFor(const CJXQ_WideString& picture,
                                                                  ScriptPicture kind) {
  if (kind.is_complete) return {{kind.type, picture}};
  if (kind.type != XfaValueType::kNull) return {{kind.type, NameKind(picture, kind.type)}};
  // The number goes first, so text is tried only when the value does not fit as a number.
  return {{XfaValueType::kFloat, NameKind(picture, XfaValueType::kFloat)},
          {XfaValueType::kText, NameKind(picture, XfaValueType::kText)}};
}

// The value is canonical, or text that fits the picture already.
Value Format(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  IJXQ_LocaleMgr* const locales = runtime.GetHost().GetLocaleMgr();
  if (!locales) return u"";
  IJXQ_Locale* const locale = runtime.GetHost().GetCurrentLocale();
  const CJXQ_WideString given = runtime.ToText(arguments[0]);
  const CJXQ_WideString text = runtime.ToText(arguments[1]);
  for (const auto& [type, picture] : PicturesFor(given, GetPictureCategory(given))) {
    // The first attempt takes the text as canonical. Only if that cannot be formatted is it read
    // through the picture and written out again, which lets text that is already formatted pass.
    const CXFA_CanonicalValue canonical(type, text, *locales);
    if (auto result = canonical.FormatByClause(picture, locale)) return *std::move(result);
    const CXFA_CanonicalValue typed(type, text, picture, locale, *locales);
    if (!typed.IsValid()) continue;
    if (auto result = typed.FormatByClause(picture, locale)) return *std::move(result);
  }
  return u"";
}

// A number, if the picture says no more than that it is one.
Value Parse(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  IJXQ_LocaleMgr* const locales = runtime.GetHost().GetLocaleMgr();
  // Comes before the test for locales, so an empty value gives null even without them.
  if (runtime.IsEmptyValue(arguments[1])) return nullptr;
  if (!locales) return u"";
  const CJXQ_WideString given = runtime.ToText(arguments[0]);
  const CJXQ_WideString text = runtime.ToText(arguments[1]);
  const ScriptPicture kind = GetPictureCategory(given);
  for (const auto& [type, picture] : PicturesFor(given, kind)) {
    const CXFA_CanonicalValue value(type, text, picture, runtime.GetHost().GetCurrentLocale(), *locales);
    if (!value.IsValid()) continue;
    // Tests the type of the current attempt, not kind.type, so a picture whose kind was unclear
    // also returns a number when it is read as one. A picture that names its kind returns the
    // canonical value instead.
    if (!kind.is_complete && type == XfaValueType::kFloat) return value.ToNumber().value_or(0);
    return value.GetValue();
  }
  return u"";
}

constexpr xfa::FormCalcFunction kPictures[] = {
    xfa::CallWith<Format>(u"Format", 2),
    xfa::CallWith<Parse>(u"Parse", 2, 2),
};

}  // namespace

std::span<const xfa::FormCalcFunction> xfa::GetPictureFunctions() { return kPictures; }
