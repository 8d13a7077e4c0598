#pragma once

#include <v8-context.h>
#include <v8-isolate.h>
#include <v8-local-handle.h>
#include <v8-locker.h>

class CJS_Runtime;
class XFAJSContext;

namespace scripting {

// The only way into the script engine. An isolate that was locked once must always be locked. Scopes may lie
// inside each other; what scripts call is inside one.
class [[nodiscard]] ScriptScope {
 public:
  explicit ScriptScope(const CJS_Runtime& runtime);
  explicit ScriptScope(const XFAJSContext& context);  // whose runtime must still live

 private:
  v8::Locker lock_;
  v8::Isolate::Scope isolate_;
  v8::HandleScope handles_;
  v8::Context::Scope context_;
};

}  // namespace scripting
