#pragma once

// A form as its fields and fill verbs read and write it.

#include <string>
#include <string_view>
#include <vector>

#include "base/wide_string.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/form/model/fwd.h"

namespace host {

class ScriptedHost;

std::string_view FieldTypeName(const CJXQPDF_FormField& field);

// The stored value: none, one, or the choices of a list. Of check boxes and radio buttons the name of their
// state.
std::vector<CJXQ_WideString> StoredValue(const CJXQPDF_FormField& field);

// A string, name, number or stream as text. Names are UTF-8, if they can be.
CJXQ_WideString TextOf(const CJXQPDF_Object& object);

// Throws the Failure of a field that was not found: `message`, unless the XFA form has the field and only
// lacks a place for it.
[[noreturn]] void FailForField(ScriptedHost& host, const std::string& full_name, const std::string& message);

}  // namespace host
