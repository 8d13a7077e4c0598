// The scripts that belong to the value of a field.

#include <utility>

#include "base/scope_exit.h"
#include "pdf/core/navigation/actions.h"
#include "pdf/form/actions/action_handler.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/form/widgets/xfa_widget.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/sdk_document.h"

using pdf::ScriptEventType;
using pdf::Trigger;

namespace {

const CJXQPDF_Dictionary* FieldActionFor(const CJXQPDF_FormField& field, Trigger trigger) {
  return CJXQPDF_AdditionalActions(field.FormFieldGetAdditionalAction()).GetAction(trigger);
}

// An empty text means that there is nothing to run: no action, one of another type or an empty
// script. Callers then leave the script engine unstarted.
CJXQ_WideString FieldScriptFor(const CJXQPDF_FormField& field, Trigger trigger) {
  const CJXQPDF_Dictionary* const action = FieldActionFor(field, trigger);
  return ActionGetType(action) == pdf::ActionType::JavaScript ? ActionGetJavaScript(action)
                                                              : CJXQ_WideString();
}

}  // namespace

// One run goes through the whole order once. What it changes starts no other.
void CPDFSDK_InterForm::RunCalculateScripts(CJXQPDF_FormField* source) {
  // Values set by the scripts below can lead back here; the first test stops such a nested run.
  // During ChangeTogether a run is only noted down, and the later one has no source.
  if (is_calculating_ || !calculates_) return;
  if (is_changing_together_) {
    is_calculation_due_ = true;
    return;
  }
  const pdf::EventScope scope;
  const base::ScopedValue calculating(is_calculating_, true);

  // Scripts may delete fields, so source is not looked into after this point. Only its
  // dictionary's address is kept, as the key for asking whether the form still has the same field
  // object.
  const CJXQPDF_Dictionary* const source_dictionary = source ? &source->GetDict() : nullptr;
  for (int i = 0; i < form_->InterFormCountCalcOrderFields(); ++i) {
    CJXQPDF_FormField* const field = form_->InterFormGetCalcOrderField(i);
    const CJXQ_WideString script = field && pdf::HasTypedValue(field->FormFieldGetPublicType())
                                       ? FieldScriptFor(*field, Trigger::Calculate)
                                       : CJXQ_WideString();
    // The first script starts the engine.
    pdf::ScriptRuntime* const scripts = script.empty() ? nullptr : document_.GetEnvironment().GetJSRuntime();
    if (!scripts) continue;

    // Likewise for the field being calculated: after the script, this address tells whether the
    // field still exists before its value is set.
    const CJXQPDF_Dictionary* const dictionary = &field->GetDict();
    const CJXQ_WideString old_value = field->FormFieldGetValue();
    CPDFSDK_FieldActionData data;
    data.value = old_value;
    if (form_->InterFormGetFieldByDict(source_dictionary) != source) source = nullptr;  // removed meanwhile
    const pdf::ScriptResult result = scripts->Run(
        script, {.type = ScriptEventType::FieldCalculate, .data = &data, .target = field, .source = source});
    if (!result.ran || !data.result || data.value == old_value) continue;
    if (form_->InterFormGetFieldByDict(dictionary) == field)
      field->FormFieldSetValue(data.value, pdf::Notify::Yes);
  }
}

// Gathers many changes into one calculation: ten changes inside it may ask for ten runs and get
// one. A nested call leaves that run to the outermost.
void CPDFSDK_InterForm::ChangeTogether(const std::function<void()>& change) {
  if (is_changing_together_) return change();
  const pdf::EventScope scope;
  {
    // The flag has to be down again before the run below, which would otherwise only note itself
    // as due.
    const base::ScopedValue changing(is_changing_together_, true);
    change();
  }
  if (std::exchange(is_calculation_due_, false)) RunCalculateScripts(nullptr);
}

// A format script comes first, then XFA, then the plain text. The flag in the result is set if XFA
// gave a different text, or if a script ran, even one that left the text alone.
CPDFSDK_InterForm::FormattedText CPDFSDK_InterForm::RunFormatScript(CJXQPDF_FormField& field,
                                                                    int commit_key) {
  FormattedText shown{field.FormFieldGetValue()};
  // A combo box may store another text than the label it shows. An index below 0 keeps the stored
  // value.
  if (field.FormFieldGetPublicType() == pdf::FieldType::ComboBox && field.FormFieldCountSelectedItems() > 0) {
    const int option = field.FormFieldGetSelectionAt(0);
    if (option >= 0) shown.text = field.FormFieldGetOptionLabel(option);
  }
  const CJXQ_WideString script = FieldScriptFor(field, Trigger::Format);
  const bool is_plain_text = field.FormFieldGetPublicType() == pdf::FieldType::Text && !field.IsPassword();
  const pdf::XfaWidget* const xfa =
      script.empty() && is_plain_text ? pdf::MixedXfaField(document_, field) : nullptr;
  if (xfa) {
    CJXQ_WideString text = xfa->GetValue(field, /*as_shown=*/true).value_or(shown.text);
    const bool is_formatted = text != shown.text;
    return {std::move(text), is_formatted};
  }
  pdf::ScriptRuntime* const scripts = script.empty() ? nullptr : document_.GetEnvironment().GetJSRuntime();
  if (!scripts) return shown;
  const pdf::EventScope scope;
  CPDFSDK_FieldActionData data;
  data.value = shown.text;
  data.commit_key = commit_key;
  data.will_commit = true;
  // The script may delete the field, so from here on only the copies in data and shown are used.
  const pdf::ScriptResult result =
      scripts->Run(script, {.type = ScriptEventType::FieldFormat, .data = &data, .target = &field});
  return result.ran ? FormattedText{data.value, true} : shown;
}

// Only the verdict in data.result counts here; what the script does to data.value is dropped.
// Without an action the value is accepted.
bool CPDFSDK_InterForm::RunCommitScript(CJXQPDF_FormField& field, Trigger trigger,
                                        std::u16string_view value) {
  const CJXQPDF_Dictionary* const action = FieldActionFor(field, trigger);
  if (!action) return true;
  CPDFSDK_FieldActionData data;
  data.value = value;
  data.will_commit = trigger == Trigger::KeyStroke;
  document_.GetEnvironment().EnvGetActionHandler().DoActionFieldJavaScript(action, trigger, &field, data);
  return data.result;
}

bool CPDFSDK_InterForm::RunKeystrokeScript(CJXQPDF_FormField& field, std::u16string_view value) {
  return RunCommitScript(field, Trigger::KeyStroke, value);
}

bool CPDFSDK_InterForm::RunValidateScript(CJXQPDF_FormField& field, std::u16string_view value) {
  return RunCommitScript(field, Trigger::Validate, value);
}
