/*
 * Answers questions about a locale by looking up entries in named groups. The grouped base class
 * turns enum values and flags into a group, a name or an index and hands them to FindEntry or
 * FindCalendarName, which a subclass implements for its own storage. The XML variant searches the
 * element tree it owns at each call and caches nothing. A missing entry comes back as nullopt, a
 * missing calendar name as an empty string.
 */
#include "xfa/locale/locale_symbols.h"

#include "xfa/locale/time_zone.h"

namespace {

CJXQ_WideView NameOfStyle(xfa::DateTimeStyle style) {
  // Indexed by the value of the style, so the order has to follow xfa::DateTimeStyle. Two styles
  // share "med".
  constexpr CJXQ_WideView kNames[] = {u"med", u"short", u"med", u"full", u"long"};
  return kNames[static_cast<int>(style)];
}

}  // namespace

xfa::ZoneOffset IJXQ_Locale::GetTimeZone() const { return xfa::LocalOffset(xfa::CurrentTime()); }

// ---- What both have in common ----

std::optional<CJXQ_WideString> CXFA_GroupedLocale::GetNumberSymbol(xfa::NumberSymbol symbol) const {
  // Has to keep the order of xfa::NumberSymbol, whose values are the indexes. Symbols from
  // kCurrency on have a group of their own.
  constexpr CJXQ_WideView kNames[] = {u"decimal", u"grouping", u"percent", u"minus",
                                      u"zero",    u"symbol",   u"isoname"};
  return FindEntry(symbol >= xfa::NumberSymbol::kCurrency ? "currencySymbol" : "numberSymbol",
                   kNames[static_cast<int>(symbol)]);
}

CJXQ_WideString CXFA_GroupedLocale::GetMonthName(int index, bool abbreviated) const {
  return FindCalendarName("monthNames", index, abbreviated);
}
CJXQ_WideString CXFA_GroupedLocale::GetDayName(int index, bool abbreviated) const {
  return FindCalendarName("dayNames", index, abbreviated);
}
CJXQ_WideString CXFA_GroupedLocale::GetMeridiemName(bool am) const {
  return FindCalendarName("meridiemNames", am ? 0 : 1, false);
}
CJXQ_WideString CXFA_GroupedLocale::GetEraName(bool ad) const {
  // AD is the second era name, whereas am is the first meridiem name.
  return FindCalendarName("eraNames", ad ? 1 : 0, false);
}

std::optional<CJXQ_WideString> CXFA_GroupedLocale::GetDatePattern(xfa::DateTimeStyle style) const {
  return FindEntry("datePattern", NameOfStyle(style));
}
std::optional<CJXQ_WideString> CXFA_GroupedLocale::GetTimePattern(xfa::DateTimeStyle style) const {
  return FindEntry("timePattern", NameOfStyle(style));
}

// Locales say on which side the currency stands, but not how wide numbers may be.
CJXQ_WideString CXFA_GroupedLocale::GetNumberPattern(xfa::NumberStyle style) const {
  constexpr CJXQ_WideView kPatterns[] = {u"z,zzz,zzz,zzz,zzz,zzz%", u"$z,zzz,zzz,zzz,zzz,zz9.99",
                                         u"z,zzz,zzz,zzz,zzz,zz9.zzz", u"z,zzz,zzz,zzz,zzz,zzz"};
  const CJXQ_WideView pattern = kPatterns[static_cast<int>(style)];
  if (style != xfa::NumberStyle::kCurrency) return pattern;
  const CJXQ_WideString entry = FindEntry("numberPattern", u"currency").value_or(CJXQ_WideString());
  // Of several patterns separated by "|" the first counts. Only what stands around its digits is
  // kept: "z,zz9.99 $" becomes the wide pattern without its own "$", followed by " $".
  const CJXQ_WideView all = entry, own = all.substr(0, all.find(u'|'));
  const size_t begin = std::min(own.find(u"z,zz9"), own.size());
  const size_t end = std::min(own.find_first_not_of(u"z9,.", begin), own.size());
  // Without "z,zz9" there is no place for the wide digits, so the fixed pattern with "$" in front
  // is used.
  if (begin == own.size()) return pattern;
  CJXQ_WideString text(own.substr(0, begin));
  text.append(pattern.substr(1)).append(own.substr(end));
  return text;
}

// ---- XML ----

CJXQ_WideString CXFA_XMLLocale::GetName() const {
  return root_->GetAttrValue("name").value_or(CJXQ_WideString());
}

std::optional<CJXQ_WideString> CXFA_XMLLocale::GetDateTimeSymbols() const {
  const CJXQ_XMLElement* const element = root_->GetElementByTag("", "dateTimeSymbols");
  return element ? std::optional(element->GetContent(0)) : std::nullopt;
}

std::optional<CJXQ_WideString> CXFA_XMLLocale::FindEntry(std::string_view element, CJXQ_WideView name) const {
  const CJXQ_XMLElement* const group = root_->GetElementByTag("", std::string(element) + 's');
  const int count = group ? group->CountElements("", element) : 0;
  for (int i = 0; i < count; ++i) {
    const CJXQ_XMLElement& entry = *group->GetElementByTag("", element, i);
    if (entry.GetAttrValue("name").value_or(CJXQ_WideString()) == name) return entry.GetContent(0);
  }
  return std::nullopt;
}

CJXQ_WideString CXFA_XMLLocale::FindCalendarName(std::string_view group, int index, bool abbreviated) const {
  constexpr std::string_view kNames = "Names";
  const CJXQ_XMLElement* const calendar = root_->GetElementByTag("", "calendarSymbols");
  for (int i = 0; calendar && i < calendar->CountElements("", group); ++i) {
    const CJXQ_XMLElement& names = *calendar->GetElementByTag("", group, i);
    // A list without "abbr" holds full names. The first list that fits decides, even if it has no
    // name at `index`.
    if (names.GetAttrInteger("abbr").value_or(0) != int{abbreviated}) continue;
    // "monthNames" without "Names" is "month", the tag of the entries, so `group` has to end in
    // "Names".
    const CJXQ_XMLElement* const name =
        names.GetElementByTag("", group.substr(0, group.size() - kNames.size()), index);
    return name ? name->GetContent(0) : CJXQ_WideString();
  }
  return {};
}
