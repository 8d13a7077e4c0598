#pragma once

// The scripts of a form, run by the engine of its document's own scripts:
//
//   XfaDocument form(&host, {.scripts = [&](XfaDocument& form) { return CreateScriptContext(form, runtime);
//   }});

#include <memory>

#include "pdf/interaction/script_host.h"
#include "xfa/script/script_context.h"

// Returns null if the runtime has no engine. The runtime may end earlier than the form, which then has no
// scripts.
std::unique_ptr<IXFA_ScriptContext> CreateScriptContext(XfaDocument& document, pdf::ScriptRuntime& runtime);
