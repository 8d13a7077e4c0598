// The options of combo and list boxes, and which of them are chosen.

#include <algorithm>
#include <unordered_map>

#include "pdf/core/objects/object.h"
#include "pdf/form/model/field_change.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/interactive_form.h"

using pdf::FieldType;
using pdf::Notify;

CJXQPDF_Array* CJXQPDF_FormField::Options() const { return ToArray(Attribute("Opt")); }

int CJXQPDF_FormField::FormFieldCountOptions() const {
  return Options() ? static_cast<int>(Options()->size()) : 0;
}

// An option is a text, or an array of what is exported and what is shown.
CJXQ_WideString CJXQPDF_FormField::OptionText(int index, int part) const {
  const CJXQPDF_Array* const options = Options();
  const CJXQPDF_Object* option = options && index >= 0 ? options->GetDirectObjectAt(index) : nullptr;
  if (const CJXQPDF_Array* const pair = ToArray(option)) {
    option = pair->GetDirectObjectAt(std::min<size_t>(part, std::max<size_t>(pair->size(), 1) - 1));
  }
  return option ? option->GetUnicodeText() : CJXQ_WideString();
}

int CJXQPDF_FormField::FormFieldFindOptionValue(std::u16string_view export_value, int start) const {
  for (int i = std::max(start, 0); i < FormFieldCountOptions(); ++i) {
    if (std::u16string_view(FormFieldGetOptionExportValue(i)) == export_value) return i;
  }
  return -1;
}

int CJXQPDF_FormField::FormFieldGetDefaultSelection() const {
  const CJXQPDF_Object* const value = Attribute("DV");
  const CJXQ_WideString text = value ? value->GetUnicodeText() : CJXQ_WideString();
  return text.empty() ? -1 : FormFieldFindOptionValue(text);
}

// "V" decides. "I" only tells which of several options with one export value is meant, or all if there is no
// "V".
std::vector<int> CJXQPDF_FormField::GetSelection() const {
  const CJXQPDF_Array* const indices = ToArray(Attribute("I"));
  const CJXQPDF_Object* const value = Attribute("V");
  std::vector<int> selection;
  if (!value) {
    for (size_t i = 0; indices && i < indices->size(); ++i) selection.push_back(indices->GetIntegerAt(i));
    return selection;
  }
  if (value->IsNumber()) return {value->GetInteger()};

  std::vector<CJXQ_WideString> texts;
  if (const CJXQPDF_Array* const several = value->AsArray()) {
    for (size_t i = 0; i < several->size(); ++i) {
      const CJXQPDF_Object* const text = several->GetDirectObjectAt(i);
      if (text) texts.push_back(text->GetUnicodeText());
    }
  } else if (const CJXQ_WideString text = value->GetUnicodeText(); !text.empty()) {
    texts.push_back(text);
  }

  selection = FindOptionValues(texts);
  for (size_t i = 0; indices && i < std::min(texts.size(), indices->size()); ++i) {
    const int hinted = indices->GetIntegerAt(i);
    if (FormFieldGetOptionExportValue(hinted) == texts[i]) selection[i] = hinted;
  }
  return selection;
}

std::vector<int> CJXQPDF_FormField::FindOptionValues(std::span<const CJXQ_WideString> export_values) const {
  std::vector<int> found;
  if (export_values.size() == 1) return {FormFieldFindOptionValue(export_values[0])};
  std::unordered_map<CJXQ_WideString, int> first_options;  // one look at each option, not one for each value
  for (int i = export_values.empty() ? 0 : FormFieldCountOptions(); i-- > 0;)
    first_options[FormFieldGetOptionExportValue(i)] = i;
  for (const CJXQ_WideString& value : export_values) {
    const auto option = first_options.find(value);
    found.push_back(option == first_options.end() ? -1 : option->second);
  }
  return found;
}

int CJXQPDF_FormField::FormFieldGetSelectionAt(int index) const {
  const std::vector<int> selection = GetSelection();
  return index >= 0 && index < std::ssize(selection) ? selection[index] : -1;
}

int CJXQPDF_FormField::FormFieldGetSelectionIndexEntry(int index) const {
  const CJXQPDF_Array* const indices = ToArray(Attribute("I"));
  return indices && index >= 0 && index < static_cast<int>(indices->size()) ? indices->GetIntegerAt(index)
                                                                            : -1;
}

bool CJXQPDF_FormField::FormFieldIsOptionSelected(int index) const {
  return index >= 0 && std::ranges::count(GetSelection(), index) > 0;
}

// ---- Choosing ----

void CJXQPDF_FormField::StoreSelection(const std::vector<int>& options) {
  if (options.empty()) {
    dictionary_.RemoveFor("V");
    dictionary_.RemoveFor("I");
    return;
  }
  auto indices = NewPdfArray();
  auto values = NewPdfArray();
  for (const int option : options) {
    indices->AddInteger(option);
    values->Add(NewPdfStringFromText(FormFieldGetOptionExportValue(option)));
  }
  dictionary_.SetFor("I", std::move(indices));
  dictionary_.SetFor("V", options.size() == 1 ? values->TakeAt(0) : std::move(values));
}

bool CJXQPDF_FormField::ChangeSelection(std::vector<int> options, Notify notify, bool keep_scrolled) {
  if (!IsChoice()) return false;
  std::ranges::sort(options);
  options.erase(std::unique(options.begin(), options.end()), options.end());
  const bool exist = options.empty() || (options.front() >= 0 && options.back() < FormFieldCountOptions());
  const bool may_have_several = type_ == FieldType::ListBox && HasFlag(pdf::field_flag::kMultiSelect);
  if (!exist || (options.size() > 1 && !may_have_several)) return false;

  pdf::FieldChange change(
      *this, options.empty() ? CJXQ_WideString() : FormFieldGetOptionExportValue(options[0]), notify);
  if (change.Refused()) return false;
  StoreSelection(options);
  if (!keep_scrolled) {
    dictionary_.RemoveFor("TI");
    for (const CJXQPDF_FormControl* const control : controls_) control->GetWidget().RemoveFor("TI");
  }
  return change.Done();
}

bool CJXQPDF_FormField::FormFieldSetOptionSelected(int index, bool selected, Notify notify) {
  if (index < 0 || index >= FormFieldCountOptions()) return false;
  const bool keeps_others = type_ == FieldType::ListBox && HasFlag(pdf::field_flag::kMultiSelect);
  std::vector<int> selection = keeps_others || !selected ? GetSelection() : std::vector<int>();
  std::erase_if(selection, [&](int option) { return option == index || option < 0; });
  if (selected) selection.push_back(index);
  return ChangeSelection(std::move(selection), notify, /*keep_scrolled=*/true);
}

int CJXQPDF_FormField::FormFieldGetTopIndex() const {
  const CJXQPDF_Object* const index = Attribute("TI");
  return index ? index->GetInteger() : 0;
}

void CJXQPDF_FormField::FormFieldSetTopIndex(int index) {
  if (CJXQPDF_Number* const present = pdf::As<CJXQPDF_Number>(Attribute("TI"))) {
    present->SetInteger(index);
  } else {
    dictionary_.SetIntegerFor("TI", index);
  }
  dictionary_.MarkChanged();
}
