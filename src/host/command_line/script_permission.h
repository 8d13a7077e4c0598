#pragma once

#include "host/session/scripted_host.h"

namespace host {

// Lets the document's scripts run, for which the process goes on as its own child. A line on standard error
// tells when they are switched off, or when this computer has no script engine. A script that nothing else
// can stop is undone.
void AllowScripts(ScriptedHost& host);

// To be called now and then where much may have been done and nothing is under way, not even a lock: when a
// script must be undone, the program does again what came after.
void LeaveCopyOfProcess();

}  // namespace host
