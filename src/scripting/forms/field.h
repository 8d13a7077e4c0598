#pragma once

// A field as scripts see it, or all fields below a name. It is only the name: every member looks the fields
// up anew, so nothing happens to a script whose field is gone.

#include <concepts>
#include <initializer_list>
#include <ranges>
#include <string_view>
#include <utility>
#include <vector>

#include "pdf/form/model/field_type.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "scripting/engine/native_classes.h"
#include "scripting/forms/field_changes.h"

class CJS_Field final : public CJS_EmbedObj {
 public:
  explicit CJS_Field(CJS_Runtime& runtime);

  // Takes "order.total", or "order.total.1" for its second widget. False if there is no such field.
  bool BindToFieldName(std::u16string_view name);
  // Returns whether there is a field of the name, with that widget if one is meant.
  bool HasFields() const;

  // ---- Members, in field.cpp ----
  CJXQ_WideString GetName();
  std::u16string_view GetType();
  CJS_ScriptValue GetDoc();
  int GetDelay() { return delays_; }
  void SetDelay(const CJS_ScriptValue& value);
  CJS_ScriptValue GetArray(const scripting::Arguments& arguments);

  // ---- Looks, in field_appearance.cpp ----
  std::u16string_view GetAlignment();
  std::u16string_view GetBorderStyle();
  void SetBorderStyle(const CJS_ScriptValue& value);
  int GetDisplay();
  void SetDisplay(const CJS_ScriptValue& value);
  bool GetHidden();
  void SetHidden(const CJS_ScriptValue& value);
  bool GetPrint();
  void SetPrint(const CJS_ScriptValue& value);
  CJS_ScriptValue GetRect();
  void SetRect(const CJS_ScriptValue& value);
  CJS_ScriptValue GetPage();
  int GetLineWidth();
  void SetLineWidth(const CJS_ScriptValue& value);
  CJS_ScriptValue GetHighlight();
  int GetRotation();
  CJS_ScriptValue GetFillColor();
  CJS_ScriptValue GetStrokeColor();
  CJS_ScriptValue GetTextColor();
  void SetTextColor(const CJS_ScriptValue& value);
  CJXQ_WideString GetTextFont();
  void SetTextFont(const CJS_ScriptValue& value);
  int GetTextSize();
  std::u16string_view GetStyle();
  void SetUnappliedColor(const CJS_ScriptValue& value);

  // ---- Values, options and flags, in field_values.cpp ----
  CJS_ScriptValue GetValue();
  void SetValue(const CJS_ScriptValue& value);
  CJXQ_WideString GetValueAsString();
  CJXQ_WideString GetDefaultValue();
  CJS_ScriptValue GetExportValues();
  void SetExportValues(const CJS_ScriptValue& value);
  CJS_ScriptValue GetCurrentValueIndices();
  void SetCurrentValueIndices(const CJS_ScriptValue& value);
  int GetNumItems();
  CJXQ_WideString GetItemAt(const scripting::Arguments& arguments);
  int GetCalcOrderIndex();
  int GetCharLimit();
  CJXQ_WideString GetUserName();

  // ---- Buttons, focus, files and signatures, in field_buttons.cpp ----
  int GetButtonAlignX();
  int GetButtonAlignY();
  int GetButtonFitBounds();
  int GetButtonPosition();
  int GetButtonScaleHow();
  int GetButtonScaleWhen();
  CJXQ_WideString ButtonGetCaption(const scripting::Arguments& arguments);
  CJS_ScriptValue ButtonGetIcon(const scripting::Arguments& arguments);
  int ButtonImportIcon(const scripting::Arguments& arguments);
  void CheckThisBox(const scripting::Arguments& arguments);
  int IsBoxChecked(const scripting::Arguments& arguments);
  int IsDefaultChecked(const scripting::Arguments& arguments);
  int DefaultIsChecked(const scripting::Arguments& arguments);
  void SetFocus(const scripting::Arguments& arguments);
  void BrowseForFileToSubmit(const scripting::Arguments& arguments);
  int SignatureValidate(const scripting::Arguments& arguments);

  // Returns what is read of the first field, if it is of one of these types; no type stands for all.
  template <int kFlag, pdf::FieldType... kTypes>
  bool GetFlag() {
    return FirstField({kTypes...}).HasFlag(kFlag);
  }
  // The field stays as it is.
  void SetUnapplied(const CJS_ScriptValue&) { RequireChangeable(); }
  template <pdf::FieldType... kTypes>
  void SetUnappliedOf(const CJS_ScriptValue&) {
    RequireChangeable();
    FirstField({kTypes...});
  }

 private:
  CPDFSDK_FormFillDoc& Document() const;
  std::vector<CJXQPDF_FormField*> Fields() const;
  // These throw if there is none.
  CJXQPDF_FormField& FirstField(std::initializer_list<pdf::FieldType> types = {}) const;
  CJXQPDF_FormControl& ChosenControl(std::initializer_list<pdf::FieldType> types = {}) const;
  CJXQPDF_FormControl& ControlAt(CJXQPDF_FormField& field, int index) const;
  void RequireChangeable() const;

  // Changes the field at once, or when the delay ends.
  template <class Value>
  void Change(void (*apply)(CPDFSDK_FormFillDoc&, const scripting::FieldPlace&, Value),
              std::remove_cvref_t<Value> value) {
    static_assert(!std::ranges::view<std::remove_cvref_t<Value>>, "the text would be gone after a delay");
    ChangeNowOrLater(
        [apply, value = std::move(value)](CPDFSDK_FormFillDoc& document, const scripting::FieldPlace& place) {
          apply(document, place, value);
        });
  }
  void ChangeNowOrLater(std::function<void(CPDFSDK_FormFillDoc&, const scripting::FieldPlace&)> apply);

  scripting::FieldPlace place_;
  const bool is_changeable_;
  bool delays_ = false;
};

namespace scripting {

// An object for the name, whether or not there is such a field.
CJS_ScriptValue NewField(CJS_Runtime& runtime, std::u16string_view name);

}  // namespace scripting
