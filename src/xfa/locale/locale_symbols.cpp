#include "xfa/locale/locale_symbols.h"

#include "xfa/locale/time_zone.h"

namespace xfa {

CJXQ_WideView NameOfStyle(DateTimeStyle style) {
  switch (style) {
    case DateTimeStyle::kShort:
      return u"short";
    case DateTimeStyle::kFull:
      return u"full";
    case DateTimeStyle::kLong:
      return u"long";
    default:
      return u"med";
  }
}

CJXQ_WideView NameOfSymbol(NumberSymbol symbol) {
  constexpr CJXQ_WideView kNames[] = {u"decimal", u"grouping", u"percent", u"minus",
                                      u"zero",    u"symbol",   u"isoname"};
  return kNames[static_cast<int>(symbol)];
}

CJXQ_WideView NumberPatternOf(NumberStyle style) {
  constexpr CJXQ_WideView kPatterns[] = {u"z,zzz,zzz,zzz,zzz,zzz%", u"$z,zzz,zzz,zzz,zzz,zz9.99",
                                         u"z,zzz,zzz,zzz,zzz,zz9.zzz", u"z,zzz,zzz,zzz,zzz,zzz"};
  return kPatterns[static_cast<int>(style)];
}

}  // namespace xfa

xfa::ZoneOffset IJXQ_Locale::GetTimeZone() const { return xfa::LocalOffset(xfa::CurrentTime()); }

CJXQ_WideString CXFA_XMLLocale::GetName() const {
  return root_->GetAttrValue("name").value_or(CJXQ_WideString());
}

std::optional<CJXQ_WideString> CXFA_XMLLocale::FindEntry(std::string_view group, std::string_view entry,
                                                         CJXQ_WideView name) const {
  const CJXQ_XMLElement* const parent = root_->GetElementByTag("", group);
  if (!parent) return std::nullopt;
  const int count = parent->CountElements("", entry);
  for (int i = 0; i < count; ++i) {
    const CJXQ_XMLElement& element = *parent->GetElementByTag("", entry, i);
    if (element.GetAttrValue("name").value_or(CJXQ_WideString()) == name) return element.GetContent(0);
  }
  return std::nullopt;
}

std::optional<CJXQ_WideString> CXFA_XMLLocale::GetNumberSymbol(xfa::NumberSymbol symbol) const {
  return IsCurrencySymbol(symbol) ? FindEntry("currencySymbols", "currencySymbol", NameOfSymbol(symbol))
                                  : FindEntry("numberSymbols", "numberSymbol", NameOfSymbol(symbol));
}

std::optional<CJXQ_WideString> CXFA_XMLLocale::GetDateTimeSymbols() const {
  const CJXQ_XMLElement* const element = root_->GetElementByTag("", "dateTimeSymbols");
  return element ? std::optional(element->GetContent(0)) : std::nullopt;
}

// Names stand in full or, with abbr="1", abbreviated, in either order.
CJXQ_WideString CXFA_XMLLocale::CalendarName(std::string_view key, int index, bool abbreviated) const {
  const CJXQ_XMLElement* const calendar = root_->GetElementByTag("", "calendarSymbols");
  const std::string group = std::string(key) + "Names";
  for (int i = 0; calendar && i < calendar->CountElements("", group); ++i) {
    const CJXQ_XMLElement& names = *calendar->GetElementByTag("", group, i);
    if (names.GetAttrInteger("abbr").value_or(0) != int{abbreviated}) continue;
    const CJXQ_XMLElement* const name = names.GetElementByTag("", key, index);
    return name ? name->GetContent(0) : CJXQ_WideString();
  }
  return {};
}

CJXQ_WideString CXFA_XMLLocale::GetMonthName(int index, bool abbreviated) const {
  return CalendarName("month", index, abbreviated);
}
CJXQ_WideString CXFA_XMLLocale::GetDayName(int index, bool abbreviated) const {
  return CalendarName("day", index, abbreviated);
}
CJXQ_WideString CXFA_XMLLocale::GetMeridiemName(bool am) const {
  return CalendarName("meridiem", am ? 0 : 1, false);
}
CJXQ_WideString CXFA_XMLLocale::GetEraName(bool ad) const { return CalendarName("era", ad ? 1 : 0, false); }

std::optional<CJXQ_WideString> CXFA_XMLLocale::GetDatePattern(xfa::DateTimeStyle style) const {
  return FindEntry("datePatterns", "datePattern", xfa::NameOfStyle(style));
}
std::optional<CJXQ_WideString> CXFA_XMLLocale::GetTimePattern(xfa::DateTimeStyle style) const {
  return FindEntry("timePatterns", "timePattern", xfa::NameOfStyle(style));
}
std::optional<CJXQ_WideString> CXFA_XMLLocale::GetNumberPattern(xfa::NumberStyle style) const {
  if (!root_->GetElementByTag("", "numberPatterns")) return std::nullopt;
  return CJXQ_WideString(xfa::NumberPatternOf(style));
}
