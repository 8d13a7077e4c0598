#pragma once

// Native classes for scripts. A class is a table of plain methods; scripting/forms/console.cpp shows a small
// one.
//
//   constexpr scripting::ClassMember kMembers[] = {
//       scripting::Method<&CJS_Util::PrintF>("printf"),
//       scripting::Property<&CJS_Event::GetValue, &CJS_Event::SetValue>("value"),
//       scripting::ReadOnly<&CJS_Event::GetName>("name"),
//   };
//   constexpr scripting::NativeClass kUtilClass = {
//       .name = "util", .members = kMembers, .create = scripting::Create<CJS_Util>};

#include <v8-function-callback.h>
#include <v8-persistent-handle.h>
#include <v8-template.h>

#include <exception>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include "scripting/engine/messages.h"
#include "scripting/engine/values.h"

class CJS_Runtime;

namespace scripting {

// Thrown by native operations. The script gets "class.member: " with this text, as a string that it can
// catch.
struct ScriptError {
  std::u16string text = {};
};

}  // namespace scripting

// The native half of a script object. It is destroyed some time after the script has dropped the object, at
// the latest with the runtime. What it stands for in the document may go earlier, so it keeps names rather
// than pointers.
class CJS_EmbedObj {
 public:
  explicit CJS_EmbedObj(CJS_Runtime& runtime) : runtime_(runtime) {}
  CJS_EmbedObj(const CJS_EmbedObj&) = delete;
  CJS_EmbedObj& operator=(const CJS_EmbedObj&) = delete;
  virtual ~CJS_EmbedObj() = default;

  CJS_Runtime& GetRuntime() const { return runtime_; }
  CJS_ScriptValue GetScriptObject() const;

 private:
  friend class CJS_Runtime;
  CJS_Runtime& runtime_;
  v8::Global<v8::Object> object_;
};

// An object whose properties are made by scripts. Its class has `.has_named_properties = true`.
class CJS_NamedPropertiesObj : public CJS_EmbedObj {
 public:
  using CJS_EmbedObj::CJS_EmbedObj;
  // Nothing, or false, leaves the access to the script engine: methods of the class are found so.
  virtual std::optional<CJS_ScriptValue> GetNamed(std::u16string_view name) = 0;
  virtual bool SetNamed(std::u16string_view name, const CJS_ScriptValue& value) = 0;
  virtual bool DeleteNamed(std::u16string_view name) = 0;
  virtual std::vector<std::u16string> ListNames() { return {}; }
};

namespace scripting {

enum class ObjectKind {
  Dynamic,    // made by native code: CJS_Runtime::NewObjectOfClass
  Static,     // one for each runtime, under the name of the class
  Global,     // the members are global names of every script
  Functions,  // no class: global functions, and constants that scripts can't change
};

struct ClassMember {
  const char* name;
  v8::FunctionCallback call = nullptr;
  v8::AccessorNameGetterCallback get = nullptr;
  v8::AccessorNameSetterCallback set = nullptr;
  double number = 0;  // of a constant without text
  const char16_t* text = nullptr;
  std::span<const char16_t* const> texts = {};  // an array; only for ObjectKind::Functions
};

struct NativeClass {
  const char* name;
  ObjectKind kind = ObjectKind::Static;
  std::span<const ClassMember> members = {};
  std::unique_ptr<CJS_EmbedObj> (*create)(CJS_Runtime&) = nullptr;  // null: constants only
  bool has_named_properties = false;
  bool own_names_first = false;  // what the script engine knows itself never reaches GetNamed and SetNamed
};

template <class T>
std::unique_ptr<CJS_EmbedObj> Create(CJS_Runtime& runtime) {
  return std::make_unique<T>(runtime);
}

// ---- How scripts reach a native operation ----

// Returns null for an object whose native half is gone.
CJS_EmbedObj* FindNative(v8::Local<v8::Object> holder);
CJS_Runtime& CurrentRuntime(v8::Isolate* isolate);
void ThrowMemberError(v8::Isolate* isolate, v8::Local<v8::Value> member, std::u16string_view text);

// Exceptions must not reach the script engine's frames.
template <class Function>
void GuardNativeCall(v8::Isolate* isolate, v8::Local<v8::Value> member, const Function& function) {
  try {
    function();
  } catch (const ScriptError& error) {
    ThrowMemberError(isolate, member, error.text);
  } catch (const TextTooLong&) {
    ThrowMemberError(isolate, member, JSGetMessage(MessageId::ValueTooLong));
  } catch (const std::exception&) {
    ThrowMemberError(isolate, member, u"An unhandled error!");
  }
}

template <class T>
struct ClassOfMember;
template <class R, class T, class... A>
struct ClassOfMember<R (T::*)(A...)> : std::type_identity<T> {};
template <class R, class T, class... A>
struct ClassOfMember<R (T::*)(A...) const> : std::type_identity<T> {};

// Calls a member function `Result (T::*)(A...)` of the holder, or a free function `Result (*)(CJS_Runtime&,
// A...)`. The result may be nothing, or anything that makes a CJS_ScriptValue.
template <auto kOperation, class... A>
CJS_ScriptValue CallNative(v8::Isolate* isolate, v8::Local<v8::Object> holder, A&&... arguments) {
  const auto call = [&]() -> decltype(auto) {
    if constexpr (std::is_member_function_pointer_v<decltype(kOperation)>) {
      using T = typename ClassOfMember<decltype(kOperation)>::type;
      return (static_cast<T&>(*FindNative(holder)).*kOperation)(std::forward<A>(arguments)...);
    } else {
      return kOperation(CurrentRuntime(isolate), std::forward<A>(arguments)...);
    }
  };
  if constexpr (std::is_member_function_pointer_v<decltype(kOperation)>) {
    if (!FindNative(holder)) return {};
  }
  if constexpr (std::is_void_v<decltype(call())>) {
    call();
    return {};
  } else {
    return call();
  }
}

template <auto kOperation>
void JSMethodEntry(const v8::FunctionCallbackInfo<v8::Value>& info) {
  GuardNativeCall(info.GetIsolate(), info.Data(), [&] {
    info.GetReturnValue().Set(
        CallNative<kOperation>(info.GetIsolate(), info.Holder(), Arguments(info)).GetHandle());
  });
}

template <auto kGet>
void JSPropertyGetter(v8::Local<v8::Name>, const v8::PropertyCallbackInfo<v8::Value>& info) {
  GuardNativeCall(info.GetIsolate(), info.Data(), [&] {
    info.GetReturnValue().Set(CallNative<kGet>(info.GetIsolate(), info.Holder()).GetHandle());
  });
}

template <auto kSet>
void JSPropertySetter(v8::Local<v8::Name>, v8::Local<v8::Value> value,
                      const v8::PropertyCallbackInfo<void>& info) {
  GuardNativeCall(info.GetIsolate(), info.Data(),
                  [&] { CallNative<kSet>(info.GetIsolate(), info.Holder(), CJS_ScriptValue(value)); });
}

void RefuseToSet(v8::Local<v8::Name>, v8::Local<v8::Value>, const v8::PropertyCallbackInfo<void>& info);

// ---- Members for the table of a class ----

// `Result (T::*)(const Arguments&)`
template <auto kOperation>
constexpr ClassMember Method(const char* name) {
  return {.name = name, .call = &JSMethodEntry<kOperation>};
}
// `Result (T::*)()` and `void (T::*)(const CJS_ScriptValue&)`
template <auto kGet, auto kSet>
constexpr ClassMember Property(const char* name) {
  return {.name = name, .get = &JSPropertyGetter<kGet>, .set = &JSPropertySetter<kSet>};
}
// Setting it is an error.
template <auto kGet>
constexpr ClassMember ReadOnly(const char* name) {
  return {.name = name, .get = &JSPropertyGetter<kGet>, .set = &RefuseToSet};
}
constexpr ClassMember Constant(const char* name, int number) {
  return {.name = name, .number = static_cast<double>(number)};
}
constexpr ClassMember Constant(const char* name, const char16_t* text) {
  return {.name = name, .text = text};
}

// Scripts may call or set these, and nothing happens.
void DoNothing(CJS_Runtime&, const Arguments&);
CJS_ScriptValue ReadNothing(CJS_Runtime&);
void IgnoreValue(CJS_Runtime&, const CJS_ScriptValue&);
constexpr ClassMember IdleMethod(const char* name) { return Method<&DoNothing>(name); }
constexpr ClassMember IdleProperty(const char* name) { return Property<&ReadNothing, &IgnoreValue>(name); }

}  // namespace scripting
