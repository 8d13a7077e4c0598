// Check boxes and radio buttons. The first of their items stands for on, the second for off, the third for
// neither.

#include "xfa/fields/field_data.h"

namespace {

// Gives an empty text both for a missing item and for an empty one, which is why callers test for
// emptiness before they compare.
CJXQ_WideString ItemAt(const CXFA_Node& field, int index) {
  const CXFA_Node* const items = field.FindChildByElement(XfaElement::kItems);
  CXFA_Node* const item = items ? items->GetChildAt(index) : nullptr;
  return item ? item->GetContentText() : CJXQ_WideString();
}

// A member of a group that can be on.
bool IsMember(const CXFA_Node& node) {
  const CXFA_Node* const items = node.FindChildByElement(XfaElement::kItems);
  return node.Is(XfaElement::kField) && items && items->GetFirstChild();
}

}  // namespace

CJXQ_WideString CXFA_FieldData::GetRawValue() const {
  // The value of a group is that of its first member that is on, not the group's own content.
  if (!node_.Is(XfaElement::kExclGroup)) return node_.GetContentText();
  CXFA_Node* const member = FindSelectedMember();
  return member ? member->GetContentText() : CJXQ_WideString();
}

xfa::CheckState CXFA_FieldData::GetCheckIndex() {
  const CJXQ_WideString value = GetRawValue();
  if (value.empty()) return xfa::CheckState::kOff;
  const std::vector<CJXQ_WideString> items = GetListItems(false);
  // The place of the matching item is the state: with the items 1, 0 and 2, the value 2 gives the
  // third state. A value that is no item counts as off.
  for (size_t i = 0; i < items.size() && i < 3; ++i) {
    if (items[i] == value) return static_cast<xfa::CheckState>(i);
  }
  return xfa::CheckState::kOff;
}

void CXFA_FieldData::SetCheckIndex(xfa::CheckState state, bool notify) {
  const XfaWrite how{.notify = notify, .sync_data = true};
  CXFA_Node* const group = node_.GetParent();
  if (!group || !group->Is(XfaElement::kExclGroup)) {
    return StoreValue(ItemAt(node_, static_cast<int>(state)), how);
  }
  // In a group the other members have to change as well, so the group stores the value. Off is
  // passed on as an empty value, which matches no member; any other state selects this one.
  StoreGroupValue(*group, state == xfa::CheckState::kOff ? CJXQ_WideString() : ItemAt(node_, 0), how);
}

// Sets the member that stands for the value on, the others off.
void CXFA_FieldData::StoreGroupValue(CXFA_Node& group, CJXQ_WideView value, XfaWrite how) {
  bool found = false;
  XfaWrite members = how;
  // The members leave the data alone; it is written once, for the group, at the end.
  members.sync_data = false;
  for (CXFA_Node& member : group.Children()) {
    if (!IsMember(member)) continue;
    // Members with the same first item go on together.
    const bool is_on = !value.empty() && ItemAt(member, 0) == value;
    found |= is_on;
    CXFA_FieldData(member).StoreValue(ItemAt(member, is_on ? 0 : 1), members);
  }
  // A value that no member stands for is stored as empty: with members for a and b, storing c
  // turns both off and clears the group.
  const CJXQ_WideView stored = found ? value : CJXQ_WideView();
  group.WriteContent(stored, CXFA_FieldData(group).ApplyBindPicture(stored), how);
}

// Goes by what the members hold now. An empty value never counts as on, even if the first item is
// empty too.
CXFA_Node* CXFA_FieldData::FindSelectedMember() const {
  for (CXFA_Node& member : node_.Children()) {
    if (!IsMember(member)) continue;
    const CJXQ_WideString value = member.GetContentText();
    if (!value.empty() && value == ItemAt(member, 0)) return &member;
  }
  return nullptr;
}

// Returns null and changes nothing if there is no child of that name.
CXFA_Node* CXFA_FieldData::SelectMemberByName(CJXQ_WideView name, bool notify) {
  CXFA_Node* const member = node_.FindChildByName(name);
  if (member) CXFA_FieldData(*member).SetCheckIndex(xfa::CheckState::kOn, notify);
  return member;
}

void CXFA_FieldData::SelectMemberByValue(CJXQ_WideView value, XfaWrite how) {
  StoreGroupValue(node_, value, how);
}
