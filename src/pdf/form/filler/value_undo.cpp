// What users fill in can be undone after the field has lost the focus.

#include <algorithm>

#include "pdf/form/filler/field_filler.h"
#include "pdf/form/filler/form_filler.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/interaction/change.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/sdk_document.h"

namespace {

void SetValue(CJXQPDF_FormField& field, const pdf::FieldValue& value) {
  using pdf::Notify;
  if (field.IsCheckable()) {
    const bool is_on = !value.chosen.empty();
    const std::vector<int> on = is_on ? value.chosen : pdf::ReadFieldValue(field).chosen;
    if (!on.empty()) field.FormFieldCheckControl(on[0], is_on, Notify::Yes);
    return;
  }
  // What was typed into a combo box is none of its options.
  const bool is_listed = !value.chosen.empty() && std::ranges::find(value.chosen, -1) == value.chosen.end();
  if (is_listed || field.FormFieldGetPublicType() == pdf::FieldType::ListBox) {
    field.SetSelection(value.chosen, Notify::Yes);
  } else {
    field.FormFieldSetValue(value.text, Notify::Yes);
  }
}

}  // namespace

pdf::FieldValue pdf::ReadFieldValue(const CJXQPDF_FormField& field) {
  FieldValue value{.text = field.FormFieldGetValue(), .chosen = {}};
  const FieldType type = field.FormFieldGetPublicType();
  if (type == FieldType::ComboBox || type == FieldType::ListBox) value.chosen = field.GetSelection();
  if (!field.IsCheckable()) return value;
  for (const CJXQPDF_FormControl* const control : field.GetControls()) {
    if (control->FormControlIsChecked()) value.chosen.push_back(field.FormFieldIndexOfControl(control));
  }
  return value;
}

void CFFL_IFormFiller::RecordChange(const CJXQPDF_FormField& field, const pdf::FieldValue& before) {
  pdf::UndoRecorder* const recorder = environment_.GetHost().GetUndoRecorder();
  const pdf::FieldValue after = pdf::ReadFieldValue(field);
  if (!recorder || after == before) return;
  const auto apply = [self = std::weak_ptr(self_),
                      name = field.FormFieldGetFullName()](const pdf::FieldValue& value) {
    const auto filler = self.lock();
    return filler && (*filler)->RestoreValue(name, value);
  };
  recorder->Record(std::make_unique<pdf::Change<pdf::FieldValue>>(before, after, apply));
}

bool CFFL_IFormFiller::RestoreValue(std::u16string_view field_name, const pdf::FieldValue& value) {
  CPDFSDK_InterForm& form = environment_.EnvGetSDKDocument().FormFillGetOrCreateInterForm();
  CJXQPDF_FormField* const field = form.GetInterForm().GetFieldByName(field_name);
  if (!field) return false;
  if (pdf::ReadFieldValue(*field) == value) return true;
  SetValue(*field, value);
  // A control that still shows the other value would store it again.
  for (const CPDFSDK_Widget* const widget : form.GetWidgetsByName(field_name)) {
    CFFL_FormFiller* const filler = FindFiller(*widget);
    if (!filler) continue;
    if (filler->IsValid() && !pdf::IsButton(widget->GetFieldType())) {
      filler->RebuildWindow(widget->GetPageView(), /*keep_typed_value=*/false);
    } else {
      filler->DropWindow(widget->GetPageView());
    }
  }
  return true;
}
