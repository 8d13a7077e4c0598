// The arithmetic functions of FormCalc, such as Sum and Round.

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "xfa/formcalc/functions/groups.h"

namespace {

using xfa::Value;

double Abs(double value) { return value < 0 ? -value : value; }
// 1.1 * 100 is a little more than 110.
double Ceil(double value) { return std::ceil(xfa::RoundToSureDigits(value)); }
// Guards the other side: 0.29 * 100 is a little less than 29 in binary and would otherwise become
// 28.
double Floor(double value) { return std::floor(xfa::RoundToSureDigits(value)); }

// fmod keeps the sign of the dividend, so Mod(-7, 3) is -1. Zero is caught first because fmod
// would answer NaN instead of an error.
double Mod(double dividend, double divisor) {
  if (divisor == 0) ThrowScriptError(xfa::kMessageDivideByZero);
  return std::fmod(dividend, divisor);
}

// Returns text so that trailing zeros survive: Round(1, 2) is "1.00". Digits left out mean 0, and
// others are brought into 0 to 12, so -3 acts as 0.
Value Round(double value, std::optional<double> digits) {
  return xfa::RoundToText(value, std::clamp(base::ToIntClamped(digits.value_or(0)), 0, 12));
}

// All values but null. A list in which nothing was found is an error.
std::vector<double> CollectNumbers(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  std::vector<double> numbers;
  for (const Value& argument : arguments) {
    const xfa::ObjectList* const list = argument.AsList();
    // Tested on the list itself, before it is expanded. A list whose objects are all null passes
    // and merely adds no numbers.
    if (list && list->objects.empty()) ThrowScriptError(xfa::kMessageArgumentMismatch);
    for (const Value& value : runtime.ExpandArgument(argument)) {
      if (!value.IsNull()) numbers.push_back(runtime.ToDoubleValue(value));
    }
  }
  return numbers;
}

// Gives 0 for no numbers, so Sum and Avg test for an empty vector first to answer null.
double Total(const std::vector<double>& numbers) {
  double sum = 0;
  for (const double number : numbers) sum += number;
  return sum;
}

Value Sum(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const std::vector<double> numbers = CollectNumbers(runtime, arguments);
  return numbers.empty() ? Value(nullptr) : Value(Total(numbers));
}

// A single field without a value counts as 0, one in a list does not count.
Value Avg(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  // Does not use CollectNumbers, as an empty list is no error here and adds nothing. For a list of
  // 1, null and 4 the null is left out of both the sum and the divisor: 5 / 2 = 2.5.
  std::vector<double> numbers;
  for (const Value& argument : arguments) {
    for (const Value& value : runtime.ExpandArgument(argument)) {
      if (argument.IsObject() || !value.IsNull()) numbers.push_back(runtime.ToDoubleValue(value));
    }
  }
  return numbers.empty() ? Value(nullptr) : Value(Total(numbers) / static_cast<double>(numbers.size()));
}

// Without any numbers the count is 0, whereas Sum, Max and Min give null.
Value Count(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  return static_cast<int>(CollectNumbers(runtime, arguments).size());
}

Value Max(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const std::vector<double> numbers = CollectNumbers(runtime, arguments);
  // The empty case has to be handled first, since max_element would then return the end, which
  // must not be dereferenced.
  return numbers.empty() ? Value(nullptr) : Value(*std::ranges::max_element(numbers));
}

Value Min(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const std::vector<double> numbers = CollectNumbers(runtime, arguments);
  return numbers.empty() ? Value(nullptr) : Value(*std::ranges::min_element(numbers));
}

// Functions with fixed parameters use Call and get null handling from Invoke. Those that take any
// number of values use CallWith, because they skip nulls rather than pass them on.
constexpr xfa::FormCalcFunction kArithmetic[] = {
    xfa::Call<Abs>(u"Abs"),         xfa::CallWith<Avg>(u"Avg"), xfa::Call<Ceil>(u"Ceil"),
    xfa::CallWith<Count>(u"Count"), xfa::Call<Floor>(u"Floor"), xfa::CallWith<Max>(u"Max"),
    xfa::CallWith<Min>(u"Min"),     xfa::Call<Mod>(u"Mod"),     xfa::Call<Round>(u"Round"),
    xfa::CallWith<Sum>(u"Sum"),
};

}  // namespace

// The span points into a constant array of static storage, so pointers to its entries stay valid
// while the program runs.
std::span<const xfa::FormCalcFunction> xfa::GetArithmeticFunctions() { return kArithmetic; }
