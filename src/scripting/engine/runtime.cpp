/*
 * Embeds the V8 engine: builds an isolate and a context from tables of native classes, ties script
 * objects to their C++ halves, and runs scripts within limits of time and memory. Each object made
 * from a class template has one internal field with a pointer to its native half, which callbacks
 * read through FindNative, while objects_ owns that half. A run goes from Run to RunWithinLimits,
 * which keeps the stack of running events, starts and stops the limits and turns the outcome into
 * a ScriptResult. Once a limit is exceeded, SwitchOff makes later runs return at once. Work with
 * handles needs an open ScriptScope.
 */
#include "scripting/engine/runtime.h"

#include <v8-array-buffer.h>
#include <v8-exception.h>
#include <v8-isolate.h>
#include <v8-message.h>
#include <v8-primitive.h>
#include <v8-script.h>

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "base/scope_exit.h"
#include "pdf/interaction/event_number.h"
#include "pdf/interaction/event_scope.h"
#include "scripting/engine/array_buffers.h"
#include "scripting/engine/engine_loader.h"
#include "scripting/engine/messages.h"
#include "scripting/engine/run_limits.h"
#include "scripting/engine/scope.h"
#include "scripting/engine/xfa_context.h"

using scripting::JSGetMessage;
using scripting::MessageId;
using scripting::NativeClass;

namespace scripting {
namespace {

constexpr uint32_t kRuntimeSlot = 0;  // of the isolate
constexpr int kNativeField = 0;       // of a script object

v8::Local<v8::String> StringOf(std::u16string_view text) {
  return CJS_ScriptValue(text).GetHandle().As<v8::String>();
}

// ToLocalChecked ends the process if the string can't be made, so this is for the short names of
// class tables and not for text from a document.
v8::Local<v8::String> NameOf(v8::Isolate* isolate, const char* name) {
  return v8::String::NewFromUtf8(isolate, name, v8::NewStringType::kInternalized).ToLocalChecked();
}

// "[ Line: 00003 { event.value = x } ] : ReferenceError: x is not defined"
CJXQ_WideString DescribeError(v8::Local<v8::Context> context, const v8::TryCatch& caught) {
  const CJXQ_WideString text = CJS_ScriptValue(caught.Exception()).ToMessageText();
  const v8::Local<v8::Message> message = caught.Message();
  // Without a message there is no line or source to show, so the bare text of the exception has to
  // do.
  if (message.IsEmpty()) return text;
  const CJXQ_WideString source =
      CJS_ScriptValue(
          v8::Local<v8::Value>(message->GetSourceLine(context).FromMaybe(v8::Local<v8::String>())))
          .ToMessageText();
  return CJXQ_WideString::Format(u"[ Line: %05d { %s } ] : %s", message->GetLineNumber(context).FromMaybe(0),
                                 source.c_str(), text.c_str());
}

// `new app.constructor()`. Of a dynamic class this makes an object that does nothing.
void ConstructFromScript(const v8::FunctionCallbackInfo<v8::Value>& info) {
  // The data is the flag that DefineClass stored: true for ObjectKind::Dynamic. The field is set
  // to null so that FindNative finds no native half, and CallNative then returns an empty value
  // instead of calling a member function.
  if (info.IsConstructCall() && info.Data()->IsTrue()) {
    info.This()->SetAlignedPointerInInternalField(kNativeField, nullptr);
    return;
  }
  info.GetIsolate()->ThrowException(
      StringOf(info.IsConstructCall() ? u"not a dynamic object" : u"illegal constructor"));
}

// ---- Objects whose properties are made by scripts ----

CJXQ_WideString TextOfName(v8::Local<v8::Name> name) {
  return CJS_ScriptValue(v8::Local<v8::Value>(name)).ToWideString();
}

// For a holder with no native half, or one of another type, the function isn't called and no
// return value is set. The engine then goes on as if there were no handler.
template <class Function, class Info>
void WithNamedProperties(const Info& info, const Function& function) {
  auto* const object = dynamic_cast<CJS_NamedPropertiesObj*>(FindNative(info.Holder()));
  if (object) GuardNativeCall(info.GetIsolate(), info.Data(), [&] { function(*object); });
}

// There are three outcomes: no value lets the engine look the name up itself, an empty handle
// answers undefined and ends the lookup, and anything else is the answer.
void GetNamedProperty(v8::Local<v8::Name> name, const v8::PropertyCallbackInfo<v8::Value>& info) {
  WithNamedProperties(info, [&](CJS_NamedPropertiesObj& object) {
    const std::optional<CJS_ScriptValue> value = object.GetNamed(TextOfName(name));
    if (!value) return;
    if (value->GetHandle().IsEmpty()) {
      info.GetReturnValue().SetUndefined();
    } else {
      info.GetReturnValue().Set(value->GetHandle());
    }
  });
}

void SetNamedProperty(v8::Local<v8::Name> name, v8::Local<v8::Value> value,
                      const v8::PropertyCallbackInfo<v8::Value>& info) {
  WithNamedProperties(info, [&](CJS_NamedPropertiesObj& object) {
    // Setting a return value tells the engine that the assignment is done. If SetNamed returns
    // false, the engine stores the property in its ordinary way.
    if (object.SetNamed(TextOfName(name), value)) info.GetReturnValue().Set(value);
  });
}

// A name whose value is undefined counts as absent, for queries as well as for deletion.
bool HasNamedProperty(CJS_NamedPropertiesObj& object, v8::Local<v8::Name> name) {
  const std::optional<CJS_ScriptValue> value = object.GetNamed(TextOfName(name));
  return value && !value->IsUndefined();
}

// Without it the engine takes every name for one that exists.
void QueryNamedProperty(v8::Local<v8::Name> name, const v8::PropertyCallbackInfo<v8::Integer>& info) {
  WithNamedProperties(info, [&](CJS_NamedPropertiesObj& object) {
    // The answer is a set of attributes, not a yes or no: DontDelete alone describes a property
    // that is writable and enumerable. With no answer, the engine searches the object itself.
    if (HasNamedProperty(object, name)) info.GetReturnValue().Set(v8::DontDelete);
  });
}

// True means the name was deleted and false that it exists but stays. If the native object doesn't
// know the name, nothing is answered and the engine deletes its own property, if there is one.
void DeleteNamedProperty(v8::Local<v8::Name> name, const v8::PropertyCallbackInfo<v8::Boolean>& info) {
  WithNamedProperties(info, [&](CJS_NamedPropertiesObj& object) {
    if (object.DeleteNamed(TextOfName(name))) {
      info.GetReturnValue().Set(true);
    } else if (HasNamedProperty(object, name)) {
      info.GetReturnValue().Set(false);
    }
  });
}

void ListNamedProperties(const v8::PropertyCallbackInfo<v8::Array>& info) {
  WithNamedProperties(info, [&](CJS_NamedPropertiesObj& object) {
    std::vector<CJS_ScriptValue> names;
    for (const std::u16string& name : object.ListNames()) names.emplace_back(name);
    info.GetReturnValue().Set(CJS_ScriptValue(names).GetHandle().As<v8::Array>());
  });
}

}  // namespace

// Each step needs those before it: the isolate is locked, then entered, then gets a handle scope,
// and only then can GetScriptContext make the local handle of the context to enter. Destruction
// goes the other way.
ScriptScope::ScriptScope(const CJS_Runtime& runtime)
    : lock_(runtime.GetIsolate()),
      isolate_(runtime.GetIsolate()),
      handles_(runtime.GetIsolate()),
      context_(runtime.GetScriptContext()) {}

CJS_Runtime& CurrentRuntime(v8::Isolate* isolate) {
  return *static_cast<CJS_Runtime*>(isolate->GetData(kRuntimeSlot));
}

// The type is checked first because an object of another origin may have no internal field to
// read. The result is also null for classes without a create function and for objects that a
// script constructed.
CJS_EmbedObj* FindNative(v8::Local<v8::Object> holder) {
  if (!CurrentRuntime(holder->GetIsolate()).IsNativeObject(holder)) return nullptr;
  return static_cast<CJS_EmbedObj*>(holder->GetAlignedPointerFromInternalField(kNativeField));
}

// The member is the data string that AddMembers attached, so a failure in "value" of the class
// "event" reads "event.value: " and the text. The exception is only scheduled here; the script
// sees it when the native callback returns.
void ThrowMemberError(v8::Isolate* isolate, v8::Local<v8::Value> member, std::u16string_view text) {
  isolate->ThrowException(StringOf(CJS_ScriptValue(member).ToWideString() + u": " + CJXQ_WideString(text)));
}

void RefuseToSet(v8::Local<v8::Name>, v8::Local<v8::Value>, const v8::PropertyCallbackInfo<void>& info) {
  ThrowMemberError(info.GetIsolate(), info.Data(), {});
}

void DoNothing(CJS_Runtime&, const Arguments&) {}
CJS_ScriptValue ReadNothing(CJS_Runtime&) { return {}; }
void IgnoreValue(CJS_Runtime&, const CJS_ScriptValue&) {}

}  // namespace scripting

CJS_ScriptValue CJS_EmbedObj::GetScriptObject() const {
  return v8::Local<v8::Value>(object_.Get(runtime_.GetIsolate()));
}

// ---- Life ----

CJS_Runtime::CJS_Runtime(pdf::FormEnvironment& environment, scripting::RuntimeOptions options)
    : environment_(environment),
      options_(std::move(options)),
      buffers_(scripting::MakeBufferAllocator(options_.buffer_bytes)) {
  v8::Isolate::CreateParams parameters;
  // The isolate gets a bare pointer, so buffers_ must live until the isolate is disposed of.
  parameters.array_buffer_allocator = buffers_.get();
  parameters.constraints.ConfigureDefaultsFromHeapSize(0, options_.heap_bytes);
  parameters.allow_atomics_wait = false;  // nobody could wake a script that waits
  isolate_ = v8::Isolate::New(parameters);
  // Must come before any object is made, since CurrentRuntime and with it FindNative read this
  // slot.
  isolate_->SetData(scripting::kRuntimeSlot, this);
  // The handler is a plain function pointer and can't capture this, so it finds the runtime
  // through the isolate.
  isolate_->SetFatalErrorHandler([](const char*, const char*) {
    const CJS_Runtime& runtime = scripting::CurrentRuntime(v8::Isolate::GetCurrent());
    if (runtime.options_.on_stuck) runtime.options_.on_stuck();
  });
  limits_ = std::make_unique<scripting::RunLimits>(isolate_, options_.seconds, options_.on_stuck);

  // A ScriptScope can't be used yet, as it would enter context_, which is only made below.
  const v8::Locker lock(isolate_);
  const v8::Isolate::Scope isolate(isolate_);
  const v8::HandleScope handles(isolate_);
  context_.Reset(isolate_, MakeContext(options_.classes));
}

CJS_Runtime::~CJS_Runtime() {
  {
    // Everything that holds handles must be let go while the isolate still exists and is locked.
    // The block ends the scope before the isolate is disposed of.
    const scripting::ScriptScope scope(*this);
    // Others may own these contexts and keep them longer than the runtime, so the living ones are
    // closed rather than destroyed.
    for (const std::weak_ptr<XFAJSContext>& context : xfa_contexts_) {
      if (const std::shared_ptr<XFAJSContext> living = context.lock()) living->Close();
    }
    objects_.clear();
    templates_.clear();
    native_template_.Reset();
    context_.Reset();
  }
  // Goes before the isolate, because dropping the limits removes their heap callback from it.
  scripting::RunLimits::Drop(std::move(limits_));
  scripting::DisposeIsolate(isolate_);
}

v8::Local<v8::Context> CJS_Runtime::MakeContext(std::span<const NativeClass* const> classes) {
  // The common base of all class templates. IsNativeObject tests against it, so it is made once
  // and kept.
  if (native_template_.IsEmpty()) native_template_.Reset(isolate_, v8::FunctionTemplate::New(isolate_));

  // The global object first: functions without a class are added to it.
  const auto document = std::ranges::find(classes, scripting::ObjectKind::Global, &NativeClass::kind);
  v8::Local<v8::ObjectTemplate> global = v8::ObjectTemplate::New(isolate_);
  if (document != classes.end()) global = DefineClass(**document)->InstanceTemplate();
  // All templates must be complete before the context is made: the global object is built from one
  // of them, and MakeInstance expects to find the others in templates_. The empty signature marks
  // members that belong to no class.
  for (const NativeClass* const object_class : classes) {
    if (object_class->kind == scripting::ObjectKind::Functions) AddMembers(*object_class, global, {});
    if (object_class->kind == scripting::ObjectKind::Static) DefineClass(*object_class);
    if (object_class->kind == scripting::ObjectKind::Dynamic) DefineClass(*object_class);
  }

  const v8::Local<v8::Context> context = v8::Context::New(isolate_, nullptr, global);
  const v8::Context::Scope in_context(context);
  const v8::Local<v8::Object> global_this = context->Global();
  if (document != classes.end()) {
    // Called once although two objects get the pointer, since a second call would create a second
    // native half.
    CJS_EmbedObj* const native = BindObject(global_this, **document);
    // Scripts see a stand-in for the global object, which lies behind it.
    global_this->GetPrototype().As<v8::Object>()->SetAlignedPointerInInternalField(scripting::kNativeField,
                                                                                   native);
  }
  for (const NativeClass* const object_class : classes) {
    for (const scripting::ClassMember& member : object_class->members) {
      // Arrays are defined here because a template accepts only primitive values and other
      // templates. AddMembers passes over them.
      if (member.texts.empty()) continue;
      const std::vector<CJS_ScriptValue> texts(member.texts.begin(), member.texts.end());
      const v8::Local<v8::String> name = scripting::NameOf(isolate_, member.name);
      global_this->DefineOwnProperty(context, name, CJS_ScriptValue(texts).GetHandle(), v8::ReadOnly).Check();
    }
    if (object_class->kind != scripting::ObjectKind::Static) continue;
    const v8::Local<v8::Object> object = MakeInstance(*object_class);
    BindObject(object, *object_class);
    global_this->Set(context, scripting::NameOf(isolate_, object_class->name), object).Check();
  }
  return context;
}

// ---- Classes and objects ----

v8::Local<v8::FunctionTemplate> CJS_Runtime::DefineClass(const NativeClass& object_class) {
  // The key is the address of the table, so a NativeClass must stay in place as long as the
  // runtime lives, and a copy of it would count as another class.
  if (const auto known = templates_.find(&object_class); known != templates_.end())
    return known->second.Get(isolate_);
  const bool is_dynamic = object_class.kind == scripting::ObjectKind::Dynamic;
  const v8::Local<v8::FunctionTemplate> constructor = v8::FunctionTemplate::New(
      isolate_, scripting::ConstructFromScript, v8::Boolean::New(isolate_, is_dynamic));
  constructor->Inherit(native_template_.Get(isolate_));
  constructor->SetClassName(scripting::NameOf(isolate_, object_class.name));
  const v8::Local<v8::ObjectTemplate> instance = constructor->InstanceTemplate();
  instance->SetInternalFieldCount(scripting::kNativeField + 1);
  instance->SetImmutableProto();
  // With this signature the engine rejects a method called on an object of another class before
  // native code is reached. CallNative relies on that when it casts the native half without a
  // check.
  AddMembers(object_class, instance, v8::Signature::New(isolate_, constructor));
  if (object_class.has_named_properties) {
    const std::string setter = std::string(object_class.name) + ".PutProperty";  // only it can fail
    // Symbols are left to the engine, so TextOfName gets only strings. With kNonMasking the
    // handlers are asked only about names that the engine doesn't find itself.
    instance->SetHandler(v8::NamedPropertyHandlerConfiguration(
        scripting::GetNamedProperty, scripting::SetNamedProperty, scripting::QueryNamedProperty,
        scripting::DeleteNamedProperty, scripting::ListNamedProperties,
        scripting::NameOf(isolate_, setter.c_str()),
        static_cast<v8::PropertyHandlerFlags>(
            static_cast<int>(v8::PropertyHandlerFlags::kOnlyInterceptStrings) |
            (object_class.own_names_first ? static_cast<int>(v8::PropertyHandlerFlags::kNonMasking) : 0))));
  }
  templates_.emplace(&object_class, v8::Global<v8::FunctionTemplate>(isolate_, constructor));
  return constructor;
}

// The kind of a member follows from which pointer is set: call, then get, otherwise a constant. An
// empty signature means global functions: their names are reported without a class, and their
// constants are read-only, while those of a class can be changed.
void CJS_Runtime::AddMembers(const NativeClass& object_class, v8::Local<v8::ObjectTemplate> instance,
                             v8::Local<v8::Signature> signature) {
  for (const scripting::ClassMember& member : object_class.members) {
    const v8::Local<v8::String> name = scripting::NameOf(isolate_, member.name);
    // What a failure of the member is reported under.
    const std::string full_name =
        (signature.IsEmpty() ? std::string() : std::string(object_class.name) + ".") + member.name;
    const v8::Local<v8::String> data = scripting::NameOf(isolate_, full_name.c_str());
    if (member.call) {
      instance->Set(name, v8::FunctionTemplate::New(isolate_, member.call, data, signature), v8::ReadOnly);
    } else if (member.get) {
      instance->SetAccessor(name, member.get, member.set, data);
    } else if (member.texts.empty()) {
      instance->Set(name,
                    (member.text ? CJS_ScriptValue(member.text) : CJS_ScriptValue(member.number)).GetHandle(),
                    signature.IsEmpty() ? v8::ReadOnly : v8::None);
    }
  }
}

v8::Local<v8::Object> CJS_Runtime::MakeInstance(const NativeClass& object_class) {
  v8::Local<v8::Object> instance;
  // DefineClass must have run for this class, or the map would yield an empty handle. The caller
  // must also have entered a context, in which the instance is made.
  const v8::Local<v8::ObjectTemplate> of_class = templates_[&object_class].Get(isolate_)->InstanceTemplate();
  // While it ends a script, the engine makes none.
  if (!of_class->NewInstance(isolate_->GetCurrentContext()).ToLocal(&instance))
    throw std::runtime_error("the script is being ended");
  return instance;
}

// The field is written even when there is no native half, so that FindNative reads a proper null.
// The handle starts out strong, which keeps global and static objects alive until the runtime
// goes; NewObject weakens it afterwards.
CJS_EmbedObj* CJS_Runtime::BindObject(v8::Local<v8::Object> object, const NativeClass& object_class) {
  std::unique_ptr<CJS_EmbedObj> native = object_class.create ? object_class.create(*this) : nullptr;
  CJS_EmbedObj* const result = native.get();
  object->SetAlignedPointerInInternalField(scripting::kNativeField, result);
  if (!result) return nullptr;
  result->object_.Reset(isolate_, object);
  objects_.emplace(result, std::move(native));
  return result;
}

// The class needs a create function, as the native half is dereferenced unchecked. The new object
// is weak at once: the local handle in the caller's handle scope keeps it alive at first, and
// after that a script must refer to it or KeepObject must hold it.
CJS_EmbedObj& CJS_Runtime::NewObject(const NativeClass& object_class) {
  // The collector must not be disturbed, so what it has found is destroyed here.
  for (CJS_EmbedObj* const native : std::exchange(collected_, {})) objects_.erase(native);

  CJS_EmbedObj& native = *BindObject(MakeInstance(object_class), object_class);
  KeepObject(native, false);
  return native;
}

void CJS_Runtime::KeepObject(CJS_EmbedObj& native, bool keep) {
  if (keep) return native.object_.ClearWeak();
  native.object_.SetWeak(
      &native,
      [](const v8::WeakCallbackInfo<CJS_EmbedObj>& info) {
        // Runs during garbage collection, where the engine allows little more than resetting the
        // handle. The native half is only noted, and destroyed by the next NewObject or with the
        // runtime.
        CJS_EmbedObj* const native = info.GetParameter();
        native->object_.Reset();
        native->runtime_.collected_.push_back(native);
      },
      v8::WeakCallbackType::kParameter);
}

bool CJS_Runtime::IsNativeObject(v8::Local<v8::Value> value) const {
  return native_template_.Get(isolate_)->HasInstance(value);
}

v8::Local<v8::Context> CJS_Runtime::GetScriptContext() const { return context_.Get(isolate_); }

CJS_ScriptValue CJS_Runtime::GetGlobalThis() const {
  return v8::Local<v8::Value>(GetScriptContext()->Global());
}

// ---- Running ----

pdf::ScriptResult CJS_Runtime::Run(std::u16string_view script, const pdf::ScriptEvent& event) {
  CJS_EventHandler handler(event);
  // Stops events that trigger themselves. If event A of a field sets off B, and B sets off A of
  // the same field again, that last run is refused, while the nested B may run.
  const auto is_same = [&](const CJS_EventHandler* running) {
    return running->GetEventType() == handler.GetEventType() && running->TargetName() == handler.TargetName();
  };
  if (std::ranges::any_of(events_, is_same)) return {.message = JSGetMessage(MessageId::DuplicateEvent)};

  const scripting::ScriptScope scope(*this);
  return RunWithinLimits(handler, [&] {
    v8::Local<v8::Script> compiled;
    const v8::Local<v8::Context> context = GetScriptContext();
    // Compiling counts towards the limits too. Either step leaves an empty handle when it fails,
    // and the exception then waits in the TryCatch of RunWithinLimits.
    return v8::Script::Compile(context, scripting::StringOf(script)).ToLocal(&compiled) &&
           !compiled->Run(context).IsEmpty();
  });
}

pdf::ScriptResult CJS_Runtime::RunWithinLimits(CJS_EventHandler& handler, const std::function<bool()>& code) {
  const pdf::EventScope removals;
  if (is_switched_off_) return {.message = JSGetMessage(MessageId::Stopped)};
  // Must be read before the event is pushed. Nested runs share the limits of the outermost one, so
  // they neither start nor stop the clock.
  const bool is_outermost = events_.empty();
  if (is_outermost && options_.before_scripts && !options_.before_scripts())
    return SwitchOff(JSGetMessage(MessageId::Unstoppable));
  // True after a fork, as the watching thread isn't copied. The test follows before_scripts, so a
  // fork made in there is noticed as well.
  if (!limits_->AreWatched()) {
    scripting::RunLimits::Drop(std::move(limits_));
    limits_ = std::make_unique<scripting::RunLimits>(isolate_, options_.seconds, options_.on_stuck);
  }
  events_.push_back(&handler);
  ++run_count_;
  if (is_outermost) limits_->Begin(pdf::GetEventNumber());
  // Undoes the push and stops the clock on each way out, exceptions included. Since it acts after
  // the return value is made, the time that on_error and on_switched_off compute still counts.
  const base::ScopeExit end([&] {
    events_.pop_back();
    if (is_outermost) limits_->End();
  });
  v8::TryCatch caught(isolate_);
  // Begin may already have found the time of the event used up. With the default limits, after
  // four runs of 2.5 seconds a fifth is allowed min(3, 10 - 10) = 0 seconds, and its code isn't
  // called.
  const bool ran = !limits_->IsOut() && code();
  // The limits come before the result, so a script that finished after exceeding one still
  // switches scripts off. A nested run leaves the flags set, and the runs around it end the same
  // way.
  if (limits_->IsOutOfMemory()) return SwitchOff(JSGetMessage(MessageId::OutOfMemory));
  if (limits_->IsOutOfTime()) return SwitchOff(JSGetMessage(MessageId::TookTooLong));
  if (ran) return {.ran = true, .message = JSGetMessage(MessageId::RanSuccessfully)};
  const CJXQ_WideString message = scripting::DescribeError(isolate_->GetCurrentContext(), caught);
  if (options_.on_error) options_.on_error(message);
  return {.message = message};
}

bool CJS_Runtime::MayTellMore() {
  constexpr int kMaxMessages = 1000;
  const uint64_t event = pdf::GetEventNumber();
  // A new event number starts the count afresh. Within one event the 1000th call still returns
  // true and the 1001st false.
  if (std::exchange(message_event_, event) != event) messages_ = 0;
  return ++messages_ <= kMaxMessages;
}

// Only compiles, so nothing of the script takes effect and no event or limit is involved. The
// TryCatch absorbs the syntax error, which would otherwise stay pending in the engine.
bool CJS_Runtime::CheckScript(std::u16string_view script) {
  const scripting::ScriptScope scope(*this);
  const v8::TryCatch caught(isolate_);
  return !v8::Script::Compile(GetScriptContext(), scripting::StringOf(script)).IsEmpty();
}

pdf::ScriptResult CJS_Runtime::SwitchOff(std::u16string_view message) {
  // The flag is set before the callback, so a run started from there is already refused. The
  // exchange also keeps nested runs that end together from reporting more than once.
  if (!std::exchange(is_switched_off_, true) && options_.on_switched_off) options_.on_switched_off(message);
  return {.message = std::u16string(message)};
}

// Opens no scope of its own, unlike Run: the caller needs a ScriptScope for the handles made here
// and for the value returned.
CJS_ScriptValue CJS_Runtime::GetGlobalValue(std::u16string_view name) const {
  return GetGlobalThis().GetProperty(name);
}

void CJS_Runtime::SetGlobalValue(std::u16string_view name, const CJS_ScriptValue& value) {
  GetGlobalThis().PutValue(name, value);
}

// ---- For XFA ----

std::shared_ptr<pdf::ScriptContext> CJS_Runtime::CreateContext() {
  auto context = std::make_shared<XFAJSContext>(*this);
  // The list holds weak pointers and doesn't keep contexts alive. Clearing expired ones here keeps
  // it from growing with each context ever made.
  std::erase_if(xfa_contexts_, [](const auto& known) { return known.expired(); });
  xfa_contexts_.push_back(context);
  return context;
}

bool CJS_Runtime::AccessGlobalValue(std::string_view name, pdf::ScriptValue& value) {
  auto* const result = dynamic_cast<XFAJSValue*>(&value);
  if (!result) return false;
  result->value = GetGlobalValue(CJXQ_WideString::FromUTF8(name));
  // A global that holds undefined is reported like one that doesn't exist. The value has been
  // overwritten in both cases.
  return !result->value.IsUndefined();
}

bool CJS_Runtime::SetGlobalValue(std::string_view name, const pdf::ScriptValue& value) {
  const auto* const given = dynamic_cast<const XFAJSValue*>(&value);
  // Only values of this engine can be stored, and an empty name is refused. In either case the
  // global object stays as it was.
  if (!given || name.empty()) return false;
  SetGlobalValue(CJXQ_WideString::FromUTF8(name), given->value);
  return true;
}
