// What users fill in can be undone after the field has lost the focus.

#include <algorithm>
#include <utility>

#include "pdf/form/appearance/widget_appearance.h"
#include "pdf/form/filler/field_filler.h"
#include "pdf/form/filler/form_filler.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/form/widgets/xfa_widget.h"
#include "pdf/interaction/change.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/sdk_document.h"

namespace {

// Writes a remembered value back by the route that suits the kind of field: control state,
// selection, rich text or plain text. The looks are left to RestoreLooks, which has to come after
// the last write.
void SetValue(CJXQPDF_FormField& field, const pdf::FieldValue& value, pdf::Notify notify) {
  if (field.IsCheckable()) {
    const bool is_on = !value.chosen.empty();
    // In a checkable field `chosen` holds the indices of controls that are on. An empty one means
    // all off, so the control that is on now is looked up and switched off. With control 2 on and
    // nothing remembered, this calls FormFieldCheckControl(2, false).
    const std::vector<int> on = is_on ? value.chosen : pdf::ReadFieldValue(field).chosen;
    if (!on.empty()) field.FormFieldCheckControl(on[0], is_on, notify);
    return;
  }
  // What was typed into a combo box is none of its options. Where nothing was chosen, it shows its default.
  const bool is_default = value.chosen.empty() && !value.text.empty();
  // An index of -1 stands for typed text. So {-1} with "x" is written as text, {1} as a selection,
  // and {} with "elm" as an empty selection, which keeps the default from becoming a value of its
  // own.
  const bool is_listed = !value.chosen.empty() && std::ranges::find(value.chosen, -1) == value.chosen.end();
  if (field.FormFieldGetPublicType() == pdf::FieldType::ListBox ||
      (field.IsChoice() && (is_default || is_listed))) {
    field.SetSelection(value.chosen, notify);
  } else if (value.rich) {
    field.FormFieldSetRichText(value.text, *value.rich, notify);
  } else {
    field.FormFieldSetValue(value.text, notify);
  }
}

// What another program has drawn for this value may have a font or a place that would not come out here.
void RestoreLooks(CPDFSDK_InterForm& form, const CJXQPDF_FormField& field,
                  const std::vector<uint32_t>& looks) {
  const auto& controls = field.GetControls();
  // Looks are matched to controls by position, in the order in which ReadFieldValue took them. The
  // smaller size bounds the loop in case the field has gained or lost controls since.
  for (size_t i = 0; i < std::min(controls.size(), looks.size()); ++i) {
    if (looks[i] == 0) continue;
    pdf::RestoreOriginalAppearance(*controls[i], looks[i]);
    if (CPDFSDK_Widget* const widget = form.GetWidget(controls[i])) widget->ClearAppearanceCache();
  }
  form.InvalidateField(field);
}

}  // namespace

// Takes a snapshot that SetValue and RestoreLooks can put back and that can be compared with a
// later one.
pdf::FieldValue pdf::ReadFieldValue(const CJXQPDF_FormField& field) {
  FieldValue value{.text = field.FormFieldGetValue(), .chosen = {}, .looks = {}};
  for (const CJXQPDF_FormControl* const control : field.GetControls())
    value.looks.push_back(GetOriginalAppearance(*control));
  const FieldType type = field.FormFieldGetPublicType();
  if (type == FieldType::ComboBox || type == FieldType::ListBox) value.chosen = field.GetSelection();
  // `rich` stays unset for a field without "RV", its own or inherited, so that SetValue restores
  // such a field as plain text.
  if (type == FieldType::Text && GetFieldAttrInherited(&field.GetDict(), "RV"))
    value.rich = field.GetRichText();
  if (!field.IsCheckable()) return value;
  for (const CJXQPDF_FormControl* const control : field.GetControls()) {
    if (control->FormControlIsChecked()) value.chosen.push_back(field.FormFieldIndexOfControl(control));
  }
  return value;
}

// Has to be called before the value changes, as it reads the current one. Within a step the first
// value wins: if a field goes from "1" to "12" to "20", "1" is kept.
void CFFL_IFormFiller::RememberValue(const CJXQPDF_FormField& field) {
  if (open_steps_ == 0 || !environment_.GetHost().GetUndoRecorder()) return;
  const std::u16string name = field.FormFieldGetFullName();
  if (!old_values_.contains(name)) old_values_[name] = pdf::ReadFieldValue(field);
}

bool CFFL_IFormFiller::HasOpenChoice() const {
  CPDFSDK_Annot* const focus = environment_.EnvGetSDKDocument().GetFocusAnnot();
  const CPDFSDK_Widget* const widget = focus ? focus->AsWidget() : nullptr;
  CFFL_FormFiller* const filler = widget ? FindFiller(*widget) : nullptr;
  // Without a filler the type is Unknown, and the test below ends before it uses the null
  // pointers.
  const pdf::FieldType type = filler ? widget->GetFieldType() : pdf::FieldType::Unknown;
  return (type == pdf::FieldType::ComboBox || type == pdf::FieldType::ListBox) && filler->IsValid() &&
         filler->HasUnsavedChange(widget->GetPageView());
}

// What scripts have written while an option was chosen is undone with the choice.
void CFFL_IFormFiller::RecordChanges() {
  // The remembered values stay in place here, so a later call records them together with the
  // choice.
  if (HasOpenChoice()) return;
  FieldValues before = std::exchange(old_values_, {}), after;
  CJXQPDF_InterForm& form = environment_.EnvGetSDKDocument().FormFillGetOrCreateInterForm().GetInterForm();
  // Drops fields that are gone or have their old value again. `after` gets an entry just for those
  // that remain, so both maps name the same fields.
  std::erase_if(before, [&](const auto& old) {
    const CJXQPDF_FormField* const field = form.GetFieldByName(old.first);
    if (!field) return true;
    const pdf::FieldValue value = pdf::ReadFieldValue(*field);
    if (value != old.second) after[old.first] = value;
    return value == old.second;
  });
  pdf::UndoRecorder* const recorder = environment_.GetHost().GetUndoRecorder();
  if (!recorder || before.empty()) return;
  // The recorded change may outlive this object. It holds a weak pointer, and then reports failure
  // instead of touching freed memory.
  const auto apply = [self = std::weak_ptr(self_)](const FieldValues& values) {
    const auto filler = self.lock();
    return filler && (*filler)->RestoreValues(values);
  };
  recorder->Record(std::make_unique<pdf::Change<FieldValues>>(std::move(before), std::move(after), apply));
}

// Serves undo and redo alike. The values come first, then the looks, then the open controls, since
// each stage builds on the one before.
bool CFFL_IFormFiller::RestoreValues(const FieldValues& values) {
  const pdf::EventScope scope;
  CPDFSDK_InterForm& form = environment_.EnvGetSDKDocument().FormFillGetOrCreateInterForm();
  const auto find = [&](std::u16string_view name) { return form.GetInterForm().GetFieldByName(name); };
  const bool is_there = std::ranges::any_of(values, [&](const auto& value) { return find(value.first); });
  bool has_changed = false;  // a change that has just been recorded is there already
  const auto set_values = [&](pdf::Notify notify) {
    for (const auto& [name, value] : values) {
      CJXQPDF_FormField* const field = find(name);
      // Skipping equal values means that a change already in place notifies nobody and leaves
      // has_changed false.
      if (!field || pdf::ReadFieldValue(*field) == value) continue;
      has_changed = true;
      SetValue(*field, value, notify);
      if (notify == pdf::Notify::No) form.ShowRestoredValue(*field);
    }
  };
  // Scripts may show and hide things by these values. They may also change them once more.
  form.ChangeTogether([&] { set_values(pdf::Notify::Yes); });
  // The second pass puts back, without notification, what scripts made of the values in the first.
  // If a calculation turned a remembered "10" into "11", "10" is written again.
  set_values(pdf::Notify::No);
  for (const auto& [name, value] : values) {
    const CJXQPDF_FormField* const field = has_changed ? find(name) : nullptr;
    pdf::XfaWidget* const xfa =
        field ? pdf::MixedXfaField(environment_.EnvGetSDKDocument(), *field) : nullptr;
    if (xfa) xfa->OnAllRestored();
  }
  for (const auto& [name, value] : values) {
    CJXQPDF_FormField* const field = find(name);
    // Old looks fit only the old value, so a field that has ended up with another one keeps its
    // present looks.
    if (field && pdf::ReadFieldValue(*field) == value) RestoreLooks(form, *field, value.looks);
  }
  // A control that still shows the other value would store it again.
  for (const auto& [name, value] : values) {
    // A field may be shown in several places, and each may have a filler with a window of its own.
    for (const CPDFSDK_Widget* const widget : form.GetWidgetsByName(name)) {
      CFFL_FormFiller* const filler = FindFiller(*widget);
      if (!filler) continue;
      if (filler->IsValid() && !pdf::IsButton(widget->GetFieldType())) {
        filler->RebuildWindow(widget->GetPageView(), /*keep_typed_value=*/false);
        const int end = filler->GetEditCharCount(widget->GetPageView());
        // The user may type on. What has just been recorded leaves the caret where it is.
        if (has_changed && !filler->HasEditSelection()) filler->SetEditSelection(end, end);
      } else {
        filler->DropWindow(widget->GetPageView());
      }
    }
  }
  // True as long as one of the fields existed at the start, even if nothing had to be changed.
  return is_there;
}
