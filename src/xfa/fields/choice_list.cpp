// Lists: one element "items" holds what is shown, another what is stored.

#include <algorithm>

#include "xfa/fields/field_data.h"
#include "xfa/model/document.h"

namespace {

struct ItemLists {
  CXFA_Node* shown = nullptr;
  CXFA_Node* saved = nullptr;  // the same one when there is no other
};

// A single list serves as both, and without any both are null. Of two lists the first is the one
// shown, unless it alone is marked as saved; if both or neither are marked, their order decides.
ItemLists FindItemLists(const CXFA_Node& field) {
  CXFA_Node* const first = field.FindChildByElement(XfaElement::kItems);
  CXFA_Node* const second = first ? first->FindNextSiblingByElement(XfaElement::kItems) : nullptr;
  if (!second) return {first, first};
  const bool first_is_saved = first->ReadBooleanValue(XfaAttribute::kSave).value_or(false);
  const bool second_is_saved = second->ReadBooleanValue(XfaAttribute::kSave).value_or(false);
  if (first_is_saved && !second_is_saved) return {second, first};
  return {first, second};
}

std::vector<CJXQ_WideString> ItemTexts(const CXFA_Node* list) {
  std::vector<CJXQ_WideString> texts;
  if (!list) return texts;
  for (CXFA_Node& item : list->Children()) texts.push_back(item.GetContentText());
  return texts;
}

void InsertItem(CXFA_Node& list, CJXQ_WideView text, int index) {
  CXFA_Node* const item = list.CreateNodeInPacket(XfaElement::kText);
  if (!item) return;
  // A place that the list does not take, such as one past its end, puts the item last.
  if (!list.InsertChildAt(index, *item)) list.AppendChild(*item);
  item->WriteContent(text);
}

// The new list goes behind the existing ones, so a saved list added after a shown one is found as
// the second.
CXFA_Node* AddItemList(CXFA_Node& field, bool is_saved) {
  CXFA_Node* const list = field.CreateNodeInPacket(XfaElement::kItems);
  if (!list) return nullptr;
  field.AppendChild(*list);
  if (is_saved) list->WriteBooleanValue(XfaAttribute::kSave, true);
  return list;
}

// The item at the place at which `text` stands in the other list; the text itself when it stands nowhere.
CJXQ_WideString Translate(const CXFA_Node* from, const CXFA_Node* to, CJXQ_WideView text) {
  // With one list for both there is nothing to look up.
  if (from == to) return CJXQ_WideString(text);
  const std::vector<CJXQ_WideString> source = ItemTexts(from), target = ItemTexts(to);
  // Items belong together by their place. With 1 and 2 saved and One and Two shown, 2 stands at
  // place 1 and becomes Two, while 3 stays 3. Of equal items the first counts, and a place that
  // the other list lacks leaves the text as it is.
  const size_t index = std::ranges::find(source, CJXQ_WideString(text)) - source.begin();
  return index < source.size() && index < target.size() ? target[index] : CJXQ_WideString(text);
}

}  // namespace

XfaEnum CXFA_FieldData::GetListOpenMode() {
  const CXFA_Node* const ui = GetUiNode();
  if (!ui) return XfaGetAttributeDefaultEnum(XfaElement::kChoiceList, XfaAttribute::kOpen, xfa::kFormPacket);
  return ui->GetEnumOrUnknown(XfaAttribute::kOpen);
}

bool CXFA_FieldData::IsListBoxMode() {
  const XfaEnum mode = GetListOpenMode();
  return mode == XfaEnum::kAlways || mode == XfaEnum::kMultiSelect;
}

int CXFA_FieldData::CountListItems(bool saved) {
  const ItemLists lists = FindItemLists(node_);
  const CXFA_Node* const list = saved ? lists.saved : lists.shown;
  return list ? list->TallyChildren() : 0;
}

std::vector<CJXQ_WideString> CXFA_FieldData::GetListItems(bool saved) {
  const ItemLists lists = FindItemLists(node_);
  return ItemTexts(saved ? lists.saved : lists.shown);
}

CJXQ_WideString CXFA_FieldData::SaveToDisplay(CJXQ_WideView value) {
  const ItemLists lists = FindItemLists(node_);
  return Translate(lists.saved, lists.shown, value);
}

CJXQ_WideString CXFA_FieldData::DisplayToSave(CJXQ_WideView text) {
  const ItemLists lists = FindItemLists(node_);
  return Translate(lists.shown, lists.saved, text);
}

std::vector<CJXQ_WideString> CXFA_FieldData::GetSelectedValues() {
  const CJXQ_WideString value = GetRawValue();
  // Without multiple choice there is exactly one value, even if it is empty; with it, an empty
  // content gives none.
  if (GetListOpenMode() != XfaEnum::kMultiSelect) return {value};
  std::vector<CJXQ_WideString> values;
  CJXQ_WideView rest = value;
  while (!rest.empty()) {  // a line feed at the end starts no further value
    // An empty line between two others is a value of its own: "a\n\nb\n" gives a, an empty text
    // and b. The last value may lack its line feed, so both the end and the part removed are held
    // to what is left.
    const size_t end = std::min(rest.find(u'\n'), rest.size());
    values.emplace_back(rest.substr(0, end));
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  return values;
}

// The places come in the order of the value, not of the list. Values that are no items are left
// out, and one that stands in the list twice gives its first place.
std::vector<int> CXFA_FieldData::GetSelectedIndices() {
  std::vector<int> indices;
  const std::vector<CJXQ_WideString> saved = GetListItems(true);
  for (const CJXQ_WideString& value : GetSelectedValues()) {
    const auto found = std::ranges::find(saved, value);
    if (found != saved.end()) indices.push_back(static_cast<int>(found - saved.begin()));
  }
  return indices;
}

int CXFA_FieldData::CountSelected() {
  const CXFA_Node* const ui = GetUiNode();
  const bool takes_other_texts = ui && ui->ReadBooleanValue(XfaAttribute::kTextEntry).value_or(false);
  // In a drop-down list that takes other texts, a text typed in may be no item, so only values
  // found in the list are counted.
  if (IsListBoxMode() || !takes_other_texts) return static_cast<int>(GetSelectedValues().size());
  return static_cast<int>(GetSelectedIndices().size());
}

bool CXFA_FieldData::IsItemSelected(int index) {
  const std::vector<CJXQ_WideString> saved = GetListItems(true);
  if (index < 0 || index >= static_cast<int>(saved.size())) return false;
  const std::vector<CJXQ_WideString> selected = GetSelectedValues();
  // Compares texts, not places: items saved under the same text are selected together.
  return std::ranges::find(selected, saved[index]) != selected.end();
}

void CXFA_FieldData::SelectItem(int index, bool selected, XfaWrite how) {
  const std::vector<CJXQ_WideString> saved = GetListItems(true);
  // An item already in the wanted state is left alone, so it is neither added twice nor written
  // again.
  if (index < 0 || index >= static_cast<int>(saved.size()) || IsItemSelected(index) == selected) return;
  if (GetListOpenMode() != XfaEnum::kMultiSelect) {
    return StoreValue(selected ? CJXQ_WideView(saved[index]) : CJXQ_WideView(), how);
  }
  if (!selected) {
    // Taking one away rebuilds the value from the places that remain, which also drops any value
    // that is no item.
    std::vector<int> rest = GetSelectedIndices();
    std::erase(rest, index);
    return SelectIndices(rest, how);
  }
  CJXQ_WideString value = GetRawValue();
  // The value may or may not end in a line feed, depending on how it was written. Both "a" and
  // "a\n" become "a\nb" when b is added.
  if (!value.empty() && !value.ends_with(u'\n')) value += u'\n';
  value.append(saved[index]);
  node_.WriteContent(value, how);
}

void CXFA_FieldData::SelectIndices(const std::vector<int>& indices, XfaWrite how) {
  const std::vector<CJXQ_WideString> saved = GetListItems(true);
  CJXQ_WideString value;
  for (const int index : indices) {
    // Places outside the list are skipped, though they still count for the separator below.
    if (index < 0 || index >= static_cast<int>(saved.size())) continue;
    value.append(saved[index]);
    // One place gives "a", two give "a\nb\n"; GetSelectedValues reads both forms. No places at all
    // clear the value.
    if (indices.size() > 1) value += u'\n';
  }
  if (GetListOpenMode() == XfaEnum::kMultiSelect) {
    node_.WriteContent(value, how);
  } else {
    StoreValue(value, how);
  }
}

void CXFA_FieldData::ClearSelection(XfaWrite how) {
  CXFA_Node* const data = node_.GetBoundDataNode();
  // Only a bound list with multiple choice has entries below its data node to remove; elsewhere
  // storing an empty text is enough.
  if (!data || GetListOpenMode() != XfaEnum::kMultiSelect) return StoreValue(u"", how);
  while (CXFA_Node* const child = data->GetFirstChild()) data->UnlinkChild(*child, true);
  node_.WriteContent(u"", how);
}

void CXFA_FieldData::InsertListItem(CJXQ_WideView label, CJXQ_WideView value, int index, bool notify) {
  // An item without a value of its own is saved as its label.
  const CJXQ_WideView saved_text = value.empty() ? label : value;
  CXFA_Node* first = node_.FindChildByElement(XfaElement::kItems);
  const CXFA_Node* const second = first ? first->FindNextSiblingByElement(XfaElement::kItems) : nullptr;
  if (!first) {
    // The shown list has to be made first: FindItemLists then finds the two in the right order.
    if (CXFA_Node* const shown = AddItemList(node_, false)) InsertItem(*shown, label, index);
    if (CXFA_Node* const saved = AddItemList(node_, true)) InsertItem(*saved, saved_text, index);
  } else if (second) {
    // Both lists get the new item at the same place, since only their places tie a shown item to
    // its saved one.
    const ItemLists lists = FindItemLists(node_);
    InsertItem(*lists.shown, label, index);
    InsertItem(*lists.saved, saved_text, index);
  } else {
    // The only list served both ways until now.
    first->WriteBooleanValue(XfaAttribute::kSave, false);
    first->WriteEnumValue(XfaAttribute::kPresence, XfaEnum::kVisible);
    if (CXFA_Node* const saved = AddItemList(node_, true)) {
      saved->WriteEnumValue(XfaAttribute::kPresence, XfaEnum::kHidden);
      // The old items are copied before the label goes into the first list, so they are still
      // saved as themselves. Adding C with the value 3 at place 1 to a and b leaves a, C, b shown
      // and a, 3, b saved.
      for (const CJXQ_WideString& text : ItemTexts(first)) InsertItem(*saved, text, -1);
      InsertItem(*saved, saved_text, index);
    }
    InsertItem(*first, label, index);
  }
  if (notify) node_.GetDocument().GetFormNotify()->OnListItemAdded(node_, label, value, index);
}

void CXFA_FieldData::DeleteListItem(int index, XfaWrite how) {
  // A negative index empties the lists and leaves the field's value alone. Otherwise the item is
  // deselected while it is still in the list, because SelectItem finds its text by its place; this
  // step notifies even if the caller asked for no notice.
  if (index >= 0) {
    XfaWrite deselect = how;
    deselect.notify = true;
    SelectItem(index, false, deselect);
  }
  for (CXFA_Node* list = node_.FindChildByElement(XfaElement::kItems); list;
       list = list->FindNextSiblingByElement(XfaElement::kItems)) {
    if (index >= 0) {
      // The same place goes from all the lists, which keeps the pairs together; a list too short
      // to have it stays as it is.
      if (CXFA_Node* const item = list->GetChildAt(index)) list->UnlinkChild(*item, true);
    } else {
      while (CXFA_Node* const item = list->GetFirstChild()) list->UnlinkChild(*item, true);
    }
  }
  if (how.notify) node_.GetDocument().GetFormNotify()->OnListItemRemoved(node_, index);
}
