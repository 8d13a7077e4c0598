/*
 * Reads PDF form fields as plain text and words the failure for a field name that no PDF field
 * bears. StoredValue looks up the value and hands each object to TextOf; FailForField does not
 * return, and asks the XFA form only when the host has no form pages.
 */
#include "host/command_line/form_values.h"

#include "base/utf8.h"
#include "host/command_line/arguments.h"
#include "host/session/scripted_host.h"
#include "pdf/core/objects/object.h"
#include "pdf/form/model/form_field.h"
#include "xfa/application/read_form.h"

namespace host {

std::string_view FieldTypeName(const CJXQPDF_FormField& field) {
  switch (field.FormFieldGetPublicType()) {
    case pdf::FieldType::PushButton:
      return "button";
    case pdf::FieldType::CheckBox:
      return "checkbox";
    case pdf::FieldType::RadioButton:
      return "radio";
    case pdf::FieldType::ComboBox:
      return "combo";
    case pdf::FieldType::ListBox:
      return "list";
    case pdf::FieldType::Text:
      return "text";
    case pdf::FieldType::Signature:
      return "signature";
    case pdf::FieldType::Unknown:
      break;
  }
  return "unknown";
}

CJXQ_WideString TextOf(const CJXQPDF_Object& object) {
  if (object.IsName()) {
    const std::string_view name = object.GetConstString();
    // A name that is not valid UTF-8 falls through to GetUnicodeText below.
    if (base::IsValidUtf8(name)) return CJXQ_WideString::FromUTF8(name);
  }
  return object.IsNumber() ? CJXQ_WideString::FromLatin1(object.GetString()) : object.GetUnicodeText();
}

std::vector<CJXQ_WideString> StoredValue(const CJXQPDF_FormField& field) {
  const pdf::FieldType type = field.FormFieldGetPublicType();
  if (type == pdf::FieldType::PushButton || type == pdf::FieldType::Signature) return {};
  // The entry may stand on a parent field, so a lookup in the field's own dictionary alone would
  // miss it.
  const CJXQPDF_Object* const value = GetFieldAttrInherited(&field.GetDict(), "V");
  std::vector<CJXQ_WideString> texts;
  if (const CJXQPDF_Array* const several = ToArray(value)) {
    for (size_t i = 0; i < several->size(); ++i) {
      const CJXQPDF_Object* const text = several->GetDirectObjectAt(i);
      // Entries without an object are left out, so the result can be shorter than the array.
      if (text) texts.push_back(TextOf(*text));
    }
  } else if (value) {
    texts.push_back(TextOf(*value));
  }
  // A checkable field without a value, or with one empty text, reads as "Off"; a text field in
  // that state keeps what was read.
  const bool is_empty = texts.empty() || (texts.size() == 1 && texts[0].empty());
  if (is_empty && field.IsCheckable()) return {u"Off"};
  return texts;
}

void FailForField(ScriptedHost& host, const std::string& full_name, const std::string& message) {
  xfa::ReadForm* const form = host.HasFormPages() ? nullptr : host.OpenForm();
  if (!form || !form->FindField(CJXQ_WideString::FromUTF8(full_name))) throw Failure(message);
  throw Failure(
      "field \"" + full_name +
      "\" cannot be filled: no PDF field shows it, and the document does not ask for the XFA form's own "
      "pages (\"NeedsRendering\")");
}

}  // namespace host
