// The functions of FormCalc that choose between values or test them.

#include <algorithm>

#include "base/ascii.h"
#include "base/numbers.h"
#include "xfa/formcalc/functions/groups.h"

namespace {

using xfa::ObjectList;
using xfa::Value;

// The nth of the values that follow; each object of a list counts.
Value Choose(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  // A null index gives null, while an index below 1 or past the last value gives empty text.
  if (arguments[0].IsNull()) return nullptr;
  int64_t left = base::ToIntClamped(runtime.ToDoubleValue(arguments[0]));
  if (left < 1) return u"";
  for (const Value& argument : arguments.subspan(1)) {
    const ObjectList* const list = argument.AsList();
    const int64_t count = list ? static_cast<int64_t>(list->objects.size()) : 1;
    // Relies on ExpandArgument returning a value for each object of the list. In Choose(3, list of
    // 2, "c") the list lowers `left` from 3 to 1, and "c" is then the first of the rest.
    if (left <= count) return runtime.ToText(runtime.ExpandArgument(argument)[left - 1]);
    left -= count;
  }
  return u"";
}

// Looks at the argument without resolving it, so a field whose value is null still exists, while
// the plain number 0 does not.
Value Exists(FormCalcRuntime&, FormCalcArguments arguments) {
  return int{arguments[0].IsObject() || arguments[0].IsList()};
}

Value HasValue(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const Value value = runtime.ResolveArgument(arguments[0]);
  const CJXQ_WideString* const text = value.AsText();
  // A number or boolean counts whatever it is, even 0. Null and undefined do not, and text needs
  // at least one character that is not a space.
  if (!text) return int{value.IsNumber() || value.IsBoolean()};
  return int{std::ranges::any_of(*text, [](char16_t c) { return !base::IsAsciiSpace(c); })};
}

// The type of the first value decides how both are compared.
bool Matches(const FormCalcRuntime& runtime, const Value& value, const Value& candidate) {
  // Null matches nothing but null. A number matches text that reads as the same number, so
  // Oneof(1, "1") is 1. An undefined value matches nothing, as it fails all the tests down to the
  // last line.
  if (value.IsNull()) return candidate.IsNull();
  if (value.IsText()) return runtime.ToText(value) == runtime.ToText(candidate);
  if (value.IsNumber())
    return xfa::AreEqualNumbers(runtime.ToDoubleValue(value), runtime.ToDoubleValue(candidate));
  return value.IsBoolean() && (runtime.ToDoubleValue(value) != 0) == (runtime.ToDoubleValue(candidate) != 0);
}

// Lists are expanded, so each object is a candidate of its own. Null candidates are kept, because
// a null value has to find them.
Value Oneof(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const Value value = runtime.ResolveArgument(arguments[0]);
  return int{std::ranges::any_of(runtime.ExpandArguments(arguments.subspan(1)),
                                 [&](const Value& candidate) { return Matches(runtime, value, candidate); })};
}

Value Within(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const Value value = runtime.ResolveArgument(arguments[0]);
  // This is undefined, not null.
  if (value.IsNull()) return {};
  if (value.IsNumber()) {
    // Both ends belong to the range. NaN fails both comparisons and gives 0.
    const double number = runtime.ToDoubleValue(value);
    return int{number >= runtime.ToDoubleValue(arguments[1]) &&
               number <= runtime.ToDoubleValue(arguments[2])};
  }
  // A value that is not a number is compared as text, and so are the bounds, even if they are
  // numbers. The order is that of the UTF-8 bytes, in which case matters.
  const CJXQ_ByteString text = runtime.ToText(value).UTF8Encode();
  return int{text >= runtime.ToText(arguments[1]).UTF8Encode() &&
             text <= runtime.ToText(arguments[2]).UTF8Encode()};
}

Value If(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const Value condition = runtime.ResolveArgument(arguments[0]);
  // These pointers reach into `condition`, which therefore has to stay alive while they are used.
  const CJXQ_WideString* const text = condition.AsText();
  const double* const number = condition.AsNumber();
  // Any text that is not empty is true, even "0". A number is true unless it is 0 or NaN, which
  // differs from itself. Of the rest, just the boolean true counts, so null chooses the third
  // argument.
  const bool is_true = text     ? !text->empty()
                       : number ? *number != 0 && *number == *number
                                : condition == Value(true);
  return runtime.ResolveArgument(arguments[is_true ? 1 : 2]);
}

// An empty script gives null without bothering the host.
Value Eval(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const CJXQ_WideString script = runtime.ToText(arguments[0]);
  return script.empty() ? Value(nullptr) : runtime.GetHost().RunFormCalc(script);
}

// Makes a variable keep the object rather than its value.
Value Ref(FormCalcRuntime&, FormCalcArguments arguments) {
  const Value& value = arguments[0];
  // A null becomes a reference to no object, which is marked as a reference all the same.
  if (value.IsNull()) return ObjectList{.is_reference = true};
  if (CXFA_Object* const object = value.AsObject())
    return ObjectList{.objects = {object}, .is_reference = true};
  if (const ObjectList* const list = value.AsList()) {
    // A list that names a property, or that is empty, has no object to refer to. Of a longer list
    // the first object is kept.
    if (!list->property.empty() || list->objects.empty()) ThrowScriptError(xfa::kMessageArgumentMismatch);
    return ObjectList{.objects = {list->objects[0]}, .is_reference = true};
  }
  if (value.IsUndefined()) ThrowScriptError(xfa::kMessageArgumentMismatch);
  return value;
}

// The functions above index their arguments without testing the count, so the minimum here must
// cover the highest index they read: If reads arguments[2] and needs 3. Choose and Oneof have no
// upper limit.
constexpr xfa::FormCalcFunction kChoices[] = {
    xfa::CallWith<Choose>(u"Choose", 2),        xfa::CallWith<Exists>(u"Exists", 1, 1),
    xfa::CallWith<HasValue>(u"HasValue", 1, 1), xfa::CallWith<Oneof>(u"Oneof", 2),
    xfa::CallWith<Within>(u"Within", 3, 3),     xfa::CallWith<If>(u"If", 3, 3),
    xfa::CallWith<Eval>(u"Eval", 1, 1),         xfa::CallWith<Ref>(u"Ref", 1, 1),
};

}  // namespace

std::span<const xfa::FormCalcFunction> xfa::GetChoiceFunctions() { return kChoices; }
