#pragma once

#include "host/session/scripted_host.h"

namespace host {

// Lets the document's scripts run, for which the process goes on as its own child. A line on standard error
// tells when they are switched off, or when this computer has no script engine. A script that nothing else
// can stop ends the program with status 1.
void AllowScripts(ScriptedHost& host);

}  // namespace host
