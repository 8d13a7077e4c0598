#pragma once

#include <string_view>

#include "host/command_line/event_reader.h"

namespace host {

// For events that change what pages show; null for any other name.
ReadStep FindPageEditEvent(std::string_view name);

}  // namespace host
