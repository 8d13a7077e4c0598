// The values of fields, and the options of lists.

#include "pdf/core/objects/object.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/sdk/sdk_document.h"
#include "scripting/forms/field.h"
#include "scripting/forms/number_text.h"

using pdf::FieldType;
using scripting::ScriptError;

namespace {

// ReadFieldNumber decides whether the text counts as a number: in the tests "1,5" plus 1 gives
// 2.5, while the date "12.05.2020" stays text.
CJS_ScriptValue NumberOrText(const CJXQPDF_FormField& field, const CJXQ_WideString& text) {
  const scripting::NumberText number = scripting::ReadFieldNumber(field, text);
  return number.is_number ? CJS_ScriptValue(number.number) : CJS_ScriptValue(text);
}

// An option may have a label alone, which then serves as its export value.
CJXQ_WideString ExportValueOf(const CJXQPDF_FormField& field, int option) {
  const CJXQ_WideString value = field.FormFieldGetOptionExportValue(option);
  return value.empty() ? field.FormFieldGetOptionLabel(option) : value;
}

}  // namespace

CJS_ScriptValue CJS_Field::GetValue() {
  const CJXQPDF_FormField& field = FirstField();
  switch (field.FormFieldGetPublicType()) {
    case FieldType::PushButton:
      throw ScriptError();
    case FieldType::CheckBox:
    case FieldType::RadioButton:
      return NumberOrText(field, field.FormFieldGetCheckedExportValue());
    case FieldType::ListBox: {
      const std::vector<int> options = field.GetSelection();
      // None or one selected gives a single value, which may become a number. Several give an
      // array of export values that stay text, such as r and b in the tests.
      if (options.size() <= 1) return NumberOrText(field, field.FormFieldGetValue());
      std::vector<CJS_ScriptValue> values;
      for (const int option : options) values.emplace_back(ExportValueOf(field, option));
      return values;
    }
    case FieldType::ComboBox:
    case FieldType::Text:
      return NumberOrText(field, field.FormFieldGetValue());
    // Other types, such as signatures, give their text as it is, even if it looks like a number.
    default:
      return field.FormFieldGetValue();
  }
}

// Makes one text for each element of an array, or a single one for another value. The texts are
// taken out of the script's value now, since Change may apply them only after a delay. An empty
// array gives an empty list, which ApplyValue ignores.
void CJS_Field::SetValue(const CJS_ScriptValue& value) {
  std::vector<CJXQ_WideString> texts;
  for (const CJS_ScriptValue& element : value.ToArray()) texts.push_back(element.ToFieldText());
  if (!value.IsArrayObject()) texts.push_back(value.ToFieldText());
  Change(&scripting::ApplyValue, std::move(texts));
}

CJXQ_WideString CJS_Field::GetValueAsString() {
  CJXQPDF_FormField& field = FirstField();
  const FieldType type = field.FormFieldGetPublicType();
  if (type == FieldType::PushButton) throw ScriptError();
  // Tells the state of the first control only, as Yes or Off, whatever export value the box has.
  if (type == FieldType::CheckBox) return ControlAt(field, 0).FormControlIsChecked() ? u"Yes" : u"Off";
  // Radio buttons in unison skip this and give the field's own value at the end.
  if (type == FieldType::RadioButton && !field.HasFlag(pdf::field_flag::kRadiosInUnison))
    return field.FormFieldGetCheckedExportValue();
  // Several selected items have no single text, so the answer is empty; GetValue gives an array
  // for them.
  if (type == FieldType::ListBox && field.FormFieldCountSelectedItems() > 1) return {};
  return field.FormFieldGetValue();
}

CJXQ_WideString CJS_Field::GetDefaultValue() {
  const CJXQPDF_FormField& field = FirstField();
  const FieldType type = field.FormFieldGetPublicType();
  // Signatures are refused here as well, whereas GetValue gives their text.
  if (type == FieldType::PushButton || type == FieldType::Signature) throw ScriptError();
  return field.FormFieldGetDefaultValue();
}

CJS_ScriptValue CJS_Field::GetExportValues() {
  CJXQPDF_FormField& field = FirstField({FieldType::CheckBox, FieldType::RadioButton});
  std::vector<CJS_ScriptValue> values;
  // The answer is an array even if the script's field stands for one control.
  if (place_.control >= 0) {
    values.emplace_back(ControlAt(field, place_.control).FormControlGetExportValue());
  } else {
    for (const CJXQPDF_FormControl* const control : field.GetControls()) {
      values.emplace_back(control->FormControlGetExportValue());
    }
  }
  return values;
}
void CJS_Field::SetExportValues(const CJS_ScriptValue& value) {
  SetUnappliedOf<FieldType::CheckBox, FieldType::RadioButton>(value);
  if (!value.IsArrayObject()) throw ScriptError();
}

// ---- Options ----

CJS_ScriptValue CJS_Field::GetCurrentValueIndices() {
  const std::vector<int> options = FirstField({FieldType::ComboBox, FieldType::ListBox}).GetSelection();
  // -1 means that nothing is selected, a bare number is the one selected option, and several come
  // as an array, such as 0,2 in the tests.
  if (options.size() <= 1) return options.empty() ? -1 : options[0];
  return std::vector<CJS_ScriptValue>(options.begin(), options.end());
}
void CJS_Field::SetCurrentValueIndices(const CJS_ScriptValue& value) {
  std::vector<int> options;
  for (const CJS_ScriptValue& element : value.ToArray()) options.push_back(element.ToInt());
  // A bare number counts as a list of one. If the list stays empty, ApplyCurrentValueIndices
  // clears the selection, whereas ApplyValue leaves the field alone.
  if (value.GetType() == scripting::JSValueKind::Number) options.push_back(value.ToInt());
  Change(&scripting::ApplyCurrentValueIndices, std::move(options));
}

int CJS_Field::GetNumItems() {
  // FirstField throws for other types, so asking a text field for numItems is an error and does
  // not give 0.
  return FirstField({FieldType::ComboBox, FieldType::ListBox}).FormFieldCountOptions();
}

CJXQ_WideString CJS_Field::GetItemAt(const scripting::Arguments& arguments) {
  const CJXQPDF_FormField& field = FirstField({FieldType::ComboBox, FieldType::ListBox});
  const int count = field.FormFieldCountOptions();
  // Without an index, or with -1, the last option is meant; with three options that is 2.
  int index = arguments.size() > 0 ? arguments[0].ToInt() : -1;
  if (index == -1 || index > count) index = count - 1;
  // The export value is the default: for the option (g)(green) in the tests, getItemAt(1) gives
  // "g" and getItemAt(1, false) gives "green".
  const bool wants_export_value = arguments.size() < 2 || arguments[1].ToBool();
  return wants_export_value ? ExportValueOf(field, index) : field.FormFieldGetOptionLabel(index);
}

// ---- Other entries ----

int CJS_Field::GetCalcOrderIndex() {
  const CJXQPDF_FormField& field = FirstField({FieldType::ComboBox, FieldType::Text});
  // The calculation order belongs to the form and not to the field, so the form is asked.
  return Document().FormFillGetOrCreateInterForm().GetInterForm().InterFormGetCalcOrderIndex(&field);
}
int CJS_Field::GetCharLimit() { return FirstField({FieldType::Text}).FormFieldGetMaxLen(); }
// What scripts know as userName is the field's TU entry, "the first" in the tests.
CJXQ_WideString CJS_Field::GetUserName() { return FirstField().FormFieldGetAlternateName(); }
