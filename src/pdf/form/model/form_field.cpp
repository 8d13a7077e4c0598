/*
 * Holds the value of a form field and keeps its dictionary, its controls and other dictionaries of
 * the same field in step. Text and combo box changes run through a FieldChange, which is made
 * before anything is stored, may refuse, and is closed with Done. Check boxes and radio buttons go
 * another way: the states before are recorded, each control is set, "V" is stored, the copies are
 * updated, and then the listener is told. Type and flags are read once, at construction, and steer
 * nearly every method.
 */
#include "pdf/form/model/form_field.h"

#include <algorithm>

#include "base/utf8.h"
#include "pdf/core/objects/document.h"
#include "pdf/edit/xhtml/rich_text.h"
#include "pdf/form/model/field_change.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/interactive_form.h"

using pdf::FieldType;
using pdf::Notify;
using pdf::WhichValue;
namespace field_flag = pdf::field_flag;

namespace {

int IntegerOf(const CJXQPDF_Object* object) { return object ? object->GetInteger() : 0; }

FieldType TypeOf(std::string_view type, int flags) {
  // The radio bit is tested first, so a button with both bits, 0x8000 and 0x10000, is a radio
  // button. No bit at all makes a check box.
  if (type == "Btn") {
    return flags & field_flag::kRadio        ? FieldType::RadioButton
           : flags & field_flag::kPushButton ? FieldType::PushButton
                                             : FieldType::CheckBox;
  }
  if (type == "Ch") return flags & field_flag::kCombo ? FieldType::ComboBox : FieldType::ListBox;
  if (type == "Tx") return FieldType::Text;
  return type == "Sig" ? FieldType::Signature : FieldType::Unknown;
}

// The named dictionary that describes the widget's field. Files that were joined may have several for a
// field.
CJXQPDF_Dictionary* DescriptionOf(const CJXQPDF_FormControl& control) {
  CJXQPDF_Dictionary* const widget = &control.GetWidget();
  // A widget merged with its field has "T" itself; otherwise the parent must have it. Null means
  // that neither is named.
  CJXQPDF_Dictionary* const field = widget->KeyExist("T") ? widget : widget->GetDictFor("Parent");
  return field && field->KeyExist("T") ? field : nullptr;
}

}  // namespace

// The type is worked out in the body because it depends on the flags. Both are kept, so later
// edits of "Ff" or "FT" in the dictionary go unnoticed. Without "FT" the type stays Unknown.
CJXQPDF_FormField::CJXQPDF_FormField(CJXQPDF_InterForm& form, CJXQPDF_Dictionary& dictionary)
    : form_(form), dictionary_(dictionary), flags_(IntegerOf(Attribute("Ff"))) {
  const CJXQPDF_Object* const type = Attribute("FT");
  if (type) type_ = TypeOf(type->GetConstString(), flags_);
}

void CJXQPDF_FormField::SetReadOnly(bool on) {
  if (HasFlag(field_flag::kReadOnly) == on) return;
  // The early return makes this flip safe to read as a set or a clear. The whole number is then
  // stored here, inherited bits included: 0x1000 from a parent becomes 0x1001 in this dictionary,
  // which hides the parent's entry without losing its bits.
  flags_ ^= field_flag::kReadOnly;
  dictionary_.SetIntegerFor("Ff", flags_);
  dictionary_.MarkChanged();
}

int CJXQPDF_FormField::FormFieldIndexOfControl(const CJXQPDF_FormControl* control) const {
  const auto found = std::ranges::find(controls_, control);
  return found == controls_.end() ? -1 : static_cast<int>(found - controls_.begin());
}

bool CJXQPDF_FormField::FormFieldIsUnisonGroup() const {
  // In text fields the same bit is kRichText, so the answer has a meaning just for check boxes and
  // radio buttons.
  return type_ == FieldType::CheckBox || HasFlag(field_flag::kRadiosInUnison);
}

// ---- Attributes ----

CJXQ_WideString CJXQPDF_FormField::FormFieldGetFullName() const { return FieldDictGetFullName(&dictionary_); }

CJXQ_WideString CJXQPDF_FormField::FormFieldGetAlternateName() const {
  const CJXQPDF_Object* const name = Attribute("TU");
  return name ? name->GetUnicodeText() : CJXQ_WideString();
}

CJXQPDF_Dictionary* CJXQPDF_FormField::FormFieldGetAdditionalAction() const {
  return pdf::As<CJXQPDF_Dictionary>(Attribute("AA"));
}

int CJXQPDF_FormField::FormFieldGetMaxLen() const {
  if (const CJXQPDF_Object* const length = Attribute("MaxLen")) return length->GetInteger();
  // The limit may stand in a widget below the field, which the search upwards misses. The first
  // widget that has one decides.
  const auto control = std::ranges::find_if(
      controls_, [](const CJXQPDF_FormControl* c) { return c->GetWidget().KeyExist("MaxLen"); });
  return control == controls_.end() ? 0 : (*control)->GetWidget().GetIntegerFor("MaxLen");
}

void CJXQPDF_FormField::FormFieldRefreshWidgetAppearances() {
  const bool has_variable_text = type_ == FieldType::Text || IsChoice();
  if (!has_variable_text || !form_.GetRenewAppearance()) return;
  for (CJXQPDF_FormControl* const control : controls_) form_.GetRenewAppearance()(*control);
}

// ---- The value as text ----

CJXQ_WideString CJXQPDF_FormField::GetValueText(WhichValue which) const {
  // For these the controls are asked, not "V", which names an appearance state and not an export
  // value.
  if (IsCheckable()) return FormFieldGetCheckedExportValue(which);
  if (which == WhichValue::Present && has_typed_password_) return typed_password_;
  const CJXQPDF_Object* value = Attribute(which == WhichValue::Present ? "V" : "DV");
  // A text field without "V" is empty, while other types fall back to their default.
  if (!value && type_ != FieldType::Text) value = Attribute("DV");
  if (const CJXQPDF_Array* const several = ToArray(value)) value = several->GetDirectObjectAt(0);
  return value ? value->GetUnicodeText() : CJXQ_WideString();
}

CJXQ_WideString CJXQPDF_FormField::FormFieldGetCheckedExportValue(WhichValue which) const {
  const auto checked = std::ranges::find_if(controls_, [which](const CJXQPDF_FormControl* control) {
    return which == WhichValue::Present ? control->FormControlIsChecked()
                                        : control->FormControlIsDefaultChecked();
  });
  return checked == controls_.end() ? CJXQ_WideString(u"Off") : (*checked)->FormControlGetExportValue();
}

// ---- Setting it ----

// A password stays in memory, for scripts and for submission: saved files would show it to everybody.
void CJXQPDF_FormField::StoreText(std::string_view key, std::u16string_view text) {
  if (IsPassword() && key == "V") {
    typed_password_ = text;
    has_typed_password_ = true;
    dictionary_.RemoveFor("V");
    // The rich text repeats the letters of the value, so it has to go as well.
    dictionary_.RemoveFor("RV");
    return;
  }
  const bool has_looks = HasFlag(field_flag::kRichText) || dictionary_.KeyExist("RV");
  // This must come before "V" is set. GetRichText keeps the looks only if "RV" has the letters of
  // the present value; with the new text already in "V" they would differ, and the looks would be
  // lost.
  if (key == "V" && has_looks) StoreRichText(WithText(GetRichText(), text));
  dictionary_.SetUnicodeTextFor(key, text);
}

pdf::RichText CJXQPDF_FormField::GetRichText() const {
  const std::u16string value = FormFieldGetValue();
  const CJXQPDF_Object* const markup = Attribute("RV");
  const auto rich =
      markup ? pdf::ReadRichText(WideStringToUtf8(markup->GetUnicodeText())) : std::optional<pdf::RichText>();
  // If the letters differ, the value is laid over an empty rich text, so the result has the right
  // text in plain looks.
  return WithText(rich && HasLettersOf(*rich, value) ? *rich : pdf::RichText(), value);
}

void CJXQPDF_FormField::StoreRichText(const pdf::RichText& rich) {
  dictionary_.SetUnicodeTextFor("RV", WriteRichText(rich));
}

// Other programs read the value from each dictionary that describes the field.
void CJXQPDF_FormField::MarkValueChanged() {
  dictionary_.MarkChanged();
  form_.MarkChanged();
  for (const CJXQPDF_FormControl* const control : controls_) {
    CJXQPDF_Dictionary* const other = DescriptionOf(*control);
    if (!other || other == &dictionary_) continue;
    for (const char* const key : {"V", "RV", "I"}) {
      const CJXQPDF_Object* const value = dictionary_.GetDirectObjectFor(key);
      // Each dictionary gets a clone of its own. An entry that is missing here is handed on as
      // null and not skipped, or the others would keep an old value.
      other->SetFor(key, value ? value->Clone() : nullptr);
    }
    other->MarkChanged();
  }
}

bool CJXQPDF_FormField::FormFieldSetRichText(std::u16string_view value, const pdf::RichText& rich,
                                             Notify notify) {
  pdf::FieldChange change(*this, value, notify);
  if (change.Refused()) return false;
  // "V" is set directly because StoreText would derive "RV" from the old looks, whereas here the
  // caller supplies them.
  dictionary_.SetUnicodeTextFor("V", value);
  StoreRichText(rich);
  return change.Done();
}

bool CJXQPDF_FormField::FormFieldSetValue(std::u16string_view value, Notify notify, int cause,
                                          bool clear_first) {
  switch (type_) {
    case FieldType::CheckBox:
    case FieldType::RadioButton:
      return FormFieldSetCheckValue(value, notify);
    case FieldType::ListBox: {
      const int option = FormFieldFindOptionValue(value);
      if (option < 0) return false;
      // SetSelection replaces the whole choice; the call below it adds the option to what is
      // chosen.
      if (clear_first) return SetSelection({option}, notify);
      return FormFieldSetOptionSelected(option, true, notify);
    }
    case FieldType::Text:
    case FieldType::ComboBox: {
      pdf::FieldChange change(*this, value, notify);
      if (change.Refused()) return false;
      // A combo box may hold text that is no option. Then it is stored as typed, and "I" is
      // removed because its index would point to an option that is no longer the value.
      const int option = type_ == FieldType::ComboBox ? FormFieldFindOptionValue(value) : -1;
      if (option >= 0) {
        StoreSelection({option});
      } else {
        StoreText("V", value);
        dictionary_.RemoveFor("I");
      }
      return change.Done(cause);
    }
    default:
      return false;
  }
}

bool CJXQPDF_FormField::SetDefaultValue(std::u16string_view value, Notify notify) {
  if (type_ != FieldType::Text && type_ != FieldType::ComboBox) return false;
  pdf::FieldChange change(*this, value, notify);
  if (change.Refused()) return false;
  StoreText("DV", value);
  return change.Done();
}

bool CJXQPDF_FormField::FormFieldReset(Notify notify) {
  if (IsCheckable()) {
    form_.ReportChanging(*this);
    // Taken before the loop, since the listener is given the states from before the change.
    const std::vector<bool> before = GetCheckedStates();
    const CJXQPDF_FormControl* checked = nullptr;
    for (CJXQPDF_FormControl* const control : controls_) {
      const bool by_default = control->FormControlIsDefaultChecked();
      // If several controls are on by default, the last one gives "V" its name.
      if (by_default) checked = control;
      control->FormControlSetChecked(by_default);
    }
    if (checked) {
      StoreCheckedState(*checked, true);
    } else if (dictionary_.KeyExist("V")) {
      dictionary_.SetNameFor("V", "Off");
    }
    MarkValueChanged();
    if (notify == Notify::Yes && form_.GetNotify())
      form_.GetNotify()->AfterCheckedStatusChange(*this, before);
    return true;
  }
  // A combo box whose default is not among its options goes on below, where the default is
  // restored as text. A list box without a default option ends up with nothing chosen.
  if (IsChoice() && FormFieldGetDefaultSelection() >= 0) {
    return SetSelection({FormFieldGetDefaultSelection()}, notify);
  }
  if (type_ == FieldType::ListBox) return SetSelection({}, notify);

  pdf::FieldChange change(*this, FormFieldGetDefaultValue(), notify);
  if (change.Refused()) return false;
  // From here on the value is read from the dictionary again, not from what was typed.
  has_typed_password_ = false;
  const CJXQPDF_Object* const value = Attribute("DV");
  if (!value) {
    dictionary_.RemoveFor("RV");
  } else if (dictionary_.KeyExist("RV")) {
    // As in StoreText, the looks are carried over while "V" still has the old value that "RV" is
    // compared with.
    StoreRichText(WithText(GetRichText(), value->GetUnicodeText()));
  }
  dictionary_.SetFor("V", value ? value->Clone() : nullptr);
  dictionary_.RemoveFor("I");
  return change.Done();
}

// ---- Check boxes and radio buttons ----

std::vector<bool> CJXQPDF_FormField::GetCheckedStates() const {
  std::vector<bool> states;
  for (const CJXQPDF_FormControl* const control : controls_)
    states.push_back(control->FormControlIsChecked());
  return states;
}

// "V" names the appearance state of the control that is checked (ISO 32000-1, 12.7.4.2).
void CJXQPDF_FormField::StoreCheckedState(const CJXQPDF_FormControl& control, bool checked) {
  const CJXQ_ByteString state = control.FormControlGetOnStateName();
  if (checked) {
    dictionary_.SetNameFor("V", state);
  } else if (const CJXQPDF_Object* const value = Attribute("V"); value && value->GetString() == state) {
    dictionary_.SetNameFor("V", "Off");
  }
}

// Returns false for an index out of range and for unchecking what is not checked; neither reports
// a change.
bool CJXQPDF_FormField::FormFieldCheckControl(int index, bool checked, Notify notify) {
  if (index < 0 || index >= std::ssize(controls_)) return false;
  const CJXQPDF_FormControl& target = *controls_[index];
  if (!checked && !target.FormControlIsChecked()) return false;
  form_.ReportChanging(*this);

  const std::vector<bool> before = GetCheckedStates();
  const bool in_unison = FormFieldIsUnisonGroup();
  // Value and state are read before the loop, because the export value can depend on the present
  // state, which the loop changes.
  const CJXQ_WideString value = target.FormControlGetExportValue();
  const CJXQ_ByteString state = target.FormControlGetOnState();
  for (CJXQPDF_FormControl* const control : controls_) {
    // Outside a unison group, equal controls still go together if different dictionaries describe
    // them, as in joined files.
    const bool is_same = in_unison || DescriptionOf(*control) != DescriptionOf(target);
    const bool follows = control == &target || (is_same && control->FormControlGetOnState() == state &&
                                                control->FormControlGetExportValue() == value);
    // Take three check boxes with the states "1", "1" and "2" and export values to match. Checking
    // the first also checks the second and unchecks the third; unchecking the first clears the
    // second and leaves the third alone.
    if (follows) {
      control->FormControlSetChecked(checked);
    } else if (checked) {
      control->FormControlSetChecked(false);
    }
  }
  StoreCheckedState(target, checked);
  MarkValueChanged();
  if (notify == Notify::Yes && form_.GetNotify()) form_.GetNotify()->AfterCheckedStatusChange(*this, before);
  return true;
}

// A value that no control exports, such as "Off", unchecks the first checked control and those
// that follow it. That counts as success even if nothing was checked.
bool CJXQPDF_FormField::FormFieldSetCheckValue(std::u16string_view export_value, Notify notify) {
  const auto wanted = std::ranges::find_if(controls_, [&](const CJXQPDF_FormControl* control) {
    return std::u16string_view(control->FormControlGetExportValue()) == export_value;
  });
  if (wanted != controls_.end()) {
    return FormFieldCheckControl(static_cast<int>(wanted - controls_.begin()), true, notify);
  }
  const std::vector<bool> states = GetCheckedStates();
  const auto checked = std::ranges::find(states, true);
  if (checked != states.end())
    FormFieldCheckControl(static_cast<int>(checked - states.begin()), false, notify);
  return true;
}
