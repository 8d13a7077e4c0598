/*
 * Gives forms a script context of their own inside the isolate of a CJS_Runtime. Start makes the
 * context, lets it share objects with the document's, and runs the startup script before the
 * form's. ExecuteScript then runs scripts under the runtime's limits and returns their value with
 * the result. Close lets go of the handles and the runtime, after which ExecuteScript returns an
 * empty outcome.
 */
#include "scripting/engine/xfa_context.h"

#include <v8-external.h>
#include <v8-function.h>
#include <v8-script.h>

#include "scripting/engine/scope.h"

namespace {

// Forms expect what some browsers once had: String.substr("abcd", 1, 2). What they print is dropped.
constexpr char16_t kStartupScript[] =
    uR"((function () {
  "use strict";
  const statics = {String: ["substr", "toUpperCase"]};
  for (const name of Object.keys(statics)) {
    const type = globalThis[name];
    for (const method of statics[name]) {
      if (!type || type[method]) continue;
      const own = type.prototype[method];
      Object.defineProperty(type, method, {writable: true, value: function (first) {
        if (!arguments.length) {
          throw new TypeError("missing argument 0 when calling function " + name + "." + method);
        }
        return own.apply(first, Array.prototype.slice.call(arguments, 1));
      }});
    }
  }
  console.show = function () {};
  console.println = function () { this.log.apply(this, arguments); };
  Object.defineProperty(globalThis, Symbol.toStringTag, {value: "global", configurable: true});
}()))";

}  // namespace

// The members are set up in the order of their declaration: the context's handle can be fetched
// only once the isolate is locked and a handle scope is open.
scripting::ScriptScope::ScriptScope(const XFAJSContext& context)
    : lock_(context.GetRuntime()->GetIsolate()),
      isolate_(context.GetRuntime()->GetIsolate()),
      handles_(context.GetRuntime()->GetIsolate()),
      context_(context.context_.Get(context.GetRuntime()->GetIsolate())) {}

void XFAJSContext::Start(std::span<const scripting::NativeClass* const> classes) {
  if (!runtime_) return;
  v8::Isolate* const isolate = runtime_->GetIsolate();
  {
    // Enters the document's context, as this one does not exist yet. The second scope below enters
    // the new one.
    const scripting::ScriptScope scope(*runtime_);
    const v8::Local<v8::Context> context = runtime_->MakeContext(classes);
    // Only so may both worlds hold each other's objects.
    context->SetSecurityToken(runtime_->GetScriptContext()->GetSecurityToken());
    context_.Reset(isolate, context);
  }
  const scripting::ScriptScope scope(*this);
  // A form may have fields of these names. All others get the document's.
  for (const char16_t* const name : {u"Number", u"Date"}) GetGlobalObject().DeleteProperty(name);
  ExecuteScript(kStartupScript);
  // A direct eval in a function runs the text with the function's `this`. A var in such a text
  // stays local to the call, whereas a script run without `this_value` makes it global. If no
  // function results, run_for_this_ stays empty and ExecuteScript runs scripts for the global
  // object.
  const CJS_ScriptValue run = ExecuteScript(u"(function () { return eval(arguments[0]); })").value;
  if (run.IsFunction()) run_for_this_.Reset(isolate, run.GetHandle().As<v8::Function>());
}

void XFAJSContext::Close() {
  context_.Reset();
  run_for_this_.Reset();
  functions_.clear();
  runtime_ = nullptr;
}

CJS_ScriptValue XFAJSContext::GetGlobalObject() const {
  return v8::Local<v8::Value>(context_.Get(runtime_->GetIsolate())->Global());
}

CJS_ScriptValue XFAJSContext::GetFunction(v8::FunctionCallback callback, const void* data) {
  v8::Isolate* const isolate = runtime_->GetIsolate();
  // Functions are found by `data` alone, so a script gets the same function each time, and one
  // pointer must go with one callback. What it points to must last as long as the function can be
  // called. After a failure the entry stays empty and the next call tries again.
  v8::Global<v8::Function>& function = functions_[data];
  if (function.IsEmpty()) {
    const auto external = v8::External::New(isolate, const_cast<void*>(data));
    v8::Local<v8::Function> made;
    if (!v8::Function::New(context_.Get(isolate), callback, external).ToLocal(&made)) return {};
    function.Reset(isolate, made);
  }
  return v8::Local<v8::Value>(function.Get(isolate));
}

XFAJSContext::Outcome XFAJSContext::ExecuteScript(
    std::u16string_view script, const CJS_ScriptValue& this_value,
    const std::function<void(const CJS_ScriptValue& value)>& use_value) {
  if (!runtime_ || context_.IsEmpty()) return {};
  v8::Isolate* const isolate = runtime_->GetIsolate();
  const v8::Local<v8::Context> context = context_.Get(isolate);
  const v8::Local<v8::Value> text = CJS_ScriptValue(script).GetHandle();
  CJS_EventHandler handler({.type = pdf::ScriptEventType::ExternalExec});
  if (is_typing_) handler.KeepFocus();
  Outcome outcome;
  outcome.result = runtime_->RunWithinLimits(handler, [&] {
    v8::MaybeLocal<v8::Value> value;
    v8::Local<v8::Script> compiled;
    if (!this_value.IsUndefined() && !run_for_this_.IsEmpty()) {
      v8::Local<v8::Value> argument = text;
      value = run_for_this_.Get(isolate)->Call(context, this_value.GetHandle(), 1, &argument);
    } else if (v8::Script::Compile(context, text.As<v8::String>()).ToLocal(&compiled)) {
      value = compiled->Run(context);
    }
    // Empty when the script did not compile or has thrown.
    if (value.IsEmpty()) return false;
    outcome.value = value.ToLocalChecked();
    if (!use_value) return true;
    // Runs within the limits because reading the value may call the script's own toString. A text
    // that is too long becomes an exception of the script, so the run ends as failed. As
    // outcome.value is set by then, callers must go by outcome.result.
    try {
      use_value(outcome.value);
    } catch (const scripting::TextTooLong&) {
      isolate->ThrowException(
          CJS_ScriptValue(scripting::JSGetMessage(scripting::MessageId::ValueTooLong)).GetHandle());
      return false;
    }
    return true;
  });
  return outcome;
}
