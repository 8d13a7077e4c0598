/*
 * Keeps a form's fields and the PDF fields that lie over them in step, in both directions. A PDF
 * field's value comes in through TakeValueOf and TakeValue. Changes of the form gather in changed_
 * and used_otherwise_ until OnSettled passes them on through TellValue and TellUse. known_ holds
 * the raw value last exchanged for each node, so that only differences are told, while telling_,
 * taking_, filling_ and leaving_ name the node at work, so that a change does not run back to the
 * side it came from. HandleEvent runs the form's scripts for what happens to a PDF field.
 */
#include "xfa/application/field_counterpart.h"

#include <algorithm>

#include "base/scope_exit.h"
#include "pdf/core/objects/object.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/sdk/xfa_document.h"
#include "pdf/sdk/xfa_providers.h"
#include "xfa/application/input.h"
#include "xfa/application/read_form.h"
#include "xfa/application/traversal.h"
#include "xfa/fields/field_data.h"
#include "xfa/model/document.h"

using enum XfaElement;

namespace xfa {
namespace {

struct PdfTrigger {
  pdf::Trigger trigger;
  EventType type;
};
// A form validates each value that it takes, so it is not asked to beforehand.
constexpr PdfTrigger kPdfTriggers[] = {
    {pdf::Trigger::CursorEnter, EventType::kMouseEnter}, {pdf::Trigger::CursorExit, EventType::kMouseExit},
    {pdf::Trigger::ButtonDown, EventType::kMouseDown},   {pdf::Trigger::ButtonUp, EventType::kMouseUp},
    {pdf::Trigger::GetFocus, EventType::kEnter},         {pdf::Trigger::LoseFocus, EventType::kExit},
    {pdf::Trigger::KeyStroke, EventType::kChange}};

// `value` with what is being typed.
CJXQ_WideString TextAfterChange(const CPDFSDK_FieldActionData& data) {
  const CJXQ_WideView value = data.value;
  // The selection is cut to the length of the value. With "12345", a selection from 1 to 3 and "9"
  // typed, this gives "1" + "9" + "45" = "1945".
  const size_t start = std::min<size_t>(std::max(data.selection_start, 0), value.size());
  const size_t end = std::min<size_t>(std::max(data.selection_end, data.selection_start), value.size());
  CJXQ_WideString text(value.substr(0, start));
  text.append(data.change).append(value.substr(std::max(start, end)));
  return text;
}

// As XFA has it: what the mark that is on stands for, or a line for each choice of a list.
CJXQ_WideString ValueOf(const CJXQPDF_FormField& field) {
  if (field.IsCheckable()) return field.FormFieldGetCheckedExportValue();
  const CJXQPDF_Array* const choices = ToArray(GetFieldAttrInherited(&field.GetDict(), "V"));
  if (!choices) return field.FormFieldGetValue();
  CJXQ_WideString text;
  // The line breaks go between choices only, so "a" and "b" become "a\nb". A choice that can't be
  // read still gets its line, an empty one.
  for (size_t i = 0; i < choices->size(); ++i) {
    const CJXQPDF_Object* const choice = choices->GetDirectObjectAt(i);
    text.append(i > 0 ? u"\n" : u"").append(choice ? choice->GetUnicodeText() : CJXQ_WideString());
  }
  return text;
}

// Null unless the direct parent is a group. Callers use this to tell a member of a group from a
// field that stands alone.
CXFA_Node* GroupOf(const CXFA_Node& node) {
  CXFA_Node* const parent = node.GetParent();
  return parent && parent->Is(kExclGroup) ? parent : nullptr;
}

// What the mark of a button stands for.
CXFA_Node* FindOnItem(const CXFA_Node& button) {
  // Only the first entry of the first list of items counts. Null if the button has no items.
  const CXFA_Node* const items = button.FindChildByElement(kItems);
  return items ? items->GetFirstChild() : nullptr;
}

// The member of a group that stands for this; null if there is none.
CXFA_Node* FindMember(const CXFA_Node& group, CJXQ_WideView mark) {
  for (CXFA_Node& member : group.Children()) {
    CXFA_Node* const on = member.Is(kField) ? FindOnItem(member) : nullptr;
    if (on && on->GetContentText() == mark) return &member;
  }
  return nullptr;
}

}  // namespace

// Empty fields say nothing: programs that fill in the form's data may leave them so.
PdfValues ReadPdfValues(CJXQPDF_Document& pdf, ReadForm& form) {
  PdfValues values;
  // For any other kind of form the result is empty, and the PDF fields are not even read.
  if (DocHasXFAForm(pdf) != pdf::XfaFormType::Static) return values;
  CJXQPDF_InterForm fields(pdf);
  for (const CJXQPDF_FormField* const field : fields.GetFields()) {
    // A checkable field that is off counts as empty, like a field without a value of its own or an
    // inherited one.
    const bool is_filled = field->IsCheckable() ? field->FormFieldGetValue() != u"Off"
                                                : GetFieldAttrInherited(&field->GetDict(), "V") != nullptr;
    CJXQ_WideString value = is_filled ? ValueOf(*field) : CJXQ_WideString();
    CXFA_Node* node = value.empty() ? nullptr : form.FindField(field->FormFieldGetFullName());
    // A group takes only a value that one of its members stands for. Others are left out, so the
    // form keeps what it has.
    const bool fits = node && (!node->Is(kExclGroup) || FindMember(*node, value));
    if (fits) values.emplace_back(node, std::move(value));
  }
  return values;
}

std::optional<CJXQ_WideString> FieldCounterpart::GetValue(const CJXQPDF_FormField& field,
                                                          bool as_shown) const {
  CXFA_FieldData data(node_);
  const CJXQ_WideString own = field.FormFieldGetValue();
  const CJXQ_WideString shown = data.GetValue(ValueKind::kDisplay), edited = data.GetValue(ValueKind::kEdit);
  // The form speaks for the PDF field only while that field holds the value last taken from it or
  // one of the form's own three versions of it. Anything else was put there without the form, and
  // the caller gets nullopt. While taken_ is unset, it equals no value.
  if (own != taken_ && own != shown && own != edited && own != data.GetRawValue()) return std::nullopt;
  return as_shown ? shown : edited;
}

// Numbers without the marks between their thousands, which one more digit would put in the wrong place.
std::optional<CJXQ_WideString> FieldCounterpart::GetTextToEdit(const CJXQPDF_FormField& field) const {
  CXFA_FieldData data(node_);
  const bool is_number = data.GetUiElement() == kNumericEdit;
  std::optional<CJXQ_WideString> text = GetValue(field, /*as_shown=*/!is_number);
  // Some pictures show zeros for no value. They would stay beside what is typed.
  if (text && data.GetRawValue().empty()) text->clear();
  return text;
}

pdf::TextPlacement FieldCounterpart::GetTextPlacement() const {
  using enum pdf::VerticalAlignment;
  const CXFA_Node* const para = node_.FindChildByElement(kPara);
  // Without a paragraph the text stands at the top. An unknown alignment ends there too, and
  // negative margins count as zero.
  if (!para) return {.vertical = Top};
  const XfaEnum side = para->GetEnumOrUnknown(XfaAttribute::kVAlign);
  return {.left = std::max(para->GetPointsOrZero(XfaAttribute::kMarginLeft), 0.0f),
          .right = std::max(para->GetPointsOrZero(XfaAttribute::kMarginRight), 0.0f),
          .vertical = side == XfaEnum::kBottom   ? Bottom
                      : side == XfaEnum::kMiddle ? Middle
                                                 : Top};
}

// Empty if the form names no next field. For a member of a group this is the name of the group.
CJXQ_WideString FieldCounterpart::GetNextField() const {
  CXFA_Node* const next = FollowTraversal(node_);
  return next ? all_.GetPdfFieldName(*next) : CJXQ_WideString();
}

void FieldCounterpart::TakeValueOf(const CJXQPDF_FormField& field) {
  const CJXQ_WideString value = ValueOf(field);
  // Remembers the text as the PDF field has it, since the form may store it differently and
  // GetValue must still recognize it. A refused value clears what was remembered before.
  taken_ = all_.TakeValue(node_, value) ? std::optional(value) : std::nullopt;
}

// PDF fields may have been empty before the form calculated anything.
void FieldCounterpart::OnAllRestored() {
  // Only calculated fields can be overridden. An empty one is left to its calculation, while a
  // filled one is compared with the result.
  if (!node_.FindChildByElement(kCalculate)) return;
  FormEvents& events = all_.form_.GetEvents();
  CXFA_FieldController& field = events.GetView().GetController(node_);
  field.GetRawValue().empty() ? field.SetOverridden(false) : events.CompareWithResult(node_);
}

void FieldCounterpart::TellInvalid() { all_.form_.GetEvents().GetView().GetController(node_).TellInvalid(); }

bool FieldCounterpart::HandleEvent(pdf::Trigger trigger, CPDFSDK_FieldActionData& data) {
  const auto found = std::ranges::find(kPdfTriggers, trigger, &PdfTrigger::trigger);
  // Triggers without an entry in the table are reported as not handled, and no script runs.
  if (found == std::end(kPdfTriggers)) return false;
  Event event{.type = found->type, .target = &node_, .change = data.change};
  event.commit_key = data.commit_key;
  event.shift = data.shift;
  event.modifier = data.modifier;
  event.key_down = data.key_down;
  event.selection_start = data.selection_start;
  event.selection_end = data.selection_end;
  event.previous_text = data.value;
  // Forms check the whole text for what they don't take. What is being replaced no longer belongs to it.
  event.new_text = event.full_text = TextAfterChange(data);
  FormEvents& events = all_.form_.GetEvents();
  bool is_handled = events.RunEvent(node_, event) == kScriptDone;
  // A script may have rewritten what was typed, so the change goes back to the PDF field. If no
  // script ran to its end, the change stays as typed.
  if (is_handled && trigger == pdf::Trigger::KeyStroke) data.change = event.change;
  // Releasing the button is also a click for the form. Either script is enough for the event to
  // count as handled.
  if (trigger == pdf::Trigger::ButtonUp)
    is_handled |= events.RunEvent(node_, EventType::kClick, /*recursive=*/false, nullptr) == kScriptDone;
  return is_handled;
}

FieldCounterparts::FieldCounterparts(ReadForm& form, IXFA_DocProvider& document)
    : form_(form), document_(document) {
  CXFA_Node* const root = form.GetXfaDocument().GetPacket(u"form");
  if (!root) return;
  for (CXFA_Node& node : root->Descendants()) {
    // The values at the start count as known, so OnSettled later tells only what has changed
    // since.
    if (node.Is(kField) || node.Is(kExclGroup)) known_[&node] = CXFA_FieldData(node).GetRawValue();
  }
}

CJXQ_WideString FieldCounterparts::GetPdfFieldName(CXFA_Node& field) const {
  CXFA_Node* const group = GroupOf(field);
  return form_.GetFullName(group ? *group : field);
}

FieldCounterpart* FieldCounterparts::Find(CJXQ_WideView full_name, CJXQ_WideView mark) {
  CXFA_Node* node = form_.FindField(full_name);
  if (!node) return nullptr;
  if (node->Is(kExclGroup) && !mark.empty()) {
    // A mark that no member stands for leaves the group itself as the counterpart.
    if (CXFA_Node* const member = FindMember(*node, mark)) node = member;
  }
  // A node keeps the same counterpart from its first request on, and with it the value in taken_.
  return &counterparts_.try_emplace(node, *node, *this).first->second;
}

bool FieldCounterparts::TakeValue(CXFA_Node& node, CJXQ_WideView value) {
  // This is the PDF field repeating what TellValue is just giving it. The form has that value
  // already, so it counts as taken.
  if (&node == telling_) return true;
  have_changed_ = true;
  bool is_taken = false;
  {
    const base::ScopedValue taking(taking_, &node);
    is_taken = form_.GetEvents().TakePdfValue(node, value, /*is_plain=*/&node == filling_);
    // Read back from the form, which may have changed or refused the value. What it holds now is
    // not told to the PDF field again.
    known_[&node] = CXFA_FieldData(node).GetRawValue();
  }
  FormEvents& events = form_.GetEvents();
  const bool may_be_empty = events.GetView().GetController(node).MayBeTypedOver();
  // Neither a field that is being filled by Fill nor one that was emptied and may be empty is
  // compared with its calculation.
  if (&node != filling_ && !(value.empty() && may_be_empty)) events.CompareWithResult(node);
  return is_taken;
}

void FieldCounterparts::Fill(CJXQ_WideView full_name, const std::function<void()>& fill) {
  CXFA_Node* const node = form_.FindField(full_name);
  {
    // Fill runs even if the form has no such field. TakeValue then finds no node that matches
    // filling_.
    const base::ScopedValue filling(filling_, node);
    fill();
  }
  if (!node) return;
  // While the exit script runs, it may still replace the value, but TellValue undoes it if the
  // script empties the field. The node joins kept_ only afterwards, since from then on TellValue
  // no longer passes on any change of it.
  const base::ScopedValue leaving(leaving_, node);
  form_.GetEvents().RunEvent(*node, EventType::kExit, /*recursive=*/false, nullptr);
  kept_.insert(node);
}

// PDF fields may calculate in their turn, and change others.
void FieldCounterparts::OnSettled() {
  constexpr int kMaxRounds = 5;
  // A call from within SetPdfField leaves its changes in changed_ for the loop that is already
  // running.
  if (telling_) return;
  for (int round = 0; round < kMaxRounds && !changed_.empty(); ++round) {
    // Taking the whole set first lets new changes gather for the next round. If telling A makes
    // the PDF calculate B, and the form then calculates C from B, C is told in round two.
    for (CXFA_Node* const node : std::exchange(changed_, {})) {
      if (node->TestFlag(kNodeDetached)) continue;
      if (node->Is(kField) || node->Is(kExclGroup)) TellValue(*node);
      if (CXFA_Node* const group = GroupOf(*node)) TellValue(*group);
    }
  }
  // Fields that keep changing each other end here. What is left after the last round is dropped,
  // so the loop can't go on forever.
  changed_.clear();
  // Containers may lie within each other. The set makes sure that each field is told once.
  std::set<CXFA_Node*> fields;
  for (CXFA_Node* const container : std::exchange(used_otherwise_, {})) {
    if (container->TestFlag(kNodeDetached)) continue;
    if (container->Is(kField)) fields.insert(container);
    for (CXFA_Node& node : container->Descendants()) {
      if (node.Is(kField)) fields.insert(&node);
    }
  }
  for (CXFA_Node* const field : fields) TellUse(*field);
}

// The members of a group are one PDF field, which is open as long as one of them is.
void FieldCounterparts::TellUse(CXFA_Node& field) {
  // A field that is not laid out is neither on screen nor in print, but it may still be open.
  CXFA_LayoutItem* const item = field.GetLayoutItem();
  const CXFA_ContentLayoutItem* const box = item ? item->AsContent() : nullptr;
  pdf::FieldUse use{.is_open = MayEdit(field),
                    .is_on_screen = box && box->IsShown(kOnScreen),
                    .is_in_print = box && box->IsShown(kInPrint)};
  CXFA_Node* const group = GroupOf(field);
  if (!group) return document_.SetPdfFieldUse(form_.GetFullName(field), {}, use);
  CXFA_Node* const on = FindOnItem(field);
  // Without a mark there is no telling which button of the PDF field is meant.
  if (!on) return;
  // With one member open and another locked, both are told as open. Where they are shown remains
  // their own.
  for (const CXFA_Node& member : group->Children()) use.is_open |= member.Is(kField) && MayEdit(member);
  document_.SetPdfFieldUse(form_.GetFullName(*group), on->GetContentText(), use);
}

void FieldCounterparts::TellValue(CXFA_Node& node) {
  // The value is just coming from the PDF field. This must return before known_ is touched, as
  // TakeValue sets it once the form is done.
  if (&node == taking_) return;
  CXFA_FieldData data(node);
  const CJXQ_WideString value = data.GetRawValue();
  const CJXQ_WideString known = std::exchange(known_[&node], value);
  if (known == value) return;
  if (kept_.contains(&node) || (&node == leaving_ && value.empty())) {
    // For marks the form's new value stays, and the PDF field is not told of it.
    if (node.Is(kExclGroup) || data.GetUiElement() == kCheckButton) return;
    // The form's data say what the PDF field shows.
    known_[&node] = known;
    // known_ is put back first, so if this change brings the node into changed_ again, the next
    // round finds no difference.
    data.SetValue(known, ValueKind::kRaw);
    form_.GetEvents().GetView().OnValueChanged(node);
    return;
  }
  have_changed_ = true;
  // Must be set before the call, which can lead straight back into TakeValue for this node.
  const base::ScopedValue telling(telling_, &node);
  document_.SetPdfField(form_.GetFullName(node), value, data.GetValue(ValueKind::kDisplay));
}

}  // namespace xfa
