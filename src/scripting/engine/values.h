#pragma once

// Values on their way between scripts and native code.

#include <v8-forward.h>
#include <v8-local-handle.h>
#include <v8-value.h>

#include <concepts>
#include <cstddef>
#include <stdexcept>
#include <string_view>
#include <vector>

#include "base/wide_string.h"

class CJS_EmbedObj;

namespace scripting {

// Scripts double a text until it fills the memory. The one who has passed it is told.
class TextTooLong : public std::length_error {
 public:
  TextTooLong() : std::length_error("the text is too long") {}
};

enum class JSValueKind {
  None = 0,
  String = 1,
  Number = 2,
  Boolean = 3,
  Date = 4,
  Object = 5,
  Null = 7,
  Undefined = 8
};

}  // namespace scripting

// Lasts until the native operation ends that has got or made it. Where the script's own rules have no answer,
// a conversion gives 0, false or nothing.
class CJS_ScriptValue {
 public:
  CJS_ScriptValue() = default;  // undefined
  CJS_ScriptValue(v8::Local<v8::Value> handle) : handle_(handle) {}
  CJS_ScriptValue(std::nullptr_t);  // null
  CJS_ScriptValue(std::same_as<bool> auto value) : CJS_ScriptValue(FromBool(value)) {}
  CJS_ScriptValue(int value);
  CJS_ScriptValue(double value);
  CJS_ScriptValue(const std::convertible_to<std::u16string_view> auto& text)
      : CJS_ScriptValue(FromText(std::u16string_view(text))) {}
  CJS_ScriptValue(const std::vector<CJS_ScriptValue>& elements);  // an array
  static CJS_ScriptValue FromDate(double milliseconds);
  static CJS_ScriptValue NewObject();  // an empty one

  scripting::JSValueKind GetType() const;
  bool IsUndefined() const { return GetType() == scripting::JSValueKind::Undefined; }
  bool IsString() const { return GetType() == scripting::JSValueKind::String; }
  bool IsArrayObject() const;

  int ToInt() const;
  double ToNumber() const;  // undefined is no number (NaN)
  bool ToBool() const;
  // Throws TextTooLong.
  CJXQ_WideString ToWideString() const;
  // The same for what a field is to hold, which is laid out at once.
  CJXQ_WideString ToFieldText() const;
  // For messages: ends where the text gets long.
  CJXQ_WideString ToMessageText() const;
  // Returns nothing unless the value is an array. Stops at `most` elements.
  std::vector<CJS_ScriptValue> ToArray(size_t most = 100'000) const;
  // The native half of an object; null if it has none, or one of another class.
  template <class T>
  T* ToNativeObject() const {
    return dynamic_cast<T*>(FindNativeObject());
  }

  // Returns undefined if there is no such property, or no object.
  CJS_ScriptValue GetProperty(std::u16string_view name) const;
  void PutValue(std::u16string_view name, const CJS_ScriptValue& value) const;
  // Does not count prototypes, nor what native code provides.
  bool HasOwnProperty(std::u16string_view name) const;
  void DeleteProperty(std::u16string_view name) const;
  bool IsFunction() const;
  // A function that always runs for `this_value`. The value itself if it is no function.
  CJS_ScriptValue Bind(const CJS_ScriptValue& this_value) const;

  v8::Local<v8::Value> GetHandle() const { return handle_; }

 private:
  static CJS_ScriptValue FromBool(bool value);
  CJXQ_WideString ReadText(int most, bool may_cut = false) const;
  static CJS_ScriptValue FromText(std::u16string_view text);
  CJS_EmbedObj* FindNativeObject() const;

  v8::Local<v8::Value> handle_;
};

namespace scripting {

// What a native operation is called with. Arguments that were not given are undefined.
class Arguments {
 public:
  explicit Arguments(const v8::FunctionCallbackInfo<v8::Value>& info) : info_(info) {}
  int size() const;
  CJS_ScriptValue operator[](int index) const;

 private:
  const v8::FunctionCallbackInfo<v8::Value>& info_;
};

}  // namespace scripting
