/*
 * Wraps a function pointer, fixed at compile time, into a table entry that the interpreter can
 * call with a list of script values. Signature takes the pointer's type apart, and from it come
 * both the allowed argument counts and the conversions that Parameter makes. At call time Invoke
 * resolves the arguments, tests them for null, checks their domains, and then converts them and
 * calls the function, in that order. CallWith skips all these steps and hands the arguments over
 * untouched, so its functions must deal with null, objects and lists themselves.
 */
#pragma once

// Makes plain functions callable:
//
//   double FutureValue(double payment, double rate, double periods);
//   constexpr xfa::FormCalcFunction kMoney[] = {
//       xfa::Call<FutureValue>(u"FV", {kPositive, kNotNegative, kPositive})};
//
// Arguments are reduced and converted; if any of them is null, so is the result. A function may take the
// runtime first. What needs other rules takes FormCalcArguments: see CallWith.

#include <algorithm>
#include <optional>
#include <tuple>
#include <type_traits>
#include <utility>

#include "xfa/formcalc/runtime.h"

namespace xfa {
namespace function_detail {

// T has to be one of the four types tested below. The index is not checked against the number of
// arguments, so a required parameter relies on `least` having been enforced before Invoke runs.
template <class T>
struct Parameter {
  static constexpr bool kIsOptional = false;
  static T Convert(FormCalcRuntime& runtime, FormCalcArguments arguments, size_t index) {
    const Value& value = arguments[index];
    if constexpr (std::is_same_v<T, double>) return runtime.ToDoubleValue(value);
    if constexpr (std::is_same_v<T, int>) return runtime.ToIntegerValue(value);
    if constexpr (std::is_same_v<T, CJXQ_WideString>) return runtime.ToText(value);
    if constexpr (std::is_same_v<T, Value>) return value;
  }
};
template <class T>
struct Parameter<std::optional<T>> {
  static constexpr bool kIsOptional = true;
  static std::optional<T> Convert(FormCalcRuntime& runtime, FormCalcArguments arguments, size_t index) {
    // An argument left out becomes nullopt, which the function can tell from one that was given.
    // One that is present converts just as a plain T does.
    if (index >= arguments.size()) return std::nullopt;
    return Parameter<T>::Convert(runtime, arguments, index);
  }
};

template <class Function>
struct Signature;
template <class Result, class... P>
struct Signature<Result (*)(P...)> {
  static constexpr bool kTakesRuntime = false;
  using Parameters = std::tuple<std::decay_t<P>...>;
};
// More specialised than the pattern above, so a function whose first parameter is the runtime
// matches here. The runtime is left out of Parameters, which keeps index 0 on the first script
// argument.
template <class Result, class... P>
struct Signature<Result (*)(FormCalcRuntime&, P...)> {
  static constexpr bool kTakesRuntime = true;
  using Parameters = std::tuple<std::decay_t<P>...>;
};

// The comparisons are negated so that NaN, for which each comparison is false, is refused as well.
inline void CheckDomain(double value, Domain domain) {
  if ((domain == Domain::kPositive && !(value > 0)) || (domain == Domain::kNotNegative && !(value >= 0)))
    ThrowScriptError(kMessageArgumentMismatch);
}

template <auto kFunction>
Value Invoke(FormCalcRuntime& runtime, FormCalcArguments arguments, const FormCalcFunction& function) {
  using S = Signature<decltype(kFunction)>;
  using Parameters = typename S::Parameters;
  std::vector<Value> values;
  for (const Value& argument : arguments) values.push_back(runtime.ResolveArgument(argument));
  // Capped by the number of arguments given, since first() must not reach past the end when
  // optional ones are left out.
  const size_t tested = std::min<size_t>(values.size(), function.null_tested);
  if (std::ranges::any_of(std::span(values).first(tested), &Value::IsNull)) return nullptr;
  // Runs after the null test, so FV(null, -1, 10) is null although a rate of -1 would be an error.
  for (size_t i = 0; i < values.size() && i < function.domains.size(); ++i) {
    if (function.domains[i] != Domain::kAny)
      CheckDomain(runtime.ToDoubleValue(values[i]), function.domains[i]);
  }
  // Expands to one Convert for each parameter; for Round these are the indices 0 and 1. C++ leaves
  // the order in which call arguments are evaluated open, so no conversion may depend on another.
  return [&]<size_t... kIndex>(std::index_sequence<kIndex...>)->Value {
    if constexpr (S::kTakesRuntime) {
      return kFunction(
          runtime, Parameter<std::tuple_element_t<kIndex, Parameters>>::Convert(runtime, values, kIndex)...);
    } else {
      return kFunction(
          Parameter<std::tuple_element_t<kIndex, Parameters>>::Convert(runtime, values, kIndex)...);
    }
  }
  (std::make_index_sequence<std::tuple_size_v<Parameters>>());
}

// Adds 1 for each parameter that is not optional. Round(double, optional<double>) gives 1, and
// with the tuple size of 2 it accepts one or two arguments.
template <class... P>
constexpr int CountRequired(std::type_identity<std::tuple<P...>>) {
  return (int{!Parameter<P>::kIsOptional} + ... + 0);
}

}  // namespace function_detail

template <auto kFunction>
constexpr FormCalcFunction Call(std::u16string_view name, std::array<Domain, 5> domains = {},
                                std::u16string_view name_in_errors = {}) {
  using Parameters = typename function_detail::Signature<decltype(kFunction)>::Parameters;
  return {.name = name,
          .call = &function_detail::Invoke<kFunction>,
          .least = function_detail::CountRequired(std::type_identity<Parameters>()),
          .most = std::tuple_size_v<Parameters>,
          .domains = domains,
          .name_in_errors = name_in_errors};
}

// Only the first argument makes the result null; what follows says how to write it.
constexpr FormCalcFunction WithSettings(FormCalcFunction function) {
  // The entry was passed by value, so this changes a copy. Later arguments that are null now reach
  // the conversions instead of ending the call.
  function.null_tested = 1;
  return function;
}

// `Value (*)(FormCalcRuntime&, FormCalcArguments)`, which gets the arguments as they are.
template <auto kFunction>
constexpr FormCalcFunction CallWith(std::u16string_view name, int least = 0,
                                    int most = FormCalcFunction::kAnyNumber) {
  // The counts are the sole check made for such a function. One that reads arguments[0] directly
  // needs `least` to be at least 1.
  return {.name = name,
          .call = [](FormCalcRuntime& runtime, FormCalcArguments arguments,
                     const FormCalcFunction&) -> Value { return kFunction(runtime, arguments); },
          .least = least,
          .most = most};
}

}  // namespace xfa
