#pragma once

// A plain function as an operation of scripts. Rows of these stand beside the functions:
//
//   CJXQ_WideString GetSomExpression(CXFA_Node& node);
//   constexpr xfa::Member kTreeMembers[] = {
//       xfa::Property<GetSomExpression>(u"somExpression"),
//       xfa::Call<ResolveNode>(u"resolveNode"),
//   };
//
// A function takes its object first, then the script's arguments; std::optional ones may be missing. Too few
// or too many arguments, or an object of another kind, is a ScriptError, as is all that the function throws.
// A function that takes xfa::Arguments gets whatever was given.

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <span>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>

#include "base/number_text.h"
#include "xfa/formcalc/value.h"
#include "xfa/model/node.h"
#include "xfa/script/script_error.h"

namespace xfa {

using Arguments = std::span<const Value>;

// Converts as scripts do; undefined is 0, false and "".
template <class T>
T FromValue(const Value& value);

struct Member {
  std::u16string_view name;
  // A method has this.
  Value (*call)(CXFA_Object& object, const Member& member, Arguments arguments) = nullptr;
  // A property has these; without `set` it is read only, and setting it gives the error.
  Value (*get)(CXFA_Object& object, const Member& member) = nullptr;
  void (*set)(CXFA_Object& object, const Member& member, const Value& value) = nullptr;
  int set_error = kMessageReadOnly;
  bool is_object = false;  // the property's value is an object, which a SOM expression may go through
  std::optional<XfaAttribute> attribute = {};
};

// ---- How it works ----

// Returns 0 for what is no number.
inline double TextToNumber(CJXQ_WideView text) {
  const CJXQ_ByteString bytes = CJXQ_WideString(text).UTF8Encode();
  double number = 0;
  std::from_chars(bytes.data(), bytes.data() + bytes.size(), number);
  return number;
}

template <class T>
T FromValue(const Value& value) {
  if constexpr (std::is_same_v<T, Value>) {
    return value;
  } else if constexpr (std::is_same_v<T, CJXQ_WideString>) {
    if (const CJXQ_WideString* text = value.AsText()) return *text;
    if (const bool* truth = value.AsBoolean()) return *truth ? u"true" : u"false";
    if (const double* number = value.AsNumber()) {
      if (std::isnan(*number)) return u"NaN";
      if (std::isinf(*number)) return *number > 0 ? u"Infinity" : u"-Infinity";
      const bool is_whole = *number == std::trunc(*number) && std::abs(*number) < 1e15;
      if (is_whole) return CJXQ_WideString(Int64ToWideText(static_cast<int64_t>(*number)));
      return CJXQ_WideString::Format(u"%.15g", *number);
    }
    return {};
  } else if constexpr (std::is_same_v<T, bool>) {
    if (const bool* truth = value.AsBoolean()) return *truth;
    if (const double* number = value.AsNumber()) return *number != 0 && !std::isnan(*number);
    if (const CJXQ_WideString* text = value.AsText()) return !text->empty();
    return value.IsObject() || value.IsList();
  } else if constexpr (std::is_arithmetic_v<T>) {
    double number = 0;
    if (const double* stored = value.AsNumber()) number = *stored;
    if (const bool* truth = value.AsBoolean()) number = *truth;
    if (const CJXQ_WideString* text = value.AsText()) number = TextToNumber(*text);
    if constexpr (std::is_floating_point_v<T>) return static_cast<T>(number);
    constexpr double kMost = 2147483647;
    return std::isnan(number) ? T() : static_cast<T>(std::clamp(number, -kMost - 1, kMost));
  } else {
    static_assert(std::is_pointer_v<T>, "no script value converts to this");
    return dynamic_cast<T>(value.AsObject());
  }
}

// Must be called before a script loads or copies nodes. Throws once it has made too many.
void SpendScriptMemory(XfaDocument& document, int64_t nodes, size_t text_length = 0);

namespace member_detail {

template <class T>
struct Optional : std::false_type {
  using Type = T;
};
template <class T>
struct Optional<std::optional<T>> : std::true_type {
  using Type = T;
};

template <class T>
T Argument(Arguments arguments, size_t index) {
  if constexpr (Optional<T>::value) {
    if (index >= arguments.size()) return std::nullopt;
    return FromValue<typename Optional<T>::Type>(arguments[index]);
  } else {
    return FromValue<T>(arguments[index]);
  }
}

template <class Object>
Object& Self(CXFA_Object& object) {
  if (auto* self = dynamic_cast<Object*>(&object)) return *self;
  ThrowScriptError(kMessageArgumentMismatch);
}

template <auto kFunction, class Result, class Object>
Value Invoke(CXFA_Object& object, const Member&, Arguments arguments, Result (*)(Object&, Arguments)) {
  if constexpr (std::is_void_v<Result>) {
    kFunction(Self<Object>(object), arguments);
    return {};
  } else {
    return kFunction(Self<Object>(object), arguments);
  }
}

template <auto kFunction, class Result, class Object, class... Parameters>
Value Invoke(CXFA_Object& object, const Member& member, Arguments arguments,
             Result (*)(Object&, Parameters...)) {
  constexpr size_t kMost = sizeof...(Parameters);
  constexpr size_t kLeast = (size_t{!Optional<std::decay_t<Parameters>>::value} + ... + 0);
  if (arguments.size() < kLeast || arguments.size() > kMost) {
    ThrowScriptError(kMessageArgumentCount, {CJXQ_WideString(member.name)});
  }
  return [&]<size_t... kIndex>(std::index_sequence<kIndex...>)->Value {
    if constexpr (std::is_void_v<Result>) {
      kFunction(Self<Object>(object), Argument<std::decay_t<Parameters>>(arguments, kIndex)...);
      return {};
    } else {
      return kFunction(Self<Object>(object), Argument<std::decay_t<Parameters>>(arguments, kIndex)...);
    }
  }
  (std::index_sequence_for<Parameters...>());
}

template <auto kGet, class Result, class Object>
Value Get(CXFA_Object& object, Result (*)(Object&)) {
  return kGet(Self<Object>(object));
}

template <auto kSet, class Object, class Parameter>
void Set(CXFA_Object& object, const Value& value, void (*)(Object&, Parameter)) {
  kSet(Self<Object>(object), FromValue<std::decay_t<Parameter>>(value));
}

template <class Result, class Object>
constexpr bool GivesObject(Result (*)(Object&)) {
  return std::is_pointer_v<Result>;
}

}  // namespace member_detail

template <auto kFunction>
constexpr Member Call(std::u16string_view name) {
  return {.name = name, .call = [](CXFA_Object& object, const Member& member, Arguments arguments) {
            return member_detail::Invoke<kFunction>(object, member, arguments, kFunction);
          }};
}

template <auto kGet>
constexpr Member Property(std::u16string_view name) {
  return {.name = name,
          .get = [](CXFA_Object& object, const Member&) { return member_detail::Get<kGet>(object, kGet); },
          .is_object = member_detail::GivesObject(kGet)};
}

template <auto kGet>
constexpr Member ReadOnly(std::u16string_view name, int set_error) {
  Member member = Property<kGet>(name);
  member.set_error = set_error;
  return member;
}

template <auto kGet, auto kSet>
constexpr Member Property(std::u16string_view name) {
  Member member = Property<kGet>(name);
  member.set = [](CXFA_Object& object, const Member&, const Value& value) {
    member_detail::Set<kSet>(object, value, kSet);
  };
  return member;
}

// Scripts may call or set these, and nothing happens.
constexpr Member IdleMethod(std::u16string_view name) {
  return {.name = name, .call = [](CXFA_Object&, const Member&, Arguments) { return Value(); }};
}
constexpr Member IdleProperty(std::u16string_view name) {
  return {.name = name,
          .get = [](CXFA_Object&, const Member&) { return Value(); },
          .set = [](CXFA_Object&, const Member&, const Value&) {}};
}

}  // namespace xfa
