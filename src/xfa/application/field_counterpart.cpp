#include "xfa/application/field_counterpart.h"

#include <algorithm>

#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "xfa/application/store_form.h"
#include "xfa/fields/field_data.h"

namespace xfa {
namespace {

struct PdfTrigger {
  pdf::Trigger trigger;
  EventType type;
};
constexpr PdfTrigger kPdfTriggers[] = {
    {pdf::Trigger::CursorEnter, EventType::kMouseEnter}, {pdf::Trigger::CursorExit, EventType::kMouseExit},
    {pdf::Trigger::ButtonDown, EventType::kMouseDown},   {pdf::Trigger::ButtonUp, EventType::kMouseUp},
    {pdf::Trigger::GetFocus, EventType::kEnter},         {pdf::Trigger::LoseFocus, EventType::kExit},
    {pdf::Trigger::KeyStroke, EventType::kChange},       {pdf::Trigger::Validate, EventType::kValidate}};

// `value` with what is being typed.
CJXQ_WideString TextAfterChange(const CPDFSDK_FieldActionData& data) {
  const CJXQ_WideView value = data.value;
  const size_t start = std::min<size_t>(std::max(data.selection_start, 0), value.size());
  const size_t end = std::min<size_t>(std::max(data.selection_end, data.selection_start), value.size());
  CJXQ_WideString text(value.substr(0, start));
  text.append(data.change).append(value.substr(std::max(start, end)));
  return text;
}

}  // namespace

CJXQ_WideString FieldCounterpart::GetValue(bool as_shown) const {
  return CXFA_FieldData(node_).GetValue(as_shown ? ValueKind::kDisplay : ValueKind::kEdit);
}

std::vector<int> FieldCounterpart::GetSelection() const { return CXFA_FieldData(node_).GetSelectedIndices(); }

int FieldCounterpart::CountItems() const { return CXFA_FieldData(node_).CountListItems(false); }

bool FieldCounterpart::IsChecked() const { return CXFA_FieldData(node_).GetCheckIndex() == CheckState::kOn; }

void FieldCounterpart::TakeValueOf(const CJXQPDF_FormControl& control) {
  const CJXQPDF_FormField& field = control.GetField();
  CJXQ_WideString value;
  if (field.IsCheckable()) {
    value = control.FormControlIsChecked() ? field.FormFieldGetCheckedExportValue() : CJXQ_WideString();
  } else if (field.IsChoice() && CXFA_FieldData(node_).IsListBoxMode()) {
    for (int i = 0; i < field.FormFieldCountOptions(); ++i) {
      if (!field.FormFieldIsOptionSelected(i)) continue;
      value.append(value.empty() ? u"" : u"\n").append(field.FormFieldGetOptionExportValue(i));
    }
  } else {
    value = field.FormFieldGetValue();
  }
  TakePdfValue(node_, value);
}

bool FieldCounterpart::HandleEvent(pdf::Trigger trigger, CPDFSDK_FieldActionData& data) {
  const auto found = std::ranges::find(kPdfTriggers, trigger, &PdfTrigger::trigger);
  if (found == std::end(kPdfTriggers)) return false;
  Event event{.type = found->type, .target = &node_, .change = data.change};
  event.commit_key = data.commit_key;
  event.shift = data.shift;
  event.modifier = data.modifier;
  event.key_down = data.key_down;
  event.selection_start = data.selection_start;
  event.selection_end = data.selection_end;
  event.previous_text = event.full_text = data.value;
  event.new_text = TextAfterChange(data);
  const bool is_handled = events_.RunEvent(node_, event) == kScriptDone;
  if (is_handled && trigger == pdf::Trigger::KeyStroke) data.change = event.change;
  return is_handled;
}

}  // namespace xfa
