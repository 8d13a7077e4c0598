/*
 * Lets translated FormCalc that runs in the script engine call the FormCalc functions. A call
 * lands in an entry compiled for one function number, which finds the native object behind the
 * holder, turns the script's arguments into Values, runs the function and turns the result back.
 * Failures leave as JavaScript errors. The native object starts out unconnected, so
 * ConnectFormCalc has to run before such calls can work. FromScriptValue and ToScriptValue share
 * one array layout for lists, and a change to one needs the same change in the other.
 */
#include "xfa/formcalc/script/runtime_object.h"

#include <v8-exception.h>
#include <v8-isolate.h>
#include <v8-primitive.h>

#include <algorithm>
#include <array>
#include <string>

#include "scripting/engine/runtime.h"
#include "scripting/engine/scope.h"
#include "xfa/formcalc/operators.h"

namespace xfa {
namespace {

// The first element of a list's array. ToScriptValue writes kNullReference for a reference that
// has no objects; FromScriptValue takes both kReference and kNullReference as references.
enum ListMark { kFound = 1, kReference = 3, kNullReference = 4 };
// Element 0 is the mark and element 1 the property's name, so objects begin at 2.
constexpr size_t kObjectsStart = 2;

class FormCalcObject : public CJS_EmbedObj {
 public:
  using CJS_EmbedObj::CJS_EmbedObj;

  // Set and clear both pointers together: CallMemberNumbered tests only this one before CallMember
  // uses the two.
  FormCalcRuntime* formcalc = nullptr;
  ScriptObjects* objects = nullptr;
};

CJS_ScriptValue CallMember(FormCalcObject& object, const FormCalcFunction* function,
                           const scripting::Arguments& script_arguments) {
  std::vector<Value> arguments;
  for (int i = 0; i < script_arguments.size(); ++i)
    arguments.push_back(FromScriptValue(script_arguments[i], *object.objects));
  if (function) return ToScriptValue(CallFormCalc(*object.formcalc, *function, arguments), *object.objects);
  // The array made here has no mark and no property name in front, unlike the one ToScriptValue
  // makes for a list.
  std::vector<CJS_ScriptValue> elements;
  for (const Value& value : ConcatFormCalcObjects(arguments))
    elements.push_back(ToScriptValue(value, *object.objects));
  return elements;
}

// Scripts get an Error with the message's text.
void CallMemberNumbered(const v8::FunctionCallbackInfo<v8::Value>& info, const FormCalcFunction* function) {
  // Gives null both when the holder has no native object and when that object is of another class.
  auto* const object = dynamic_cast<FormCalcObject*>(scripting::FindNative(info.Holder()));
  CJXQ_WideString message;
  try {
    // The empty text is not shown, as the last handler puts its own message in place. Throwing
    // here also means that the ScriptError handler can rely on object and its runtime.
    if (!object || !object->formcalc) throw std::runtime_error("");
    const v8::Local<v8::Value> result = CallMember(*object, function, scripting::Arguments(info)).GetHandle();
    // With an empty handle the return value stays unset, which scripts see as undefined.
    if (!result.IsEmpty()) info.GetReturnValue().Set(result);
    return;
  } catch (const ScriptError& error) {
    message = DescribeError(object->formcalc->GetHost(), error);
  } catch (const scripting::TextTooLong&) {
    message = scripting::JSGetMessage(scripting::MessageId::ValueTooLong);
  } catch (const std::exception&) {
    message = u"An unhandled error!";
  }
  // C++ exceptions must not unwind through V8's frames, so the error is left pending in the
  // isolate and the callback returns normally.
  info.GetIsolate()->ThrowException(
      v8::Exception::Error(CJS_ScriptValue(message).GetHandle().As<v8::String>()));
}

// A callback knows its function by its number. The last one is "concat_fm_object", whose result no Value can
// hold.
constexpr size_t kFunctionCount = 91;

// Places in this list are the numbers that MemberEntry is compiled for. kFunctionCount must equal
// its length: if the list is longer, entries.at(i) in GetFormCalcClass throws std::out_of_range.
const std::vector<const FormCalcFunction*>& Functions() {
  static const std::vector<const FormCalcFunction*> functions = [] {
    std::vector<const FormCalcFunction*> all = GetFormCalcFunctions();
    all.push_back(nullptr);
    return all;
  }();
  return functions;
}

// A V8 callback is a plain function pointer that can't capture anything, so each number gets a
// function of its own.
template <size_t kNumber>
void MemberEntry(const v8::FunctionCallbackInfo<v8::Value>& info) {
  CallMemberNumbered(info, Functions().at(kNumber));
}

// Expands to &MemberEntry<0>, &MemberEntry<1> and so on, which puts each entry at the index of its
// function.
template <size_t... kNumber>
std::array<v8::FunctionCallback, sizeof...(kNumber)> MakeEntries(std::index_sequence<kNumber...>) {
  return {&MemberEntry<kNumber>...};
}

}  // namespace

const scripting::NativeClass& GetFormCalcClass() {
  static const std::vector<std::string> names = [] {
    std::vector<std::string> all;
    for (const FormCalcFunction* function : Functions())
      all.push_back(function ? CJXQ_WideString(function->name).UTF8Encode()
                             : CJXQ_ByteString("concat_fm_object"));
    return all;
  }();
  // Members point at the text of names, which therefore has to be built first, live as long as
  // they do and not change.
  static const std::vector<scripting::ClassMember> members = [] {
    const auto entries = MakeEntries(std::make_index_sequence<kFunctionCount>());
    std::vector<scripting::ClassMember> all;
    for (size_t i = 0; i < names.size(); ++i)
      all.push_back({.name = names[i].c_str(), .call = entries.at(i)});
    return all;
  }();
  static const scripting::NativeClass formcalc_class = {
      .name = "varko_xfa_formcalc_runtime", .members = members, .create = scripting::Create<FormCalcObject>};
  return formcalc_class;
}

void ConnectFormCalc(CJS_Runtime& scripts, FormCalcRuntime& runtime, ScriptObjects& objects) {
  // Opens the scope that the other overload expects its caller to have entered.
  const scripting::ScriptScope scope(scripts);
  ConnectFormCalc(scripts.GetGlobalThis(), &runtime, &objects);
}

void ConnectFormCalc(const CJS_ScriptValue& global_object, FormCalcRuntime* runtime, ScriptObjects* objects) {
  auto* const object =
      global_object.GetProperty(u"varko_xfa_formcalc_runtime").ToNativeObject<FormCalcObject>();
  // A global object without the runtime object is left as it is, with no error.
  if (!object) return;
  object->formcalc = runtime;
  object->objects = objects;
}

Value FromScriptValue(const CJS_ScriptValue& value, ScriptObjects& objects) {
  switch (value.GetType()) {
    case scripting::JSValueKind::String:
      return value.ToWideString();
    case scripting::JSValueKind::Number:
      return value.ToNumber();
    case scripting::JSValueKind::Boolean:
      return value.ToBool();
    case scripting::JSValueKind::None:
    case scripting::JSValueKind::Undefined:
      return {};
    default:
      break;
  }
  if (!value.IsArrayObject()) return objects.FindObject(value);
  const std::vector<CJS_ScriptValue> elements = value.ToArray();
  ObjectList list;
  // Shorter arrays have no room for an object, so neither their mark nor their property is read.
  if (elements.size() > kObjectsStart) {
    list.is_reference = elements[0].ToInt() == kReference || elements[0].ToInt() == kNullReference;
    if (elements[1].IsString()) list.property = elements[1].ToWideString();
    for (size_t i = kObjectsStart; i < elements.size(); ++i) {
      // Elements that aren't objects of the form are dropped, so the list can be shorter than the
      // array.
      if (CXFA_Object* const object = objects.FindObject(elements[i])) list.objects.push_back(object);
    }
  }
  return list;
}

CJS_ScriptValue ToScriptValue(const Value& value, ScriptObjects& objects) {
  if (value.IsNull()) return nullptr;
  if (const bool* const truth = value.AsBoolean()) return *truth;
  if (const double* const number = value.AsNumber()) return *number;
  if (const CJXQ_WideString* const text = value.AsText()) return *text;
  if (CXFA_Object* const object = value.AsObject()) return objects.GetScriptValue(*object);
  const ObjectList* const list = value.AsList();
  if (!list) return {};
  // A reference to objects a and b without a property becomes [3, null, a, b]; the same list as no
  // reference starts with 1.
  const int mark = !list->is_reference ? kFound : list->objects.empty() ? kNullReference : kReference;
  std::vector<CJS_ScriptValue> elements = {mark, nullptr};
  if (!list->property.empty()) elements[1] = CJS_ScriptValue(list->property);
  for (CXFA_Object* const object : list->objects) elements.push_back(objects.GetScriptValue(*object));
  // Fills the array up to three elements. FromScriptValue ignores the mark of a shorter one, so
  // [4, null] would come back without being a reference, while [4, null, null] keeps that.
  if (mark == kNullReference) elements.push_back(nullptr);
  return elements;
}

}  // namespace xfa
