/*
 * Reduces FormCalc's values to plain ones, converts between numbers and text, and calls functions
 * from their table rows. The conversions first pass their value to ResolveArgument, which asks the
 * host for what an object stands for, so they accept objects and lists as readily as numbers.
 * CallFormCalc checks the number of arguments before a function runs; errors are thrown, and
 * DescribeError later turns one into text with the host's message. The runtime keeps just a
 * reference to its host, which has to outlive it.
 */
#include "xfa/formcalc/runtime.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/number_text.h"
#include "base/numbers.h"
#include "xfa/locale/canonical_value.h"
#include "xfa/locale/decimal.h"

namespace xfa {

// Writes the number with one digit before the point and 14 behind it, then reads it back:
// 0.30000000000000004 becomes "3.00000000000000e-01" and so 0.3. Near the largest double the
// rounded text can exceed the range; from_chars then leaves the value as it was.
double RoundToSureDigits(double value) {
  if (!std::isfinite(value)) return value;
  char digits[40];
  const char* const end =
      std::to_chars(digits, std::end(digits), value, std::chars_format::scientific, 14).ptr;
  std::from_chars(digits, end, value);
  return value;
}

// The tolerance is relative, as it comes from the leading digits: 1e-20 does not equal 0.
bool AreEqualNumbers(double a, double b) { return a == b || RoundToSureDigits(a) == RoundToSureDigits(b); }

CJXQ_WideString NumberToText(double value) {
  if (std::isnan(value)) return u"NaN";
  if (std::isinf(value)) return value > 0 ? u"Infinity" : u"-Infinity";
  value = RoundToSureDigits(value);
  // Catches negative zero too, which would otherwise be written as "-0".
  if (value == 0) return u"0";
  // Within these limits the number is written out, beyond them with an exponent: 0.000001 stays
  // plain, 1e-7 becomes "1e-07". They also keep the plain form short enough for the buffer.
  const bool is_plain = std::abs(value) >= 1e-6 && std::abs(value) < 1e21;
  char text[64];
  const char* const end = is_plain
                              ? std::to_chars(text, std::end(text), value, std::chars_format::fixed).ptr
                              : std::to_chars(text, std::end(text), value, std::chars_format::scientific).ptr;
  return CJXQ_WideString::FromLatin1({text, static_cast<size_t>(end - text)});
}

CJXQ_WideString RoundToText(double value, int digits) {
  if (!std::isfinite(value)) return NumberToText(value);
  digits = std::clamp(digits, 0, CJXQ_DecimalNumber::kMaxScale);
  // The limit is on the value shifted by its digits: 1.005 with two digits gives 100.5 and takes
  // the decimal path. Larger values are formatted from the binary number.
  if (std::abs(value) * std::pow(10.0, digits) < 7e28) return CJXQ_DecimalNumber(value, digits).ToText();
  return CJXQ_WideString::Format(u"%.*f", digits, value);
}

Value CallFormCalc(FormCalcRuntime& runtime, const FormCalcFunction& function, FormCalcArguments arguments) {
  // Limited before the cast, so that a huge count cannot turn negative. Both bounds of the
  // function are inclusive.
  const int count = static_cast<int>(std::min<size_t>(arguments.size(), FormCalcFunction::kAnyNumber));
  if (count < function.least || count > function.most) {
    const std::u16string_view name =
        function.name_in_errors.empty() ? function.name : function.name_in_errors;
    if (function.count_error != kMessageArgumentCount) ThrowScriptError(function.count_error);
    ThrowScriptError(kMessageArgumentCount, {CJXQ_WideString(name)});
  }
  return function.call(runtime, arguments, function);
}

CJXQ_WideString DescribeError(FormCalcHost& host, const ScriptError& error) {
  std::u16string text = CJXQ_WideString::FromLatin1(host.LoadMessage(error.message));
  size_t start = 0;
  for (const CJXQ_WideString& argument : error.arguments) {
    // Placeholders are filled from left to right. Arguments without a placeholder are dropped, and
    // placeholders without an argument stay in the text.
    const size_t place = text.find(u"%ls", start);
    if (place == text.npos) break;
    text.replace(place, 3, argument);
    // Going on behind the inserted text keeps a "%ls" inside an argument from being filled by the
    // next one.
    start = place + argument.size();
  }
  return CJXQ_WideString(std::move(text));
}

}  // namespace xfa

using xfa::ObjectList;
using xfa::Value;

Value FormCalcRuntime::ValueOf(CXFA_Object& object, CJXQ_WideView property) const {
  return property.empty() ? host_.ReadDefaultValue(object) : host_.ReadProperty(object, property);
}

Value FormCalcRuntime::ResolveArgument(const Value& value) const {
  if (CXFA_Object* const object = value.AsObject()) return host_.ReadDefaultValue(*object);
  const ObjectList* const list = value.AsList();
  if (!list) return value;
  if (!list->objects.empty()) return ValueOf(*list->objects[0], list->property);
  // An empty reference counts as null, any other empty list as undefined. Calculate and Compare
  // treat the two differently.
  return list->is_reference ? Value(nullptr) : Value();
}

bool FormCalcRuntime::IsEmptyValue(const Value& value) const {
  const ObjectList* const list = value.AsList();
  // The list is tested by itself because an empty one may resolve to undefined, which IsNull would
  // not report.
  return (list && list->objects.empty()) || ResolveArgument(value).IsNull();
}

double FormCalcRuntime::ToDoubleValue(const Value& value) const {
  const Value plain = ResolveArgument(value);
  if (const double* const number = plain.AsNumber()) return *number;
  if (const bool* const truth = plain.AsBoolean()) return *truth;
  if (const CJXQ_WideString* const text = plain.AsText()) return NumberTextToDouble(*text);
  return 0;
}

int FormCalcRuntime::ToIntegerValue(const Value& value) const {
  const Value plain = ResolveArgument(value);
  if (const CJXQ_WideString* const text = plain.AsText()) return WideStringToInt(*text);
  return base::ToIntClamped(ToDoubleValue(plain));
}

CJXQ_WideString FormCalcRuntime::ToText(const Value& value) const {
  const Value plain = ResolveArgument(value);
  if (const CJXQ_WideString* const text = plain.AsText()) return *text;
  // Booleans become the numbers that FormCalc uses for them. Null and undefined end as empty text.
  if (const bool* const truth = plain.AsBoolean()) return *truth ? u"1" : u"0";
  if (const double* const number = plain.AsNumber()) return xfa::NumberToText(*number);
  return {};
}

std::vector<Value> FormCalcRuntime::ExpandArgument(const Value& value) const {
  const ObjectList* const list = value.AsList();
  // A single value always gives one entry, possibly null, but a list gives one per object and none
  // if it is empty. Callers cannot infer the number of arguments from the result.
  if (!list) return {ResolveArgument(value)};
  std::vector<Value> values;
  for (CXFA_Object* const object : list->objects) values.push_back(ValueOf(*object, list->property));
  return values;
}

std::vector<Value> FormCalcRuntime::ExpandArguments(FormCalcArguments arguments) const {
  std::vector<Value> values;
  for (const Value& argument : arguments)
    std::ranges::move(ExpandArgument(argument), std::back_inserter(values));
  return values;
}
