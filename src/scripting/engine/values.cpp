/*
 * Turns native values into script values and back, and works on the properties of script objects.
 * The isolate and context are those entered on the current thread, so these calls need a
 * ScriptScope around them, or a native operation that a script has called. An empty handle counts
 * as undefined and is checked before the engine would use it. Reading a value can run script code,
 * such as a valueOf or a getter; what that throws is caught, and the caller gets a fallback.
 */
#include "scripting/engine/values.h"

#include <v8-container.h>
#include <v8-context.h>
#include <v8-date.h>
#include <v8-exception.h>
#include <v8-function-callback.h>
#include <v8-function.h>
#include <v8-isolate.h>
#include <v8-primitive.h>

#include <algorithm>

#include "scripting/engine/native_classes.h"

using scripting::JSValueKind;

namespace {

v8::Isolate* ThisIsolate() { return v8::Isolate::GetCurrent(); }
v8::Local<v8::Context> ThisContext() { return ThisIsolate()->GetCurrentContext(); }

// What a script's own conversion throws stays here.
template <class Result, class Function>
Result Converted(v8::Local<v8::Value> value, Result otherwise, const Function& convert) {
  // Callers use the handle inside convert without a check, so an empty one must return first.
  // Without the TryCatch, an exception from a script's toString would stay pending and reach the
  // script that called the native operation.
  if (value.IsEmpty()) return otherwise;
  const v8::TryCatch caught(ThisIsolate());
  return convert().FromMaybe(otherwise);
}

}  // namespace

CJS_ScriptValue::CJS_ScriptValue(std::nullptr_t) : handle_(v8::Null(ThisIsolate())) {}
CJS_ScriptValue::CJS_ScriptValue(int value) : handle_(v8::Integer::New(ThisIsolate(), value)) {}
CJS_ScriptValue::CJS_ScriptValue(double value) : handle_(v8::Number::New(ThisIsolate(), value)) {}
CJS_ScriptValue CJS_ScriptValue::FromBool(bool value) {
  // The explicit Local<Value> is needed: from Local<Boolean>, two conversions in a row would be
  // required, and C++ applies only one by itself.
  return v8::Local<v8::Value>(v8::Boolean::New(ThisIsolate(), value));
}

CJS_ScriptValue CJS_ScriptValue::FromText(std::u16string_view text) {
  const auto* const units = reinterpret_cast<const uint16_t*>(text.data());
  // The length is cut before the cast, so it fits an int. It also keeps ToLocalChecked from ending
  // the process, as the engine makes no text longer than kMaxLength. A given length lets the text
  // contain zeros and need no terminator.
  const int length = static_cast<int>(std::min<size_t>(text.size(), v8::String::kMaxLength));
  return v8::Local<v8::Value>(
      v8::String::NewFromTwoByte(ThisIsolate(), units, v8::NewStringType::kNormal, length).ToLocalChecked());
}

CJS_ScriptValue::CJS_ScriptValue(const std::vector<CJS_ScriptValue>& elements) {
  std::vector<v8::Local<v8::Value>> handles;
  for (const CJS_ScriptValue& element : elements) {
    // The engine needs a real handle for each element, so an empty one becomes undefined.
    handles.push_back(element.handle_.IsEmpty() ? v8::Undefined(ThisIsolate()).As<v8::Value>()
                                                : element.handle_);
  }
  handle_ = v8::Array::New(ThisIsolate(), handles.data(), handles.size());
}

CJS_ScriptValue CJS_ScriptValue::FromDate(double milliseconds) {
  return v8::Date::New(ThisContext(), milliseconds).FromMaybe(v8::Local<v8::Value>());
}

CJS_ScriptValue CJS_ScriptValue::NewObject() { return v8::Local<v8::Value>(v8::Object::New(ThisIsolate())); }

// Dates are objects too, so they must be asked for first. Arrays, functions and wrapped texts such
// as new String('a') are Object; symbols and big integers end as None.
JSValueKind CJS_ScriptValue::GetType() const {
  if (handle_.IsEmpty() || handle_->IsUndefined()) return JSValueKind::Undefined;
  if (handle_->IsString()) return JSValueKind::String;
  if (handle_->IsNumber()) return JSValueKind::Number;
  if (handle_->IsBoolean()) return JSValueKind::Boolean;
  if (handle_->IsDate()) return JSValueKind::Date;
  if (handle_->IsObject()) return JSValueKind::Object;
  return handle_->IsNull() ? JSValueKind::Null : JSValueKind::None;
}

bool CJS_ScriptValue::IsArrayObject() const { return !handle_.IsEmpty() && handle_->IsArray(); }

// Follows the script's 32-bit rule: 3.9 gives 3, NaN gives 0, and 4294967297 wraps round to 1.
int CJS_ScriptValue::ToInt() const {
  return Converted(handle_, 0, [&] { return handle_->Int32Value(ThisContext()); });
}
double CJS_ScriptValue::ToNumber() const {
  // Covers the empty handle as well, for which Converted would give 0. Null does become 0, and a
  // text such as 'abc' NaN.
  if (IsUndefined()) return std::numeric_limits<double>::quiet_NaN();
  return Converted(handle_, 0.0, [&] { return handle_->NumberValue(ThisContext()); });
}
// Needs no TryCatch, since a test for truth runs no script code.
bool CJS_ScriptValue::ToBool() const { return !handle_.IsEmpty() && handle_->BooleanValue(ThisIsolate()); }

CJXQ_WideString CJS_ScriptValue::ReadText(int most, bool may_cut) const {
  const auto text =
      Converted(handle_, v8::Local<v8::String>(), [&] { return handle_->ToString(ThisContext()); });
  CJXQ_WideString result;
  if (text.IsEmpty()) return result;
  // Checked before the buffer is made, so a text that is refused costs no copy. A text of exactly
  // `most` units still passes.
  if (text->Length() > most && !may_cut) throw scripting::TextTooLong();
  const int length = std::min(text->Length(), most);
  result.resize(static_cast<size_t>(length));
  text->Write(ThisIsolate(), reinterpret_cast<uint16_t*>(result.data()), 0, length,
              v8::String::NO_NULL_TERMINATION);
  return result;
}

// The limits count UTF-16 units: 4194304 here and 262144 for a field.
CJXQ_WideString CJS_ScriptValue::ToWideString() const { return ReadText(1 << 22); }
CJXQ_WideString CJS_ScriptValue::ToFieldText() const { return ReadText(1 << 18); }
CJXQ_WideString CJS_ScriptValue::ToMessageText() const { return ReadText(10'000, /*may_cut=*/true); }

std::vector<CJS_ScriptValue> CJS_ScriptValue::ToArray(size_t most) const {
  std::vector<CJS_ScriptValue> elements;
  if (!IsArrayObject()) return elements;
  const auto array = handle_.As<v8::Array>();
  const v8::TryCatch caught(ThisIsolate());
  // A getter can change the array while it is read, so the length is asked again each time. An
  // element whose getter throws becomes undefined and the rest still follow. For new
  // Array(4294967295), `most` ends the loop after 100000 elements by default.
  for (uint32_t i = 0; i < std::min<size_t>(array->Length(), most); ++i) {
    elements.emplace_back(array->Get(ThisContext(), i).FromMaybe(v8::Local<v8::Value>()));
  }
  return elements;
}

CJS_ScriptValue CJS_ScriptValue::GetProperty(std::u16string_view name) const {
  if (handle_.IsEmpty() || !handle_->IsObject()) return {};
  const v8::TryCatch caught(ThisIsolate());
  return handle_.As<v8::Object>()
      ->Get(ThisContext(), CJS_ScriptValue(name).handle_)
      .FromMaybe(v8::Local<v8::Value>());
}

void CJS_ScriptValue::PutValue(std::u16string_view name, const CJS_ScriptValue& value) const {
  if (handle_.IsEmpty() || !handle_->IsObject()) return;
  const v8::TryCatch caught(ThisIsolate());
  const v8::Local<v8::Value> handle =
      value.handle_.IsEmpty() ? v8::Undefined(ThisIsolate()).As<v8::Value>() : value.handle_;
  // A setter that throws, or a write that is refused, goes unnoticed by the caller.
  handle_.As<v8::Object>()->Set(ThisContext(), CJS_ScriptValue(name).handle_, handle).FromMaybe(false);
}

// GetProperty may find a value where this returns false, because it does follow prototypes.
bool CJS_ScriptValue::HasOwnProperty(std::u16string_view name) const {
  if (handle_.IsEmpty() || !handle_->IsObject()) return false;
  const v8::TryCatch caught(ThisIsolate());
  return handle_.As<v8::Object>()
      ->HasRealNamedProperty(ThisContext(), CJS_ScriptValue(name).handle_.As<v8::Name>())
      .FromMaybe(false);
}

void CJS_ScriptValue::DeleteProperty(std::u16string_view name) const {
  if (handle_.IsEmpty() || !handle_->IsObject()) return;
  const v8::TryCatch caught(ThisIsolate());
  handle_.As<v8::Object>()->Delete(ThisContext(), CJS_ScriptValue(name).handle_).FromMaybe(false);
}

bool CJS_ScriptValue::IsFunction() const { return !handle_.IsEmpty() && handle_->IsFunction(); }

CJS_ScriptValue CJS_ScriptValue::Bind(const CJS_ScriptValue& this_value) const {
  // Uses the bind that the script itself would see. If that is missing or throws, the function
  // comes back unbound.
  const CJS_ScriptValue bind = IsFunction() ? GetProperty(u"bind") : CJS_ScriptValue();
  if (!bind.IsFunction()) return *this;
  const v8::TryCatch caught(ThisIsolate());
  v8::Local<v8::Value> argument = this_value.handle_;
  return bind.handle_.As<v8::Function>()->Call(ThisContext(), handle_, 1, &argument).FromMaybe(handle_);
}

CJS_EmbedObj* CJS_ScriptValue::FindNativeObject() const {
  if (handle_.IsEmpty() || !handle_->IsObject()) return nullptr;
  return scripting::FindNative(handle_.As<v8::Object>());
}

namespace scripting {

int Arguments::size() const { return info_.Length(); }
CJS_ScriptValue Arguments::operator[](int index) const {
  return index < info_.Length() ? CJS_ScriptValue(info_[index]) : CJS_ScriptValue();
}

}  // namespace scripting
