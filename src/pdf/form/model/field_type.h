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

}  // namespace pdf

// The entry of the field or of its nearest ancestor that has one, resolved; else null.
CJXQPDF_Object* GetFieldAttrInherited(const CJXQPDF_Dictionary* field, std::string_view key);

pdf::FieldType FieldTypeOfDictionary(const CJXQPDF_Dictionary* field);
