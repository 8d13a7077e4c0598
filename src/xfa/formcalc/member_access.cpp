// "a.b[2]" and "a..b" in FormCalc: objects of the form, found by name.

#include "base/number_text.h"
#include "xfa/formcalc/function.h"
#include "xfa/formcalc/operators.h"
#include "xfa/formcalc/translator/translate.h"

namespace {

using xfa::ObjectList;
using xfa::Value;

// The constructor below casts a number from the script to this type, so the order of the
// enumerators is part of what translated scripts rely on.
enum class IndexKind { kNone, kAbsolute, kForward, kBackward };

// The arguments of both accessors, as the translator writes them.
struct MemberAccess {
  MemberAccess(FormCalcRuntime& runtime, FormCalcArguments arguments)
      : container(arguments[0]),
        container_name(runtime.ToText(arguments[1])),
        member(runtime.ToText(arguments[2])) {
    expression = member;
    // Four arguments mean that no index kind was passed, and every match is wanted: "b" becomes
    // "b[*]". With five, the kind and the index follow the member.
    if (arguments.size() == 4) {
      expression += u"[*]";
      return;
    }
    const IndexKind kind = static_cast<IndexKind>(runtime.ToIntegerValue(arguments[3]));
    if (kind == IndexKind::kNone) return;
    // Held in 64 bits so that negating the smallest int for kBackward cannot overflow.
    const int64_t index = runtime.ToIntegerValue(arguments[4]);
    expression += u'[';
    // With index 2, "b" becomes "b[2]" for kAbsolute, "b[+2]" for kForward and "b[-2]" for
    // kBackward. A negative forward index brings its own sign, hence the test for a positive one.
    if (kind == IndexKind::kForward && index > 0) expression += u'+';
    expression.append(Int64ToWideText(kind == IndexKind::kBackward ? -index : index)) += u']';
  }

  Value container;
  CJXQ_WideString container_name, member, expression;
};

using Resolve = SomResult (*)(xfa::FormCalcHost&, CXFA_Object* container, const MemberAccess&);

SomResult ResolveDot(xfa::FormCalcHost& host, CXFA_Object* container, const MemberAccess& access) {
  // Without a container the name is looked up from the object whose script is running, among
  // siblings and parents rather than children.
  if (!container)
    return host.ResolveSom(host.GetCurrentThis(), access.expression, xfa::kSomSiblings | xfa::kSomParent);
  if (access.member.empty()) {  // "f()[2]": the second one like it
    // The expression is only an index such as "[2]" here, so the container's own name goes in
    // front and the search runs among its siblings.
    const CJXQ_WideString expression = host.GetSomName(*container) + access.expression;
    return host.ResolveSom(container, expression, xfa::kSomSiblings);
  }
  // A bare "*" asks for children alone; with the wider style it would take in attributes and
  // properties too.
  const unsigned style = access.expression == u"*"
                             ? unsigned{xfa::kSomChildren}
                             : xfa::kSomChildren | xfa::kSomAttributes | xfa::kSomProperties;
  return host.ResolveSom(container, access.expression, style);
}

SomResult ResolveDotDot(xfa::FormCalcHost& host, CXFA_Object* container, const MemberAccess& access) {
  return host.ResolveSom(container, access.expression, xfa::kSomAnyChild);
}

// Adds what one container gave to the common list. Objects go in as they are. For an attribute,
// the objects that it holds go in; if it holds plain data, the list gets the owner plus the
// member's name as property, which ResolveArgument and AssignValue later use to read or write it.
void AddResult(xfa::FormCalcHost& host, const SomResult& result, CXFA_Object* container,
               const MemberAccess& access, ObjectList& found) {
  if (result.type != SomResult::Type::kAttribute || !result.attribute) {
    found.objects.insert(found.objects.end(), result.objects.begin(), result.objects.end());
    found.property.clear();
    return;
  }
  bool holds_objects = false;
  for (CXFA_Object* const object : result.objects) {
    if (CXFA_Object* const value = host.ReadObjectAttribute(*object, *result.attribute)) {
      found.objects.push_back(value);
      holds_objects = true;
    }
  }
  found.property = holds_objects ? CJXQ_WideString() : access.member;
  if (holds_objects) return;
  // The property is read by name from the container itself. Only a lookup that had no container
  // has to name the objects that the resolver found.
  if (container) {
    found.objects.push_back(container);
  } else {
    found.objects.insert(found.objects.end(), result.objects.begin(), result.objects.end());
  }
}

template <Resolve kResolve>
Value Access(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  // Picks the containers, resolves the member in each and merges the results. A list or object
  // passed as a value wins over the container's name; the name serves only when the value is
  // neither.
  const MemberAccess access(runtime, arguments);
  xfa::FormCalcHost& host = runtime.GetHost();

  std::vector<CXFA_Object*> containers;
  if (const ObjectList* const list = access.container.AsList()) {
    containers = list->objects;
  } else if (CXFA_Object* const object = access.container.AsObject()) {
    containers = {object};
  } else if (access.container.IsNull() && access.container_name.empty()) {
    // The single null entry makes the loop below run once, so that ResolveDot can start from the
    // current object.
    containers = {nullptr};
  } else if (!access.container_name.empty()) {
    const SomResult result =
        host.ResolveSom(host.GetCurrentThis(), access.container_name,
                        xfa::kSomChildren | xfa::kSomProperties | xfa::kSomSiblings | xfa::kSomParent);
    // A name stands for its first object only, unlike a list, whose objects are all searched.
    if (result.type == SomResult::Type::kObjects && !result.objects.empty()) containers = {result.objects[0]};
  }

  ObjectList found;
  for (CXFA_Object* const container : containers) {
    const SomResult result = kResolve(host, container, access);
    if (!result.objects.empty()) AddResult(host, result, container, access, found);
  }
  // A container without a match is passed over; it is an error only if none of them has one. A
  // container that was not found ends here as well, since the loop then has nothing to visit.
  if (found.objects.empty()) ThrowScriptError(xfa::kMessageNoObject, {access.member, access.expression});
  return found;
}

Value Translate(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const CJXQ_WideString script = runtime.ToText(arguments[0]);
  // Returns the translated text without running it. An empty script is refused before the
  // translator sees it.
  if (script.empty()) ThrowScriptError(xfa::kMessageArgumentMismatch);
  std::u16string javascript, error;
  if (!FormCalcToJavaScript(script, javascript, error)) ThrowScriptError(xfa::kMessageCompilerError);
  return CJXQ_WideString(std::move(javascript));
}

constexpr xfa::FormCalcFunction Accessor(xfa::FormCalcFunction function) {
  // CallFormCalc then reports a wrong number of arguments as a compiler error, without the
  // function's name.
  function.count_error = xfa::kMessageCompilerError;
  return function;
}

constexpr xfa::FormCalcFunction kAccessors[] = {
    Accessor(xfa::CallWith<Access<ResolveDot>>(u"dot_accessor", 4, 5)),
    Accessor(xfa::CallWith<Access<ResolveDotDot>>(u"dotdot_accessor", 4, 5)),
    xfa::CallWith<Translate>(u"Translate", 1, 1),
};

}  // namespace

std::span<const xfa::FormCalcFunction> xfa::GetAccessors() { return kAccessors; }
