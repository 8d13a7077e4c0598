#pragma once

// Gives a widget a new full name. That may move it within the tree of fields, part it from the other widgets
// of its field, or make it one more widget of another field.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "editors/form_fields/field_widget.h"

namespace editors {

// Returns the name without blanks and dots at either end, and without empty parts. Nothing if no name is
// left.
std::optional<std::u16string> NormalizeFieldName(std::u16string_view name);

// What stands in the way of a name.
enum class NameCheck { Free, SameField, JoinsField, Conflict };
NameCheck CheckNewName(const FieldWidget& widget, std::u16string_view name);

// Returns false, and changes nothing, if the name is taken by a field of another type or by a group of
// fields.
bool RenameField(const FieldWidget& widget, std::u16string_view name);

}  // namespace editors
