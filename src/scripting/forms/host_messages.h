#pragma once

// What scripts tell the user.

#include <string_view>

#include "pdf/sdk/form_host.h"

class CJS_Runtime;

namespace scripting {

// Returns the host's number for the button. What has the focus loses it first, unless its own value is the
// event that is being handled. Meanwhile timers stand still.
int ShowAlert(CJS_Runtime& runtime, std::u16string_view message, std::u16string_view title = {},
              pdf::MessageButtons buttons = pdf::MessageButtons::Ok,
              pdf::MessageIcon icon = pdf::MessageIcon::Status);

}  // namespace scripting
