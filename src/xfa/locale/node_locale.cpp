// Locales that a form defines itself.

#include "xfa/locale/locale_manager.h"
#include "xfa/locale/locale_symbols.h"
#include "xfa/model/node.h"

namespace {

CJXQ_WideString FindNamed(CXFA_Node& locale, XfaElement group, CJXQ_WideView name) {
  CXFA_Node* const parent = locale.FindChildByElement(group);
  if (!parent) return {};
  for (CXFA_Node& entry : parent->Children()) {
    if (entry.GetAttributeText(XfaAttribute::kName) == name) return entry.GetContentText();
  }
  return {};
}

CJXQ_WideString CalendarNameOf(CXFA_Node& locale, XfaElement group, int index, bool abbreviated) {
  CXFA_Node* const calendar = locale.FindChildByElement(XfaElement::kCalendarSymbols);
  CXFA_Node* names = calendar ? calendar->FindChildByElement(group) : nullptr;
  while (names && names->ReadBooleanValue(XfaAttribute::kAbbr).value_or(false) != abbreviated)
    names = names->FindNextSiblingByElement(group);
  CXFA_Node* const name = names ? names->GetChildAt(index) : nullptr;
  return name ? name->GetContentText() : CJXQ_WideString();
}

}  // namespace

CJXQ_WideString CXFA_NodeLocale::GetName() const {
  return node_.ReadTextValue(XfaAttribute::kName).value_or(CJXQ_WideString());
}
std::optional<CJXQ_WideString> CXFA_NodeLocale::GetNumberSymbol(xfa::NumberSymbol symbol) const {
  return FindNamed(node_,
                   IsCurrencySymbol(symbol) ? XfaElement::kCurrencySymbols : XfaElement::kNumberSymbols,
                   xfa::NameOfSymbol(symbol));
}
std::optional<CJXQ_WideString> CXFA_NodeLocale::GetDateTimeSymbols() const {
  CXFA_Node* const symbols = node_.FindChildByElement(XfaElement::kDateTimeSymbols);
  return symbols ? symbols->GetContentText() : CJXQ_WideString();
}
CJXQ_WideString CXFA_NodeLocale::GetMonthName(int index, bool abbreviated) const {
  return CalendarNameOf(node_, XfaElement::kMonthNames, index, abbreviated);
}
CJXQ_WideString CXFA_NodeLocale::GetDayName(int index, bool abbreviated) const {
  return CalendarNameOf(node_, XfaElement::kDayNames, index, abbreviated);
}
CJXQ_WideString CXFA_NodeLocale::GetMeridiemName(bool am) const {
  return CalendarNameOf(node_, XfaElement::kMeridiemNames, am ? 0 : 1, false);
}
CJXQ_WideString CXFA_NodeLocale::GetEraName(bool ad) const {
  return CalendarNameOf(node_, XfaElement::kEraNames, ad ? 1 : 0, false);
}
std::optional<CJXQ_WideString> CXFA_NodeLocale::GetDatePattern(xfa::DateTimeStyle style) const {
  return FindNamed(node_, XfaElement::kDatePatterns, xfa::NameOfStyle(style));
}
std::optional<CJXQ_WideString> CXFA_NodeLocale::GetTimePattern(xfa::DateTimeStyle style) const {
  return FindNamed(node_, XfaElement::kTimePatterns, xfa::NameOfStyle(style));
}
std::optional<CJXQ_WideString> CXFA_NodeLocale::GetNumberPattern(xfa::NumberStyle style) const {
  return CJXQ_WideString(xfa::NumberPatternOf(style));
}

std::unique_ptr<IJXQ_LocaleMgr> MakeLocaleMgr(CXFA_Node* locale_set, CJXQ_WideView language) {
  std::vector<std::unique_ptr<IJXQ_Locale>> locales;
  if (locale_set) {
    for (CXFA_Node& node : locale_set->Children()) locales.push_back(std::make_unique<CXFA_NodeLocale>(node));
  }
  return std::make_unique<CXFA_LocaleMgr>(std::move(locales), language);
}

CJXQ_WideString CXFA_LocaleMgr::ConfiguredLocaleName(CXFA_Node* config) {
  if (!config) return {};
  CXFA_Node* node = config->FindChildByElement(XfaElement::kAcrobat);
  if (!node) node = config->FindChildByElement(XfaElement::kPresent);
  for (const XfaElement element : {XfaElement::kCommon, XfaElement::kLocale}) {
    if (node) node = node->FindChildByElement(element);
  }
  return node ? node->GetContentText() : CJXQ_WideString();
}
