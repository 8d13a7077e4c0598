// Lists of fields, and groups of which one member is on.

#include <algorithm>

#include "xfa/model/document.h"
#include "xfa/script/members/field_access.h"
#include "xfa/script/members/lists.h"

namespace xfa {
namespace {

// Gives scripts the members of choice fields and of groups in which one member is on. Each
// function opens a FieldAccess for the single request and passes the work to the field data behind
// it, so no state is held here. Writes mostly carry kByScript, and several reads first read the
// node's content, so that a running calculation depends on it. The two tables at the end tie the
// functions to their script names, and GetChoiceMembers hands both out with the elements they
// apply to.
void AddItem(CXFA_Node& field, CJXQ_WideString label, std::optional<CJXQ_WideString> value) {
  FieldAccess(field)->InsertListItem(label, value.value_or(CJXQ_WideString()), -1, true);
}
CJXQ_WideString BoundItem(CXFA_Node& field, CJXQ_WideString label) {
  FieldAccess data(field);
  const std::vector<CJXQ_WideString> labels = data->GetListItems(false);
  // The list read with false holds the labels, the same one GetDisplayItem uses. A label that is
  // not in it gives empty text without asking DisplayToSave; a label that occurs twice is still
  // converted.
  return std::ranges::count(labels, label) > 0 ? data->DisplayToSave(label) : CJXQ_WideString();
}
void ClearItems(CXFA_Node& field, Arguments) {
  FieldAccess(field)->DeleteListItem(-1, {.notify = true, .sync_data = true});
}
bool DeleteItem(CXFA_Node& field, int index) {
  FieldAccess data(field);
  const bool exists = index < data->CountListItems(true);
  if (exists) data->DeleteListItem(index, kByScript);
  return exists;
}

Value GetItem(CXFA_Node& field, int index, bool saved) {
  const std::vector<CJXQ_WideString> items = FieldAccess(field)->GetListItems(saved);
  // The index comes straight from the script. With 3 items, 0 to 2 give a text, while -1 and 3
  // give null and not an error.
  if (index < 0 || index >= static_cast<int>(items.size())) return nullptr;
  return items[index];
}
Value GetDisplayItem(CXFA_Node& field, int index) { return GetItem(field, index, false); }
Value GetSaveItem(CXFA_Node& field, int index) { return GetItem(field, index, true); }

bool GetItemState(CXFA_Node& field, int index) {
  field.ReadContent(true);  // a calculation depends on it
  return FieldAccess(field)->IsItemSelected(index);
}
void SetItemState(CXFA_Node& field, int index, int state) {
  FieldAccess data(field);
  // Any state but 0 selects. State 0 goes on to SelectItem only when the item is selected now, so
  // switching off an item that is already off writes nothing and sends no notice.
  if (state || data->IsItemSelected(index)) data->SelectItem(index, state != 0, kByScript);
}

int GetItemCount(CXFA_Node& field) { return FieldAccess(field)->CountListItems(true); }
int GetSelectedIndex(CXFA_Node& field) {
  field.ReadContent(true);
  const std::vector<int> selected = FieldAccess(field)->GetSelectedIndices();
  // Where several items are selected, the script sees the first index of the list. No selection
  // gives -1, the same number that SetSelectedIndex takes to clear it.
  return selected.empty() ? -1 : selected[0];
}
void SetSelectedIndex(CXFA_Node& field, int index) {
  if (index == -1) return FieldAccess(field)->ClearSelection(kByScript);
  FieldAccess(field)->SelectItem(index, true, kByScript);
}

// ---- Groups ----

// A calculation depends on each member.
void ReadMembers(CXFA_Node& group) {
  for (CXFA_Node& member : group.Children()) member.ReadContent(true);
}

CXFA_Node* SelectedMember(CXFA_Node& group, std::optional<CJXQ_WideString> name) {
  // The members are read before the group is asked or changed, so the calculation depends on them
  // whether or not a name was given.
  ReadMembers(group);
  // Without an argument this only looks. With a name it changes the selection and returns what
  // SelectMemberByName gives.
  return name ? FieldAccess(group)->SelectMemberByName(*name, true)
              : FieldAccess(group)->FindSelectedMember();
}

Value GetGroupValue(CXFA_Node& group) {
  ReadMembers(group);
  const CJXQ_WideString value = FieldAccess(group)->GetRawValue();
  // The template version decides how an empty value looks to scripts: from 300 on it is null,
  // below that it stays empty text. Scripts that compare with null or with "" rely on this.
  if (value.empty() && group.GetDocument().GetTemplateVersion() >= 300) return nullptr;
  return value;
}
void SetGroupValue(CXFA_Node& group, CJXQ_WideString value) {
  FieldAccess(group)->SelectMemberByValue(value, kByScript);
}
// An undefined value, whatever the group holds. The property has no setter, so assigning to it is
// an error.
Value GetErrorText(CXFA_Node&) { return {}; }

constexpr XfaElement kLists[] = {XfaElement::kField};
constexpr Member kChoiceListMembers[] = {
    Call<AddItem>(u"addItem"),
    Call<BoundItem>(u"boundItem"),
    Call<ClearItems>(u"clearItems"),
    Call<DeleteItem>(u"deleteItem"),
    Call<GetDisplayItem>(u"getDisplayItem"),
    Call<GetSaveItem>(u"getSaveItem"),
    Call<GetItemState>(u"getItemState"),
    Call<SetItemState>(u"setItemState"),
    IdleMethod(u"setItems"),
    Property<GetItemCount>(u"length"),
    Property<GetSelectedIndex, SetSelectedIndex>(u"selectedIndex"),
};
constexpr XfaElement kGroups[] = {XfaElement::kExclGroup};
// "rawValue" and "{default}" share their functions, so both names read and write the same value.
constexpr Member kGroupMembers[] = {
    Call<SelectedMember>(u"selectedMember"),
    Property<GetGroupValue, SetGroupValue>(u"rawValue"),
    Property<GetGroupValue, SetGroupValue>(u"{default}"),
    Property<GetErrorText>(u"errorText"),
};
constexpr ElementMembers kAllChoiceMembers[] = {{kLists, kChoiceListMembers}, {kGroups, kGroupMembers}};

}  // namespace

std::span<const ElementMembers> GetChoiceMembers() { return kAllChoiceMembers; }

}  // namespace xfa
