#pragma once

#include <optional>
#include <string_view>

#include "scripting/engine/values.h"
#include "scripting/formats/wall_time.h"

class CJS_Runtime;

namespace scripting {

// Returns what the script language itself makes of a text. Nothing if it is no date.
std::optional<WallTime> ScriptDateParse(const CJS_Runtime& runtime, std::u16string_view text);

// A date as scripts know it: a number. Null for nothing.
CJS_ScriptValue ScriptDateValue(std::optional<WallTime> time);

}  // namespace scripting
