// Locales that a form defines itself.

#include "xfa/locale/locale_manager.h"
#include "xfa/locale/locale_symbols.h"
#include "xfa/model/node.h"

namespace {

// Children are found by element id, so the name is translated first. A name that belongs to no
// element gives null, just like a missing child.
CXFA_Node* FindChildCalled(const CXFA_Node& parent, std::string_view name) {
  const XfaElementInfo* const element = XfaFindElementInfoByName(CJXQ_WideString::FromLatin1(name));
  return element ? parent.FindChildByElement(element->id) : nullptr;
}

}  // namespace

CJXQ_WideString CXFA_NodeLocale::GetName() const {
  return node_.ReadTextValue(XfaAttribute::kName).value_or(CJXQ_WideString());
}

std::optional<CJXQ_WideString> CXFA_NodeLocale::GetDateTimeSymbols() const {
  CXFA_Node* const symbols = node_.FindChildByElement(XfaElement::kDateTimeSymbols);
  return symbols ? symbols->GetContentText() : CJXQ_WideString();
}

std::optional<CJXQ_WideString> CXFA_NodeLocale::FindEntry(std::string_view element,
                                                          CJXQ_WideView name) const {
  const CXFA_Node* const group = FindChildCalled(node_, std::string(element) + 's');
  if (!group) return std::nullopt;
  for (CXFA_Node& entry : group->Children()) {
    // The first entry with this name wins.
    if (entry.GetAttributeText(XfaAttribute::kName) == name) return entry.GetContentText();
  }
  return std::nullopt;
}

CJXQ_WideString CXFA_NodeLocale::FindCalendarName(std::string_view group, int index, bool abbreviated) const {
  const CXFA_Node* const calendar = node_.FindChildByElement(XfaElement::kCalendarSymbols);
  const CXFA_Node* names = calendar ? FindChildCalled(*calendar, group) : nullptr;
  // Walks along the siblings of the same element until one has the wanted form; a missing "abbr"
  // means full names. If none fits, `names` ends as null and the result is empty.
  while (names && names->ReadBooleanValue(XfaAttribute::kAbbr).value_or(false) != abbreviated)
    names = names->FindNextSiblingByElement(names->GetElementId());
  CXFA_Node* const name = names ? names->GetChildAt(index) : nullptr;
  return name ? name->GetContentText() : CJXQ_WideString();
}

std::unique_ptr<IJXQ_LocaleMgr> MakeLocaleMgr(CXFA_Node* locale_set, CJXQ_WideView language) {
  std::vector<std::unique_ptr<IJXQ_Locale>> locales;
  if (locale_set) {
    // Each locale keeps a reference to its node, so the nodes have to outlive the manager. Their
    // order is kept because the first may become the default.
    for (CXFA_Node& node : locale_set->Children()) locales.push_back(std::make_unique<CXFA_NodeLocale>(node));
  }
  return std::make_unique<CXFA_LocaleMgr>(std::move(locales), language);
}

CJXQ_WideString CXFA_LocaleMgr::ConfiguredLocaleName(CXFA_Node* config) {
  if (!config) return {};
  CXFA_Node* node = config->FindChildByElement(XfaElement::kAcrobat);
  // "present" counts only when there is no "acrobat" at all; an "acrobat" without a locale does
  // not lead back to it.
  if (!node) node = config->FindChildByElement(XfaElement::kPresent);
  // Goes down one level per round. Once a level is missing, `node` stays null and the name is
  // empty.
  for (const XfaElement element : {XfaElement::kCommon, XfaElement::kLocale}) {
    if (node) node = node->FindChildByElement(element);
  }
  return node ? node->GetContentText() : CJXQ_WideString();
}
