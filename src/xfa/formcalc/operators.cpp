// FormCalc's operators. They know null, which is no 0, and take text for the number that it shows.

#include "xfa/formcalc/operators.h"

#include <algorithm>
#include <compare>

#include "base/wide_string.h"

namespace {

using xfa::FormCalcFunction;
using xfa::ObjectList;
using xfa::Value;

// The operands, reduced.
struct Operands {
  // The numbers are made from the resolved operands, so left and right must stay declared before
  // them: members are initialized in the order of declaration. Null becomes 0 here, which is why
  // AreNull and IsEitherNull look at the values instead.
  Operands(FormCalcRuntime& runtime, FormCalcArguments arguments)
      : left(runtime.ResolveArgument(arguments[0])),
        right(runtime.ResolveArgument(arguments[1])),
        left_number(runtime.ToDoubleValue(left)),
        right_number(runtime.ToDoubleValue(right)) {}

  bool AreNull() const { return left.IsNull() && right.IsNull(); }
  bool IsEitherNull() const { return left.IsNull() || right.IsNull(); }

  Value left, right;
  double left_number, right_number;
};

const CXFA_Object* ReferredObject(const Value& value) {
  const ObjectList* const list = value.AsList();
  // Only a list marked as a reference counts, and only its first object. A plain object gives
  // null, so AreEqual then goes by values.
  return list && list->is_reference && !list->objects.empty() ? list->objects[0] : nullptr;
}

// Text is compared as text, anything else as numbers. Null equals only null, and is neither less nor greater.
std::partial_ordering Compare(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const Operands operands(runtime, arguments);
  // This has to come before the numbers are compared, where null would equal 0.
  if (operands.IsEitherNull())
    return operands.AreNull() ? std::partial_ordering::equivalent : std::partial_ordering::unordered;
  const CJXQ_WideString* const left = operands.left.AsText();
  const CJXQ_WideString* const right = operands.right.AsText();
  // Both sides must be text. "10" is less than "9" by its bytes, but "10" against the number 9 is
  // compared as 10 and 9 and is greater.
  if (left && right) {
    const CJXQ_ByteString left_bytes = left->UTF8Encode(), right_bytes = right->UTF8Encode();
    return left_bytes.compare(right_bytes) <=> 0;
  }
  // Tested before the ordering so that all comparisons agree about rounding noise: 0.1 + 0.2 and
  // 0.3 are equal, hence "<=" holds and "<" does not. NaN equals nothing and ends up unordered.
  if (xfa::AreEqualNumbers(operands.left_number, operands.right_number))
    return std::partial_ordering::equivalent;
  return operands.left_number <=> operands.right_number;
}

bool AreEqual(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const CXFA_Object* const object = ReferredObject(arguments[0]);
  // Two references to one object are equal without a look at its value. References to different
  // objects can still be equal by what they hold.
  return (object && object == ReferredObject(arguments[1])) || Compare(runtime, arguments) == 0;
}

// The int makes the result 1 or 0 instead of a boolean. An unordered result fails each of the four
// ordering tests: for null and 5, "<" and ">=" both give 0, while "<>" gives 1 because it negates
// AreEqual. Two nulls satisfy "=", "<=" and ">=".
Value Equality(FormCalcRuntime& runtime, FormCalcArguments a) { return int{AreEqual(runtime, a)}; }
Value NotEquality(FormCalcRuntime& runtime, FormCalcArguments a) { return int{!AreEqual(runtime, a)}; }
Value Less(FormCalcRuntime& runtime, FormCalcArguments a) { return int{Compare(runtime, a) < 0}; }
Value LessEqual(FormCalcRuntime& runtime, FormCalcArguments a) { return int{Compare(runtime, a) <= 0}; }
Value Greater(FormCalcRuntime& runtime, FormCalcArguments a) { return int{Compare(runtime, a) > 0}; }
Value GreaterEqual(FormCalcRuntime& runtime, FormCalcArguments a) { return int{Compare(runtime, a) >= 0}; }

// Null only if both operands are.
template <auto kCalculate>
Value Calculate(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const Operands operands(runtime, arguments);
  // With one null operand the other is calculated with 0, so null + 5 is 5. Because this test
  // comes first, null / null is null, whereas 5 / null reaches Divide and throws.
  if (operands.AreNull()) return nullptr;
  return kCalculate(operands.left_number, operands.right_number);
}

double Add(double a, double b) { return a + b; }
double Subtract(double a, double b) { return a - b; }
double Multiply(double a, double b) { return a * b; }
double Divide(double a, double b) {
  // Floating-point division would quietly give infinity or NaN. Text that is no number counts as 0
  // and ends here too.
  if (b == 0) ThrowScriptError(xfa::kMessageDivideByZero);
  return a / b;
}
// Both operands are already reduced when this runs, so neither "or" nor "and" skips its right
// side.
int Or(double a, double b) { return a != 0 || b != 0; }
int And(double a, double b) { return a != 0 && b != 0; }

template <auto kCalculate>
Value CalculateOne(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const Value value = runtime.ResolveArgument(arguments[0]);
  // Null stays null for each of these operators: "not" of null is null, not 1. Undefined is no
  // null, so it counts as 0 and its "not" is 1.
  if (value.IsNull()) return nullptr;
  return kCalculate(runtime.ToDoubleValue(value));
}

double Positive(double value) { return value; }
// Subtracting from 0 keeps zero positive, where a unary minus would make it -0.
double Negative(double value) { return 0 - value; }
int Not(double value) { return value == 0; }

// Gives every object of the target the value. The result is the value.
Value AssignValue(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  xfa::FormCalcHost& host = runtime.GetHost();
  // The value is reduced before anything is written, so every target gets the same one, even if a
  // target is also the source.
  const Value value = runtime.ResolveArgument(arguments[1]);
  ObjectList targets;
  // A target that is neither a list nor an object leaves this empty; nothing is written then, and
  // the value is still returned.
  if (const ObjectList* const list = arguments[0].AsList()) targets = *list;
  if (CXFA_Object* const object = arguments[0].AsObject()) targets.objects = {object};
  for (CXFA_Object* const object : targets.objects) {
    if (!targets.property.empty()) {
      host.WriteProperty(*object, targets.property, value);
    } else if (!host.WriteDefaultValue(*object, value)) {
      ThrowScriptError(xfa::kMessageNoDefaultProperty);
    }
  }
  return value;
}

// ---- What translated scripts do with values ----

bool IsObject(const Value& value) { return value.IsObject() || value.IsList(); }

// Both tests look at the number of arguments themselves and answer false for a wrong one.
Value IsFormCalcObject(FormCalcRuntime&, FormCalcArguments a) { return a.size() == 1 && IsObject(a[0]); }
Value IsFormCalcArray(FormCalcRuntime&, FormCalcArguments a) { return a.size() == 1 && a[0].IsList(); }

Value GetValue(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  return runtime.ResolveArgument(arguments[0]);
}

Value GetObject(FormCalcRuntime&, FormCalcArguments arguments) {
  const ObjectList* const list = arguments[0].AsList();
  if (!list) return arguments[0];
  // An empty list gives undefined. Otherwise only the first object remains, and the list's
  // property is dropped.
  return list->objects.empty() ? Value() : Value(list->objects[0]);
}

// What a variable keeps: the value, unless it is made a reference.
Value FilterVariable(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const ObjectList* const list = arguments[0].AsList();
  // A reference stays a list, so later reads follow the object's current value. Anything else is
  // reduced now and no longer changes with the form.
  return list && list->is_reference ? arguments[0] : runtime.ResolveArgument(arguments[0]);
}

constexpr FormCalcFunction Operator(FormCalcFunction function, int operands = 2) {
  function.least = function.most = operands;
  // A wrong number of operands is then reported as a compiler error rather than as a wrong call by
  // the script's author.
  function.count_error = xfa::kMessageCompilerError;
  return function;
}

constexpr FormCalcFunction kOperators[] = {
    Operator(xfa::CallWith<CalculateOne<Positive>>(u"positive_operator"), 1),
    Operator(xfa::CallWith<CalculateOne<Negative>>(u"negative_operator"), 1),
    Operator(xfa::CallWith<Calculate<Or>>(u"logical_or_operator")),
    Operator(xfa::CallWith<Calculate<And>>(u"logical_and_operator")),
    Operator(xfa::CallWith<CalculateOne<Not>>(u"logical_not_operator"), 1),
    Operator(xfa::CallWith<Equality>(u"equality_operator")),
    Operator(xfa::CallWith<NotEquality>(u"notequality_operator")),
    Operator(xfa::CallWith<Less>(u"less_operator")),
    Operator(xfa::CallWith<LessEqual>(u"lessequal_operator")),
    Operator(xfa::CallWith<Greater>(u"greater_operator")),
    Operator(xfa::CallWith<GreaterEqual>(u"greaterequal_operator")),
    Operator(xfa::CallWith<Calculate<Add>>(u"plus_operator")),
    Operator(xfa::CallWith<Calculate<Subtract>>(u"minus_operator")),
    Operator(xfa::CallWith<Calculate<Multiply>>(u"multiple_operator")),
    Operator(xfa::CallWith<Calculate<Divide>>(u"divide_operator")),
    Operator(xfa::CallWith<AssignValue>(u"assign_value_operator")),
    xfa::CallWith<IsFormCalcObject>(u"is_fm_object"),
    xfa::CallWith<IsFormCalcArray>(u"is_fm_array"),
    Operator(xfa::CallWith<GetValue>(u"get_fm_value"), 1),
    Operator(xfa::CallWith<GetObject>(u"get_fm_jsobj"), 1),
    Operator(xfa::CallWith<FilterVariable>(u"fm_var_filter"), 1),
};

}  // namespace

std::span<const FormCalcFunction> xfa::GetOperators() { return kOperators; }

std::vector<Value> xfa::ConcatFormCalcObjects(FormCalcArguments arguments) {
  std::vector<Value> values;
  for (const Value& argument : arguments) {
    const ObjectList* const list = argument.AsList();
    if (!list) {
      values.push_back(argument);
      continue;
    }
    // An empty list adds nothing, so the result can be shorter than the arguments as well as
    // longer.
    for (CXFA_Object* const object : list->objects) {
      if (list->property.empty()) {
        values.emplace_back(object);
      } else {
        // A list that stands for a property is split into lists of one object each. A bare object
        // would lose the property's name and be read by its default value instead.
        values.emplace_back(ObjectList{.objects = {object}, .property = list->property});
      }
    }
  }
  return values;
}
