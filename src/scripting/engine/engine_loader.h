#pragma once

#include <v8-forward.h>

namespace scripting {

// Starts the script engine, once for the process. False if this computer has none: its library is only looked
// for when this is first called, and nothing else may be called without it.
bool InitJSEngine();

void DisposeIsolate(v8::Isolate* isolate);

}  // namespace scripting
