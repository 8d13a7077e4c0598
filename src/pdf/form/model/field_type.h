#pragma once

#include <string_view>

#include "pdf/core/objects/fwd.h"

namespace pdf {

enum class FieldType {
  Unknown = 0,
  PushButton = 1,
  CheckBox = 2,
  RadioButton = 3,
  ComboBox = 4,
  ListBox = 5,
  Text = 6,
  Signature = 7,
};

// Returns whether scripts check, calculate and format the value, as of all that can be typed.
constexpr bool HasTypedValue(FieldType type) {
  return type == FieldType::Text || type == FieldType::ComboBox;
}
constexpr bool IsCheckable(FieldType type) {
  return type == FieldType::CheckBox || type == FieldType::RadioButton;
}
constexpr bool IsButton(FieldType type) { return type == FieldType::PushButton || IsCheckable(type); }

}  // namespace pdf

// The entry of the field or of its nearest ancestor that has one, resolved; else null.
CJXQPDF_Object* GetFieldAttrInherited(const CJXQPDF_Dictionary* field, std::string_view key);

pdf::FieldType FieldTypeOfDictionary(const CJXQPDF_Dictionary* field);
