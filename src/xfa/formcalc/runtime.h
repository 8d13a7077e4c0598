#pragma once

// What translated FormCalc calls. Values reach it as they are in FormCalc: null, numbers, text, and objects
// of the form, singly or in lists, which stand for their values.

#include <array>
#include <limits>
#include <span>
#include <vector>

#include "xfa/formcalc/host.h"
#include "xfa/formcalc/value.h"
#include "xfa/script/script_error.h"

using FormCalcArguments = std::span<const xfa::Value>;

class FormCalcRuntime {
 public:
  explicit FormCalcRuntime(xfa::FormCalcHost& host) : host_(host) {}

  xfa::FormCalcHost& GetHost() const { return host_; }

  // Objects give way to their values: of a list, to that of the first object. An empty list is undefined.
  xfa::Value ResolveArgument(const xfa::Value& value) const;
  // Returns whether it is null, or an object without a value. Undefined is not null.
  bool IsEmptyValue(const xfa::Value& value) const;
  // Text that is no number is 0, and so are null and undefined.
  double ToDoubleValue(const xfa::Value& value) const;
  int ToIntegerValue(const xfa::Value& value) const;  // of text, the digits in front
  CJXQ_WideString ToText(const xfa::Value& value) const;

  // One value for each object of a list.
  std::vector<xfa::Value> ExpandArgument(const xfa::Value& value) const;
  std::vector<xfa::Value> ExpandArguments(FormCalcArguments arguments) const;

 private:
  xfa::Value ValueOf(CXFA_Object& object, CJXQ_WideView property) const;

  xfa::FormCalcHost& host_;
};

namespace xfa {

// Rounds to the 15 digits that a number surely has, so that 0.1 + 0.2 is 0.3.
double RoundToSureDigits(double value);
bool AreEqualNumbers(double a, double b);
CJXQ_WideString NumberToText(double value);

// Rounds by the decimal digits: 1.005 to two of them is "1.01". Zeros at the end stay.
CJXQ_WideString RoundToText(double value, int digits);

constexpr int kMaxTextLength = 1'000'000;  // that a function makes from numbers

// ---- Functions of the runtime, as rows of a table ----

enum class Domain { kAny, kPositive, kNotNegative };  // anything else is an argument mismatch

struct FormCalcFunction {
  static constexpr int kAnyNumber = std::numeric_limits<int>::max();

  std::u16string_view name;
  Value (*call)(FormCalcRuntime&, FormCalcArguments, const FormCalcFunction&);
  int least = 0, most = kAnyNumber;         // arguments
  std::array<Domain, 5> domains = {};       // of numbers
  int null_tested = kAnyNumber;             // if any of so many arguments is null, so is the result
  std::u16string_view name_in_errors = {};  // if it differs
  int count_error = kMessageArgumentCount;
};

// Calls a function, or throws xfa::ScriptError.
Value CallFormCalc(FormCalcRuntime& runtime, const FormCalcFunction& function, FormCalcArguments arguments);

// Returns what a script's exception says.
CJXQ_WideString DescribeError(FormCalcHost& host, const ScriptError& error);

// All that translated scripts call, in the order in which the runtime's object shows them.
std::vector<const FormCalcFunction*> GetFormCalcFunctions();
const FormCalcFunction* FindFormCalcFunction(std::u16string_view name);

}  // namespace xfa
