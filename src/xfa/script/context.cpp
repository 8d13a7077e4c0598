/*
 * Runs the scripts of a form and answers the engine when they read, write or call something of the
 * form. RunScript translates FormCalc to JavaScript, notes the language and "this" for the time of
 * the run and executes the text. Names in the script come back through GetNamed and SetNamed of
 * the native objects, which lead to ReadMember, WriteMember, ReadGlobal and WriteGlobal; these
 * search the form, and some fall back to the host. Scripts of variables run in contexts of their
 * own. The destructor cuts all natives off from the form, since the engine may outlive it.
 */
#include "xfa/script/context.h"

#include <v8-exception.h>
#include <v8-external.h>
#include <v8-function.h>
#include <v8-isolate.h>
#include <v8-primitive.h>

#include <algorithm>
#include <utility>

#include "base/scope_exit.h"
#include "pdf/sdk/xfa_providers.h"
#include "scripting/engine/messages.h"
#include "scripting/engine/scope.h"
#include "xfa/formcalc/translator/names.h"
#include "xfa/formcalc/translator/translate.h"
#include "xfa/model/document.h"
#include "xfa/script/form_scripts.h"
#include "xfa/script/property_table.h"

using xfa::FormGlobal;
using xfa::FormObject;
using xfa::ScriptType;
using xfa::Value;

namespace {

constexpr scripting::NativeClass kObjectClass = {.name = "XFAObject",
                                                 .kind = scripting::ObjectKind::Dynamic,
                                                 .create = scripting::Create<FormObject>,
                                                 .has_named_properties = true,
                                                 .own_names_first = true};
constexpr scripting::NativeClass kRootClass = {.name = "Root",
                                               .kind = scripting::ObjectKind::Global,
                                               .create = scripting::Create<FormGlobal>,
                                               .has_named_properties = true,
                                               .own_names_first = true};

// Errors of members reach the script as ordinary ones, with the application's text.
template <class Function>
void GuardMember(XfaDocument& document, const Function& function) {
  CJXQ_WideString message;
  // No C++ exception may leave this function, as V8 calls the members that use it and can't be
  // unwound. Results travel through captured variables, which keep their first value, such as an
  // empty optional, if the function throws.
  try {
    return function();
  } catch (const xfa::ScriptError& error) {
    xfa::DocumentFormCalcHost host(document);
    message = xfa::DescribeError(host, error);
  } catch (const scripting::TextTooLong&) {
    message = scripting::JSGetMessage(scripting::MessageId::ValueTooLong);
  } catch (const std::exception&) {
    message = u"An unhandled error!";
  }
  // V8 only notes the error here; the script meets it once the native callback has returned.
  v8::Isolate::GetCurrent()->ThrowException(
      v8::Exception::Error(CJS_ScriptValue(message).GetHandle().As<v8::String>()));
}

// Callers of ResolveName try these two in turn, so a child named "Total" wins over a sibling named
// "Total".
constexpr unsigned kOwnNames = xfa::kSomChildren | xfa::kSomAttributes | xfa::kSomProperties;
constexpr unsigned kNamesAround = xfa::kSomSiblings | xfa::kSomParent;

}  // namespace

// ---- Objects, as the engine asks for them ----

std::optional<CJS_ScriptValue> FormObject::GetNamed(std::u16string_view name) {
  // Stays empty once the form has gone, or if the lookup throws.
  std::optional<CJS_ScriptValue> value;
  if (scripts && object)
    GuardMember(object->GetDocument(), [&] { value = scripts->ReadMember(*object, name); });
  return value;
}

bool FormObject::SetNamed(std::u16string_view name, const CJS_ScriptValue& value) {
  if (scripts && object)
    GuardMember(object->GetDocument(), [&] { scripts->WriteMember(*object, name, value); });
  // True even after an error or without a form, so the engine doesn't take the value for a
  // property of its own.
  return true;
}

std::optional<CJS_ScriptValue> FormGlobal::GetNamed(std::u16string_view name) {
  std::optional<CJS_ScriptValue> value;
  if (scripts && object)
    GuardMember(object->GetDocument(), [&] { value = scripts->ReadGlobal(*this, name); });
  return value;
}

bool FormGlobal::SetNamed(std::u16string_view name, const CJS_ScriptValue& value) {
  // Unlike in FormObject, the answer counts here: false leaves the value to the engine.
  bool is_stored = false;
  if (scripts && object)
    GuardMember(object->GetDocument(), [&] { is_stored = scripts->WriteGlobal(*this, name, value); });
  return is_stored;
}

// ---- What FormCalc takes an object for ----

namespace xfa {

Value FormValues::ReadDefaultValue(CXFA_Object& object) { return ReadProperty(object, u"{default}"); }

bool FormValues::WriteDefaultValue(CXFA_Object& object, const Value& value) {
  // The result tells only whether the object is a node. WriteProperty passes over an element
  // without a "{default}" attribute.
  if (!object.IsNode()) return false;
  WriteProperty(object, u"{default}", value);
  return true;
}

Value FormValues::ReadProperty(CXFA_Object& object, CJXQ_WideView name) {
  const Member* const member = XfaFindScriptAttribute(object.GetElementId(), name);
  // An unknown name reads as null and is not an error.
  return member ? member->get(object, *member) : Value(nullptr);
}

void FormValues::WriteProperty(CXFA_Object& object, CJXQ_WideView name, const Value& value) {
  const Member* const member = XfaFindScriptAttribute(object.GetElementId(), name);
  if (!member) return;
  // An attribute without a setter is read-only and raises its own error, which GuardMember hands
  // to the script that caused the write.
  if (!member->set) ThrowScriptError(member->set_error);
  member->set(object, *member, value);
}

CXFA_Object* FormValues::ReadObjectAttribute(CXFA_Object& object, const xfa::Member& attribute) {
  // The flag is asked first, so a search doesn't run the getters of plain attributes.
  return attribute.is_object ? attribute.get(object, attribute).AsObject() : nullptr;
}

}  // namespace xfa

// ---- The context ----

std::unique_ptr<IXFA_ScriptContext> CreateScriptContext(XfaDocument& document, pdf::ScriptRuntime& runtime) {
  auto context = std::dynamic_pointer_cast<XFAJSContext>(runtime.CreateContext());
  // A context of another kind, or none at all, gives null instead of a script context.
  return context ? std::make_unique<CXFA_ScriptContext>(document, std::move(context)) : nullptr;
}

CXFA_ScriptContext::CXFA_ScriptContext(XfaDocument& document, std::shared_ptr<XFAJSContext> context)
    : document_(document),
      context_(std::move(context)),
      resolver_(document, *this),
      values_(document),
      formcalc_(values_) {}

CXFA_ScriptContext::~CXFA_ScriptContext() {
  CJS_Runtime* const runtime = context_->GetRuntime();
  // Without a runtime there is nothing left to disconnect, and before StartOnce nothing has been
  // connected.
  if (!runtime || !has_started_) return;
  // The document's own scripts may still hold objects of the form.
  const scripting::ScriptScope scope(*context_);
  // The engine has to lose its pointers to formcalc_ and to this object before they end.
  xfa::ConnectFormCalc(context_->GetGlobalObject(), nullptr, nullptr);
  SetUpGlobal(*context_, nullptr, nullptr);
  for (const auto& [node, context] : variables_) {
    const scripting::ScriptScope variables_scope(*context);
    SetUpGlobal(*context, nullptr, nullptr);
  }
  // With both pointers null, reads, writes and calls from scripts that still hold the object find
  // no form and do nothing. The native is released last, because the engine may collect it from
  // then on.
  for (const auto& [object, native] : script_objects_) {
    native->object = nullptr;
    native->scripts = nullptr;
    runtime->KeepObject(*native, false);
  }
}

void CXFA_ScriptContext::SetUpGlobal(XFAJSContext& context, CXFA_Object* object,
                                     CXFA_Node* variables_script) {
  auto* const global = context.GetGlobalObject().ToNativeObject<FormGlobal>();
  if (!global) return;
  // A null object disconnects the global, and a document without a root has the same effect:
  // GetNamed then finds nothing.
  global->scripts = object ? this : nullptr;
  global->object = object;
  global->variables_script = variables_script;
}

// Many forms are read and shown without any script.
void CXFA_ScriptContext::StartOnce() {
  // The destructor reads this flag, too, to know whether there is anything to disconnect.
  if (std::exchange(has_started_, true)) return;
  const scripting::NativeClass* const classes[] = {&kRootClass, &kObjectClass, &xfa::GetFormCalcClass()};
  context_->Start(classes);
  const scripting::ScriptScope scope(*context_);
  // Only the main context gets the FormCalc functions; scripts of variables run as JavaScript.
  xfa::ConnectFormCalc(context_->GetGlobalObject(), &formcalc_, this);
}

// While a script runs, or waits for one that it has started.
struct CXFA_ScriptContext::ThisScope {
  // The old values are kept so that runs can nest. If a script for field A starts one for field B,
  // the end of the second brings back A and the language of the first.
  ThisScope(CXFA_ScriptContext& scripts, ScriptType type, CXFA_Object* object)
      : scripts(scripts),
        type(std::exchange(scripts.script_type_, type)),
        object(std::exchange(scripts.this_object_, object)) {}
  ~ThisScope() {
    scripts.script_type_ = type;
    scripts.this_object_ = object;
  }

  CXFA_ScriptContext& scripts;
  const ScriptType type;
  CXFA_Object* const object;
};

xfa::ScriptOutcome CXFA_ScriptContext::RunScript(ScriptType type, CJXQ_WideView script,
                                                 CXFA_Object* this_object) {
  // A missing runtime gives no run and no message, while a stopped one explains itself.
  if (!context_->GetRuntime()) return {};
  if (!context_->GetRuntime()->MayRun()) return {.error = JSGetMessage(scripting::MessageId::Stopped)};
  std::u16string javascript(script);
  std::u16string error;
  // If the translation fails, the engine isn't even started. JavaScript runs as it was given.
  if (type == ScriptType::kFormCalc && !FormCalcToJavaScript(script, javascript, error))
    return {.error = CJXQ_WideString(std::move(error))};

  StartOnce();
  // Must come before GetScriptValue and ValueFrom, which may depend on the language and "this" set
  // here.
  const ThisScope running(*this, type, this_object);
  const scripting::ScriptScope scope(*context_);
  // Set again for each run, so that the global follows the document's current root.
  SetUpGlobal(*context_, document_.GetRoot(), nullptr);
  const CJS_ScriptValue self = this_object ? GetScriptValue(*this_object) : CJS_ScriptValue();
  Value value;
  // Called by ExecuteScript with the script's result, while script_type_ still tells ValueFrom
  // which language gave it.
  const auto take_value = [&](const CJS_ScriptValue& given) {
    value = ValueFrom(given);
    if (type == ScriptType::kFormCalc) value = formcalc_.ResolveArgument(value);
  };
  const xfa::Event* const event = GetCurrentEvent();
  // Decided anew for each run, so that a change event doesn't leave it switched on for the next
  // script.
  context_->SetTyping(event && event->type == xfa::EventType::kChange);
  const pdf::ScriptResult result = context_->ExecuteScript(javascript, self, take_value).result;
  if (!result.ran) return {.error = CJXQ_WideString(result.message)};
  return {.ran = true, .value = std::move(value)};
}

SomResult CXFA_ScriptContext::ResolveSomExpression(CXFA_Object* reference, CJXQ_WideView expression,
                                                   unsigned style, CXFA_Node* bind_item) {
  // The last argument tells the resolver whether a FormCalc script is asking.
  return resolver_.ResolveSomExpression(reference, expression, style, bind_item,
                                        script_type_ == ScriptType::kFormCalc);
}

void CXFA_ScriptContext::AddRunScriptNode(CXFA_Node& node) {
  // Nodes are collected only while a list is set, and each one once: adding A, B and A again
  // leaves A, B.
  if (run_nodes_ && !std::ranges::count(*run_nodes_, &node)) run_nodes_->push_back(&node);
}

void CXFA_ScriptContext::CopyRunScriptNodes(const std::vector<CXFA_Node*>& nodes) {
  // Replaces the whole list, but an empty one leaves what has been collected.
  if (run_nodes_ && !nodes.empty()) *run_nodes_ = nodes;
}

// ---- For names in SOM expressions ----

const xfa::Member* CXFA_ScriptContext::FindScriptAttribute(CXFA_Object& object, CJXQ_WideView name) {
  return XfaFindScriptAttribute(object.GetElementId(), name);
}

CXFA_Object* CXFA_ScriptContext::ReadObjectAttribute(CXFA_Object& object, const xfa::Member& attribute) {
  return values_.ReadObjectAttribute(object, attribute);
}

bool CXFA_ScriptContext::MeetsCondition(CXFA_Object& object, CJXQ_WideView script, bool is_formcalc) {
  const ScriptType type = is_formcalc ? ScriptType::kFormCalc : ScriptType::kJavaScript;
  // This may be a run within a run: the tested object is "this" for the condition, and the outer
  // script gets its own back. A condition that doesn't run counts as not met.
  const xfa::ScriptOutcome outcome = RunScript(type, script, &object);
  return outcome.ran && xfa::FromValue<bool>(outcome.value);
}

// ---- Values ----

namespace {

// The receiver is an object of the form, or the global one.
void CallFormMethod(const v8::FunctionCallbackInfo<v8::Value>& info) {
  // The function carries only the address of its member, so members have to live as long as the
  // functions made from them.
  const auto& member = *static_cast<const xfa::Member*>(info.Data().As<v8::External>()->Value());
  auto* const native = CJS_ScriptValue(info.This()).ToNativeObject<FormObject>();
  // The receiver may be foreign, or its form may have gone; the script then gets undefined.
  if (!native || !native->scripts || !native->object) return;
  GuardMember(native->object->GetDocument(), [&] {
    const CJS_ScriptValue result = native->CallMethod(member, scripting::Arguments(info));
    if (!result.GetHandle().IsEmpty()) info.GetReturnValue().Set(result.GetHandle());
  });
}

}  // namespace

CJS_ScriptValue CXFA_ScriptContext::GetScriptValue(CXFA_Object& object) {
  // Comes first, so that the variables of a script node are there before anything is read from it.
  if (CXFA_Node* const node = object.AsNode()) EnsureVariablesScriptRun(*node);
  // Each object has one native, so a script that asks twice for the same field gets the same
  // object, and === holds.
  FormObject*& native = script_objects_[&object];
  if (!native) {
    CJS_Runtime& runtime = *context_->GetRuntime();
    native = &runtime.NewObjectOfClass<FormObject>(kObjectClass);
    native->scripts = this;
    native->object = &object;
    // The map has only a plain pointer, so the engine must keep the native until the destructor
    // releases it.
    runtime.KeepObject(*native, true);
  }
  return native->GetScriptObject();
}

CXFA_Object* CXFA_ScriptContext::FindObject(const CJS_ScriptValue& value) {
  const auto* const native = value.ToNativeObject<FormObject>();
  // A native of another form, or of one that has gone, doesn't count as an object of this form.
  return native && native->scripts == this ? native->object : nullptr;
}

Value CXFA_ScriptContext::ValueFrom(const CJS_ScriptValue& value) {
  // Only FormCalc takes an array for a list.
  const bool is_formcalc_list = script_type_ == ScriptType::kFormCalc && value.IsArrayObject();
  const scripting::JSValueKind kind = value.GetType();
  const bool is_object = kind == scripting::JSValueKind::Object || kind == scripting::JSValueKind::Date;
  // Objects that scripts have made themselves count as texts.
  if (is_object && !is_formcalc_list && !FindObject(value)) return value.ToWideString();
  Value result = xfa::FromScriptValue(value, *this);
  const xfa::ObjectList* const list = result.AsList();
  // A list of one object is unwrapped to that object, unless it also names a property, which would
  // be lost.
  if (list && list->objects.size() == 1 && list->property.empty()) return list->objects[0];
  return result;
}

CJS_ScriptValue FormObject::CallMethod(const xfa::Member& member, const scripting::Arguments& arguments) {
  std::vector<Value> values;
  // The language of the running script decides how arguments are converted, so an array from
  // FormCalc stays a list.
  for (int i = 0; i < arguments.size(); ++i) values.push_back(scripts->ValueFrom(arguments[i]));
  // Asked of another element, a method of the same name may be another one.
  const xfa::Member* const own = xfa::FindScriptMember(object->GetElementId(), member.name);
  // A function taken from one object may be called on another whose element has no such method; it
  // then returns undefined.
  if (!own || !own->call) return {};
  CXFA_ScriptContext& context = *scripts;  // the method may end much, but not the form
  return xfa::ToScriptValue(own->call(*object, *own, values), context);
}

// ---- Names ----

std::optional<CJS_ScriptValue> CXFA_ScriptContext::ResolveName(CXFA_Node* reference, CJXQ_WideView name,
                                                               unsigned style) {
  SomResult found;
  // Brackets may hold a condition, whose answer can change without an edit of the tree. So
  // "item[2]" is searched each time, while JavaScript's "item" can be remembered.
  const bool has_condition = name.find_first_of(u"[(") != name.npos;
  if (script_type_ == ScriptType::kFormCalc || has_condition) {  // FormCalc's next search goes on from here
    found = ResolveSomExpression(reference, name, style);
  } else {
    // The results hold plain pointers into the tree, so they are good only for the edit count at
    // which they were found. With 7 noted and 8 now, the map is cleared and 8 is noted.
    if (std::exchange(known_at_edit_, document_.GetTreeEditCount()) != document_.GetTreeEditCount())
      known_names_.clear();
    // The same name can mean a child in one search and a sibling in another, so the reference and
    // the style are parts of the key.
    const NameKey key = {.reference = reference, .style = style, .name = CJXQ_WideString(name)};
    const auto known = known_names_.find(key);
    found = known != known_names_.end() ? known->second : ResolveSomExpression(reference, name, style);
    // An empty result is stored, too, so a name that only the host knows costs one search per
    // reference and style until the next edit.
    if (known == known_names_.end()) known_names_.emplace(key, found);
  }
  // An empty optional tells the callers to look further, whereas undefined is an answer and ends
  // their search. Of several objects only the first counts.
  if (found.objects.empty()) return std::nullopt;
  CXFA_Object& object = *found.objects[0];
  if (found.type == SomResult::Type::kObjects) return GetScriptValue(object);
  if (found.type != SomResult::Type::kAttribute || !found.attribute) return CJS_ScriptValue();
  return xfa::ToScriptValue(found.attribute->get(object, *found.attribute), *this);
}

std::optional<CJS_ScriptValue> CXFA_ScriptContext::ReadMember(CXFA_Object& object, CJXQ_WideView name) {
  if (auto variable = ReadVariable(object, name)) return variable;  // only scripts of variables have any
  const xfa::Member* const member = xfa::FindScriptMember(object.GetElementId(), name);
  // Methods come before children, so a field with the name of a method can't hide it.
  if (member && member->call) return context_->GetFunction(CallFormMethod, member);
  if (name == u"xfa" && document_.GetRoot()) return GetScriptValue(*document_.GetRoot());
  if (CXFA_Node* const node = object.AsNode()) {
    if (auto value = ResolveName(node, name, kOwnNames)) return value;
    // The object for which the script runs may always look around itself. Others may do so only in
    // JavaScript and without strict scoping.
    const bool is_loose =
        script_type_ == ScriptType::kJavaScript && !document_.HasFlag(XfaDocument::kStrictScoping);
    // A node's own name is not looked for around it, where the search could come back to the node
    // itself.
    if (node->GetName() != name && (&object == this_object_ || is_loose)) {
      if (auto value = ResolveName(node, name, kNamesAround)) return value;
    }
  }
  // Serves objects that aren't nodes, and members that the searches above haven't found.
  if (member) return xfa::ToScriptValue(member->get(object, *member), *this);
  return ReadHostGlobal(name);
}

void CXFA_ScriptContext::WriteMember(CXFA_Object& object, CJXQ_WideView name, const CJS_ScriptValue& value) {
  const xfa::Member* const member = xfa::FindScriptMember(object.GetElementId(), name);
  // Methods can't be replaced; such a write is dropped without an error.
  if (member && member->call) return;
  if (member) return values_.WriteProperty(object, name, ValueFrom(value));
  CXFA_Node* const node = object.AsNode();
  if (!node) return;
  // "#value" and "value" mean the same here. The name of an element leads to the property of that
  // kind, any other name to a child so named.
  const CJXQ_WideView plain_name = name.starts_with(u'#') ? name.substr(1) : name;
  const XfaElementInfo* const element = XfaFindElementInfoByName(plain_name);
  CXFA_Node* const child = element ? node->GetProperty(element->id) : node->FindChildByName(plain_name);
  // Assigning to a child sets its default value, so node.Total = 5 fills Total and doesn't replace
  // it.
  if (child && XfaFindScriptAttribute(child->GetElementId(), u"{default}"))
    return values_.WriteProperty(*child, u"{default}", ValueFrom(value));
  // What is left can only be a variable in a script of variables, and goes to that script's own
  // global. For other nodes the write has no effect.
  if (XFAJSContext* const variables = EnsureVariablesScriptRun(*node))
    variables->GetGlobalObject().PutValue(name, value);
}

// Where names are looked for: from the object for which the script runs. Functions of variables always look
// from their container.
CXFA_Node* CXFA_ScriptContext::ReferenceOf(const FormGlobal& global) const {
  CXFA_Object* const object = global.variables_script ? global.object : this_object_;
  // Null if the script runs without "this", or for something that isn't a node.
  return object ? object->AsNode() : nullptr;
}

std::optional<CJS_ScriptValue> CXFA_ScriptContext::ReadGlobal(FormGlobal& global, CJXQ_WideView script_name) {
  CJXQ_WideString name(script_name);
  // The running text comes from the translator, so its names are turned back into FormCalc's
  // before the form is searched.
  if (script_type_ == ScriptType::kFormCalc) name = CJXQ_WideString(xfa::FormCalcName(script_name));
  // GetNamed has made sure that the global has an object.
  const xfa::Member* const member = xfa::FindScriptMember(global.object->GetElementId(), name);
  if (member && member->call) return context_->GetFunction(CallFormMethod, member);
  // FormCalc asks the document for an object by name before it searches from the reference;
  // "layout" goes straight to the searches.
  if (script_type_ == ScriptType::kFormCalc && name != u"layout") {
    if (CXFA_Object* const object = document_.GetObjectByName(name)) return GetScriptValue(*object);
  }
  CXFA_Node* const reference = ReferenceOf(global);
  if (auto value = ResolveName(reference, name, kOwnNames)) return value;
  if (auto value = ResolveName(reference, name, kNamesAround)) return value;
  return ReadHostGlobal(name);  // undefined is an answer, too
}

bool CXFA_ScriptContext::WriteGlobal(FormGlobal& global, CJXQ_WideView script_name,
                                     const CJS_ScriptValue& value) {
  // What the script declares must land in its own global, even if the form has something of the
  // same name.
  if (global.is_declaring) return false;
  CJXQ_WideString name(script_name);
  if (script_type_ == ScriptType::kFormCalc) name = CJXQ_WideString(xfa::FormCalcName(script_name));
  const CXFA_Node* const name_node =
      global.variables_script ? global.variables_script : global.object->AsNode();
  // The name of the script itself, or of the global's node, skips the search, so it isn't taken
  // for an object to protect.
  if (!name_node || name_node->GetName() != name) {
    const SomResult found = ResolveSomExpression(ReferenceOf(global), name, xfa::kSomFromScript);
    if (!found.objects.empty()) {  // an object of the form can't be replaced
      // An attribute takes the value. For an object nothing is written, and true keeps the engine
      // from making a variable of that name.
      if (found.type == SomResult::Type::kAttribute && found.attribute)
        values_.WriteProperty(*found.objects[0], found.attribute->name, ValueFrom(value));
      return true;
    }
  }
  if (global.variables_script) return value.IsUndefined();  // else the engine keeps it
  return WriteHostGlobal(name, value);
}

// The document's own scripts have "app", "util" and more.
CJS_ScriptValue CXFA_ScriptContext::ReadHostGlobal(CJXQ_WideView name) {
  XFAJSValue value;
  const CJXQ_ByteString key = CJXQ_WideString(name).UTF8Encode();
  // The host's document goes first; the runtime's own globals serve when there is none.
  // WriteHostGlobal chooses in the same way, so that values are read from where they were written.
  if (IXFA_DocProvider* const doc = document_.GetFormNotify()->GetDocProvider()) {
    doc->AccessGlobalProperty(key, value);
  } else {
    context_->GetRuntime()->AccessGlobalValue(key, value);
  }
  return value.value;
}

bool CXFA_ScriptContext::WriteHostGlobal(CJXQ_WideView name, const CJS_ScriptValue& value) {
  XFAJSValue holder;
  holder.value = value;
  const CJXQ_ByteString key = CJXQ_WideString(name).UTF8Encode();
  IXFA_DocProvider* const doc = document_.GetFormNotify()->GetDocProvider();
  return doc ? doc->SetGlobalProperty(key, holder) : context_->GetRuntime()->SetGlobalValue(key, holder);
}

// ---- Scripts of variables: <variables><script name="Tools">function add(a, b) …</script></variables> ----

XFAJSContext* CXFA_ScriptContext::EnsureVariablesScriptRun(CXFA_Node& script) {
  CXFA_Node* const variables = script.Is(XfaElement::kScript) ? script.GetParent() : nullptr;
  // GetScriptValue calls this for each node that it is given, so other nodes leave after these few
  // tests.
  if (!variables || !variables->Is(XfaElement::kVariables) || !variables->GetParent()) return nullptr;
  if (const auto known = variables_.find(&script); known != variables_.end()) return known->second.get();
  const CJXQ_WideString text = script.GetContentText();
  CJS_Runtime& runtime = *context_->GetRuntime();
  // Nothing is noted in this case, so a later call tries again.
  if (text.empty() || !runtime.MayRun()) return nullptr;

  const auto context = std::dynamic_pointer_cast<XFAJSContext>(runtime.CreateContext());
  // Noted before the script runs: if it reaches its own node, the lookup above finds the context
  // and doesn't start it again.
  variables_.emplace(&script, context);
  const scripting::NativeClass* const classes[] = {&kRootClass};
  context->Start(classes);
  // The caller may be in the middle of a FormCalc script, whose language and "this" come back at
  // the end.
  const ThisScope running(*this, ScriptType::kJavaScript, variables->GetParent());
  const scripting::ScriptScope scope(*context);
  SetUpGlobal(*context, variables->GetParent(), &script);
  auto* const global = context->GetGlobalObject().ToNativeObject<FormGlobal>();
  if (global) global->is_declaring = true;
  context->ExecuteScript(text);
  // From now on, assignments in its functions go through the search in WriteGlobal and can reach
  // fields of the form.
  if (global) global->is_declaring = false;
  return context.get();
}

std::optional<CJS_ScriptValue> CXFA_ScriptContext::ReadVariable(CXFA_Object& script, CJXQ_WideView name) {
  // An object that isn't a node gives null here, which is never a key.
  const auto variables = variables_.find(script.AsNode());
  if (variables == variables_.end()) return std::nullopt;
  const CJS_ScriptValue global = variables->second->GetGlobalObject();
  // Only own properties count; otherwise names such as toString would come from the engine's
  // prototypes and hide those of the form.
  if (!global.HasOwnProperty(name)) return std::nullopt;
  // Bound so that Tools.add(2, 3) runs with the script's global as "this", not with the object
  // that stands for Tools.
  return global.GetProperty(name).Bind(global);
}
