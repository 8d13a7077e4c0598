#include "pdf/form/model/field_type.h"

#include "pdf/core/objects/object.h"

namespace {

constexpr int kAncestorsAsked = 32;

// Bits of "Ff".
constexpr int kRadio = 0x8000;
constexpr int kPushButton = 0x10000;
constexpr int kCombo = 0x20000;

}  // namespace

CJXQPDF_Object* GetFieldAttrInherited(const CJXQPDF_Dictionary* field, std::string_view key) {
  for (int depth = 0; field && depth <= kAncestorsAsked; ++depth, field = field->GetDictFor("Parent")) {
    if (CJXQPDF_Object* value = field->GetDirectObjectFor(key)) return value;
  }
  return nullptr;
}

pdf::FieldType FieldTypeOfDictionary(const CJXQPDF_Dictionary* field) {
  using enum pdf::FieldType;
  const CJXQPDF_Object* type_entry = GetFieldAttrInherited(field, "FT");
  if (!type_entry) return Unknown;
  const std::string_view type = type_entry->GetConstString();
  const CJXQPDF_Object* flags_entry = GetFieldAttrInherited(field, "Ff");
  const int flags = flags_entry ? flags_entry->GetInteger() : 0;

  if (type == "Btn") return flags & kPushButton ? PushButton : flags & kRadio ? RadioButton : CheckBox;
  if (type == "Ch") return flags & kCombo ? ComboBox : ListBox;
  if (type == "Tx") return Text;
  return type == "Sig" ? Signature : Unknown;
}
