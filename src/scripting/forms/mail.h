#pragma once

#include "pdf/sdk/form_host.h"

class CJS_Runtime;

namespace scripting {

// The application asks its user first. Meanwhile timers stand still.
void SendMail(CJS_Runtime& runtime, const pdf::MailRequest& request);

}  // namespace scripting
