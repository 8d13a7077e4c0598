// Events that scripts run by name.

#include <algorithm>
#include <iterator>

#include "xfa/model/document.h"

namespace {

// On which nodes an event may be run.
enum class EventScope { kAllBelow, kAnyNode, kSubforms, kFieldsAndGroups, kFields, kSignatures, kDropDowns };

struct NamedEvent {
  CJXQ_WideView name;
  xfa::EventType type;
  EventScope scope;
};

constexpr NamedEvent kNamedEvents[] = {{u"initialize", xfa::EventType::kInitialize, EventScope::kAllBelow},
                                       {u"calculate", xfa::EventType::kCalculate, EventScope::kAllBelow},
                                       {u"validate", xfa::EventType::kValidate, EventScope::kAllBelow},
                                       {u"enter", xfa::EventType::kEnter, EventScope::kAnyNode},
                                       {u"exit", xfa::EventType::kExit, EventScope::kAnyNode},
                                       {u"indexChange", xfa::EventType::kIndexChange, EventScope::kSubforms},
                                       {u"change", xfa::EventType::kChange, EventScope::kFieldsAndGroups},
                                       {u"full", xfa::EventType::kFull, EventScope::kFieldsAndGroups},
                                       {u"click", xfa::EventType::kClick, EventScope::kFieldsAndGroups},
                                       {u"mouseEnter", xfa::EventType::kMouseEnter, EventScope::kFields},
                                       {u"mouseExit", xfa::EventType::kMouseExit, EventScope::kFields},
                                       {u"mouseDown", xfa::EventType::kMouseDown, EventScope::kFields},
                                       {u"mouseUp", xfa::EventType::kMouseUp, EventScope::kFields},
                                       {u"preSign", xfa::EventType::kPreSign, EventScope::kSignatures},
                                       {u"postSign", xfa::EventType::kPostSign, EventScope::kSignatures},
                                       {u"preOpen", xfa::EventType::kPreOpen, EventScope::kDropDowns},
                                       {u"postOpen", xfa::EventType::kPostOpen, EventScope::kDropDowns}};

CXFA_Node* UiOf(const CXFA_Node& field, XfaElement kind) {
  const CXFA_Node* ui = field.FindChildByElement(XfaElement::kUi);
  return ui ? ui->FindChildByElement(kind) : nullptr;
}

bool MayRun(const CXFA_Node& node, XfaElement element, EventScope scope) {
  switch (scope) {
    case EventScope::kAllBelow:
    case EventScope::kAnyNode:
      return true;
    case EventScope::kSubforms:
      return element == XfaElement::kSubform;
    case EventScope::kFieldsAndGroups:
      return element == XfaElement::kField || element == XfaElement::kExclGroup;
    case EventScope::kFields:
      return element == XfaElement::kField;
    case EventScope::kSignatures:
      return UiOf(node, XfaElement::kSignature);
    case EventScope::kDropDowns: {
      const CXFA_Node* list = UiOf(node, XfaElement::kChoiceList);
      const XfaEnum open = list ? list->GetEnumOrUnknown(XfaAttribute::kOpen) : XfaEnum::kAlways;
      return open != XfaEnum::kAlways && open != XfaEnum::kMultiSelect;
    }
  }
  return false;
}

}  // namespace

int CXFA_Node::RunNamedEvent(CJXQ_WideView event, XfaElement element) {
  const NamedEvent* found = std::ranges::find(kNamedEvents, event, &NamedEvent::name);
  if (found == std::end(kNamedEvents) || !MayRun(*this, element, found->scope)) return 0;
  return GetDocument().GetFormNotify()->RunEvent(*this, found->type, found->scope == EventScope::kAllBelow);
}
