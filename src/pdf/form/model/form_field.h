#pragma once

// A field of a form: its value, its options, and the controls that show it.

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "base/byte_string.h"
#include "base/wide_string.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/form/model/field_type.h"
#include "pdf/form/model/form_notify.h"

class CJXQPDF_Font;

namespace pdf {

// Bits of "Ff". The same bit means different things in fields of different types.
namespace field_flag {
constexpr int kReadOnly = 0x1;
constexpr int kRequired = 0x2;
constexpr int kNoExport = 0x4;
constexpr int kMultiLine = 0x1000;  // of text
constexpr int kPassword = 0x2000;
constexpr int kFileSelect = 0x100000;
constexpr int kDoNotSpellCheck = 0x400000;  // also of combo boxes
constexpr int kDoNotScroll = 0x800000;
constexpr int kComb = 0x1000000;
constexpr int kRichText = 0x2000000;
constexpr int kNoToggleToOff = 0x4000;  // of buttons
constexpr int kRadio = 0x8000;
constexpr int kPushButton = 0x10000;
constexpr int kRadiosInUnison = 0x2000000;
constexpr int kCombo = 0x20000;  // of choices
constexpr int kEditable = 0x40000;
constexpr int kMultiSelect = 0x200000;
constexpr int kCommitOnSelection = 0x4000000;
}  // namespace field_flag

enum class WhichValue : bool { Present, Default };

struct RichText;
class FieldChange;

}  // namespace pdf

class CJXQPDF_FormField {
 public:
  CJXQPDF_FormField(CJXQPDF_InterForm& form, CJXQPDF_Dictionary& dictionary);

  CJXQPDF_InterForm& GetForm() const { return form_; }
  CJXQPDF_Dictionary& GetDict() const { return dictionary_; }
  const std::vector<CJXQPDF_FormControl*>& GetControls() const { return controls_; }
  int FormFieldIndexOfControl(const CJXQPDF_FormControl* control) const;  // -1 if it is another field's

  // Both are decided when the field is loaded, but for SetReadOnly.
  pdf::FieldType FormFieldGetPublicType() const { return type_; }
  int FormFieldGetFlags() const { return flags_; }
  bool HasFlag(int field_flag) const { return (flags_ & field_flag) != 0; }
  void SetReadOnly(bool on);
  bool IsCheckable() const { return pdf::IsCheckable(type_); }
  bool IsChoice() const { return type_ == pdf::FieldType::ComboBox || type_ == pdf::FieldType::ListBox; }
  bool IsPassword() const { return type_ == pdf::FieldType::Text && HasFlag(pdf::field_flag::kPassword); }
  // Returns whether controls of the same export value are checked together.
  bool FormFieldIsUnisonGroup() const;

  CJXQ_WideString FormFieldGetFullName() const;
  CJXQ_WideString FormFieldGetAlternateName() const;
  CJXQPDF_Dictionary* FormFieldGetAdditionalAction() const;
  int FormFieldGetMaxLen() const;  // 0: no limit

  // ---- The value ----

  // The value of check boxes and radio buttons is the export value of the first one that is checked, or
  // "Off"; that of a choice of several is the first.
  CJXQ_WideString FormFieldGetValue() const { return GetValueText(pdf::WhichValue::Present); }
  CJXQ_WideString FormFieldGetDefaultValue() const { return GetValueText(pdf::WhichValue::Default); }
  CJXQ_WideString FormFieldGetCheckedExportValue(pdf::WhichValue which = pdf::WhichValue::Present) const;

  // Returns false if the change was refused or the field cannot take the value: a list box takes only its
  // options. `cause` is handed on to AfterValueChange. In a list box that allows it, `clear_first` false adds
  // a choice.
  bool FormFieldSetValue(std::u16string_view value, pdf::Notify notify, int cause = 0,
                         bool clear_first = true);
  // The value with its looks, as "RV" has them. They are none of it if that says something else: then another
  // program has changed the value alone.
  pdf::RichText GetRichText() const;
  bool FormFieldSetRichText(std::u16string_view value, const pdf::RichText& rich, pdf::Notify notify);
  bool SetDefaultValue(std::u16string_view value, pdf::Notify notify);
  bool FormFieldSetCheckValue(std::u16string_view export_value, pdf::Notify notify);
  bool FormFieldCheckControl(int index, bool checked, pdf::Notify notify);
  bool FormFieldReset(pdf::Notify notify);

  // ---- Options of choices ----

  int FormFieldCountOptions() const;
  CJXQ_WideString FormFieldGetOptionExportValue(int index) const { return OptionText(index, 0); }
  CJXQ_WideString FormFieldGetOptionLabel(int index) const { return OptionText(index, 1); }
  int FormFieldFindOptionValue(std::u16string_view export_value, int start = 0) const;  // -1: none

  std::vector<int> FindOptionValues(std::span<const CJXQ_WideString> export_values) const;

  // The option of each chosen value, in their order; -1 for a value that is none.
  std::vector<int> GetSelection() const;
  int FormFieldCountSelectedItems() const { return static_cast<int>(GetSelection().size()); }
  int FormFieldGetSelectionAt(int index) const;
  // As "I" has it, which need not fit the value; -1 for none.
  int FormFieldGetSelectionIndexEntry(int index) const;
  bool FormFieldIsOptionSelected(int index) const;
  int FormFieldGetDefaultSelection() const;
  // Chooses exactly these; at most one unless the list box allows more. It is then scrolled to show them.
  bool SetSelection(std::vector<int> options, pdf::Notify notify) {
    return ChangeSelection(std::move(options), notify, /*keep_scrolled=*/false);
  }
  bool FormFieldSetOptionSelected(int index, bool selected, pdf::Notify notify);
  bool FormFieldClearSelection(pdf::Notify notify) { return SetSelection({}, notify); }

  int FormFieldGetTopIndex() const;  // the first option that a list box shows
  void FormFieldSetTopIndex(int index);

  void FormFieldRefreshWidgetAppearances();

 private:
  friend class CJXQPDF_InterForm;
  friend class pdf::FieldChange;

  CJXQPDF_Object* Attribute(std::string_view key) const { return GetFieldAttrInherited(&dictionary_, key); }
  CJXQ_WideString GetValueText(pdf::WhichValue which) const;
  CJXQ_WideString OptionText(int index, int part) const;
  CJXQPDF_Array* Options() const;

  void StoreText(std::string_view key, std::u16string_view text);
  void StoreRichText(const pdf::RichText& rich);
  void StoreSelection(const std::vector<int>& options);
  bool ChangeSelection(std::vector<int> options, pdf::Notify notify, bool keep_scrolled);
  void StoreCheckedState(const CJXQPDF_FormControl& control, bool checked);
  void MarkValueChanged();
  std::vector<bool> GetCheckedStates() const;

  CJXQPDF_InterForm& form_;
  CJXQPDF_Dictionary& dictionary_;
  std::vector<CJXQPDF_FormControl*> controls_;
  pdf::FieldType type_ = pdf::FieldType::Unknown;
  int flags_ = 0;
  CJXQ_WideString typed_password_;  // never saved
  bool has_typed_password_ = false;
};
