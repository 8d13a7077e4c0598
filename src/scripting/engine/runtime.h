#pragma once

// Runs the scripts of one document.
//
//   CJS_Runtime runtime(environment, {.classes = kClasses});
//   runtime.Run(u"event.value = 2 * event.value", {.type = ..., .data = &data, .target = &field});

#include <v8-array-buffer.h>
#include <v8-context.h>
#include <v8-persistent-handle.h>
#include <v8-template.h>

#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "pdf/interaction/script_host.h"
#include "scripting/engine/event.h"
#include "scripting/engine/native_classes.h"
#include "scripting/engine/run_limits.h"

namespace pdf {
class FormEnvironment;
}

namespace scripting {

class ScriptScope;

struct RuntimeOptions {
  std::span<const NativeClass* const> classes = {};

  // What scripts may use. A document that goes beyond any of these gets no more of them.
  TimeLimits seconds = {};
  size_t heap_bytes = size_t{128} << 20;
  size_t buffer_bytes = size_t{64} << 20;

  std::function<void(std::u16string_view message)> on_error = {};
  // This is told once when a document's scripts are switched off.
  std::function<void(std::u16string_view message)> on_switched_off = {};
  // Some operations of the engine can't be interrupted. Called, from any thread, when only the end of the
  // process helps. In a few cases the engine ends it without asking.
  std::function<void()> on_stuck = {};
  // Is asked before each script that no other script has started. Here a host can leave a copy of its process
  // behind, against such an end. Scripts are switched off when it returns false.
  std::function<bool()> before_scripts = {};
};

}  // namespace scripting

class XFAJSContext;

class CJS_Runtime final : public pdf::ScriptRuntime {
 public:
  // The engine must have been started: see engine_loader.h.
  CJS_Runtime(pdf::FormEnvironment& environment, scripting::RuntimeOptions options);
  ~CJS_Runtime() override;

  // Refuses an event of a field that is being handled already.
  pdf::ScriptResult Run(std::u16string_view script, const pdf::ScriptEvent& event) override;
  void EnableMessageBox(bool enabled) override { is_message_box_enabled_ = enabled; }
  bool IsMessageBoxEnabled() const { return is_message_box_enabled_; }
  std::shared_ptr<pdf::ScriptContext> CreateContext() override;  // an XFAJSContext
  bool AccessGlobalValue(std::string_view name, pdf::ScriptValue& value) override;
  bool SetGlobalValue(std::string_view name, const pdf::ScriptValue& value) override;
  // Returns false once scripts are switched off, or are about to be: the engine then makes no objects either.
  bool MayRun() const { return !is_switched_off_ && !limits_->IsOut(); }
  // Returns whether a script can be compiled. It does not run.
  bool CheckScript(std::u16string_view script);

  pdf::FormEnvironment& GetEnvironment() const { return environment_; }
  // Returns the event of the innermost script that is running. Null outside scripts.
  CJS_EventHandler* GetEventHandler() const { return events_.empty() ? nullptr : events_.back(); }

  // Grows with each run.
  int GetRunCount() const { return run_count_; }

  // Returns whether the application is asking the user something. Timers pass over their scripts meanwhile.
  bool IsBlocking() const { return is_blocking_; }
  void SetBlocking(bool blocking) { is_blocking_ = blocking; }

  // Counts what the user is told while one event is handled. False when it is too much.
  bool MayTellMore();

  // ---- For native operations, inside a ScriptScope ----
  // A new object of a dynamic class. T is its native half.
  template <class T>
  T& NewObjectOfClass(const scripting::NativeClass& object_class) {
    return static_cast<T&>(NewObject(object_class));
  }
  // Objects go when scripts have dropped them, unless they are to stay.
  void KeepObject(CJS_EmbedObj& native, bool keep);
  CJS_ScriptValue GetGlobalThis() const;

  CJS_ScriptValue GetGlobalValue(std::u16string_view name) const;
  void SetGlobalValue(std::u16string_view name, const CJS_ScriptValue& value);

  v8::Isolate* GetIsolate() const { return isolate_; }
  v8::Local<v8::Context> GetScriptContext() const;

  bool IsNativeObject(v8::Local<v8::Value> value) const;

 private:
  friend class XFAJSContext;

  v8::Local<v8::Context> MakeContext(std::span<const scripting::NativeClass* const> classes);
  v8::Local<v8::FunctionTemplate> DefineClass(const scripting::NativeClass& object_class);
  void AddMembers(const scripting::NativeClass& object_class, v8::Local<v8::ObjectTemplate> instance,
                  v8::Local<v8::Signature> signature);
  v8::Local<v8::Object> MakeInstance(const scripting::NativeClass& object_class);
  CJS_EmbedObj* BindObject(v8::Local<v8::Object> object, const scripting::NativeClass& object_class);
  CJS_EmbedObj& NewObject(const scripting::NativeClass& object_class);
  // Runs a script's code, which returns whether it has ended well, within the limits. Inside a ScriptScope.
  pdf::ScriptResult RunWithinLimits(CJS_EventHandler& handler, const std::function<bool()>& code);
  pdf::ScriptResult SwitchOff(std::u16string_view message);

  pdf::FormEnvironment& environment_;
  const scripting::RuntimeOptions options_;
  const std::unique_ptr<v8::ArrayBuffer::Allocator> buffers_;
  v8::Isolate* isolate_ = nullptr;
  std::unique_ptr<scripting::RunLimits> limits_;
  v8::Global<v8::FunctionTemplate> native_template_;
  std::map<const scripting::NativeClass*, v8::Global<v8::FunctionTemplate>> templates_;
  v8::Global<v8::Context> context_;
  std::vector<std::weak_ptr<XFAJSContext>> xfa_contexts_;
  std::unordered_map<CJS_EmbedObj*, std::unique_ptr<CJS_EmbedObj>> objects_;
  std::vector<CJS_EmbedObj*> collected_;   // their script objects are gone
  std::vector<CJS_EventHandler*> events_;  // the innermost last
  int run_count_ = 0;
  uint64_t message_event_ = 0;
  int messages_ = 0;  // while it was handled
  bool is_blocking_ = false;
  bool is_message_box_enabled_ = true;
  bool is_switched_off_ = false;
};
