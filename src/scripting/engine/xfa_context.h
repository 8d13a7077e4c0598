#pragma once

// Scripts of an XFA form. They run in the engine of the document's own scripts, under the same limits, and
// may hold the document's objects, but have global names of their own.
//
//   const auto context = std::dynamic_pointer_cast<XFAJSContext>(runtime.CreateContext());
//   context->Start(kClasses);
//   const scripting::ScriptScope scope(*context);
//   context->ExecuteScript(u"this.rawValue = 2", field);

#include <v8-context.h>
#include <v8-persistent-handle.h>

#include "scripting/engine/runtime.h"

// Lasts as long as the scope in which it was filled.
struct XFAJSValue final : pdf::ScriptValue {
  CJS_ScriptValue value;
};

class XFAJSContext final : public pdf::ScriptContext {
 public:
  explicit XFAJSContext(CJS_Runtime& runtime) : runtime_(&runtime) {}

  // Returns null once the runtime has gone: nothing can be run then.
  CJS_Runtime* GetRuntime() const { return runtime_; }

  // Must be called first of all. One of the classes must be global.
  void Start(std::span<const scripting::NativeClass* const> classes);

  struct Outcome {
    pdf::ScriptResult result = {};
    CJS_ScriptValue value = {};  // of the last statement
  };
  // Both must be called inside a ScriptScope of this context. With a `this_value`, variables that the script
  // declares are its own; without one they are global. What may run further scripts, such as turning the
  // value into a text, has to be done in `use_value`, to which the limits apply too.
  Outcome ExecuteScript(std::u16string_view script, const CJS_ScriptValue& this_value = {},
                        const std::function<void(const CJS_ScriptValue& value)>& use_value = {});
  // While a field is typed into, messages of its scripts leave the user there.
  void SetTyping(bool is_typing) { is_typing_ = is_typing; }
  CJS_ScriptValue GetGlobalObject() const;
  // Returns the same function each time. The callback gets `data` as a v8::External.
  CJS_ScriptValue GetFunction(v8::FunctionCallback callback, const void* data);

 private:
  friend class CJS_Runtime;
  friend class scripting::ScriptScope;
  void Close();

  CJS_Runtime* runtime_;
  v8::Global<v8::Context> context_;
  v8::Global<v8::Function> run_for_this_;
  std::map<const void*, v8::Global<v8::Function>> functions_;
  bool is_typing_ = false;
};
