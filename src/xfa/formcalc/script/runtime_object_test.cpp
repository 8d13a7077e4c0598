/*
 * Runs FormCalc scripts from source text to result: each is translated, run in the script engine
 * with the runtime object connected, and its answer compared as text. Form stands in for the
 * document, GlobalObject finds its fields by name, and Objects wraps them for scripts. These meet
 * through the globals current_form and script_objects, which RunFormCalc sets before it runs a
 * script.
 */
#include "xfa/formcalc/script/runtime_object.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "base/utf8.h"
#include "pdf/sdk/form_environment.h"
#include "pdf/sdk/form_host.h"
#include "scripting/engine/engine_loader.h"
#include "scripting/engine/runtime.h"
#include "scripting/engine/scope.h"
#include "xfa/formcalc/translator/names.h"
#include "xfa/formcalc/translator/translate.h"
#include "xfa/som/som_path.h"

namespace {

using xfa::Value;

// A row of fields: each is called by its name, several may share one. Objects are their places in the list.
struct Form : xfa::FormCalcHost {
  // Three fields share the name Amount, and the one in the middle is null, so that lists and sums
  // meet a missing value.
  std::vector<std::pair<std::u16string, Value>> fields = {
      {u"Price", 2},       {u"Amount", 3}, {u"Amount", nullptr}, {u"Amount", 5},
      {u"Total", nullptr}, {u"new", 7},    {u"Text", u"1"}};

  // Objects are made-up addresses that must not be dereferenced. Index 0 becomes 64 and 64 / 64 -
  // 1 gives 0 again; adding one keeps the first field from being a null pointer.
  static size_t IndexOf(CXFA_Object& object) { return reinterpret_cast<size_t>(&object) / 64 - 1; }
  static CXFA_Object* Object(size_t index) { return reinterpret_cast<CXFA_Object*>(64 * (index + 1)); }

  Value ReadDefaultValue(CXFA_Object& object) override { return fields[IndexOf(object)].second; }
  bool WriteDefaultValue(CXFA_Object& object, const Value& value) override {
    fields[IndexOf(object)].second = value;
    return true;
  }
  SomResult ResolveSom(CXFA_Object*, CJXQ_WideView expression, unsigned) override {
    // Cuts off an index: "Amount[*]" is looked up as "Amount". Without a bracket, find gives npos
    // and the whole expression is the name.
    const std::u16string name(expression.substr(0, expression.find(u'[')));
    SomResult result;
    for (size_t i = 0; i < fields.size(); ++i) {
      if (fields[i].first == name) result.objects.push_back(Object(i));
    }
    // Only "[*]" asks for all fields of a name. Anything else, such as "Amount" or "Price[0]",
    // keeps just the first match, whatever the index says.
    if (expression.find(u"[*]") == expression.npos && result.objects.size() > 1) result.objects.resize(1);
    return result;
  }
  std::string_view LoadMessage(int id) override {
    if (id == xfa::kMessageNoObject) return "no %ls in %ls";
    return id == xfa::kMessageDivideByZero ? "divide by zero" : "compiler error";
  }
};
// The engine creates GlobalObject itself, so the form can't be passed to it and is reached from
// here. It points to a local of RunFormCalc and is valid only during that call.
Form* current_form = nullptr;

class FieldObject : public CJS_EmbedObj {
 public:
  using CJS_EmbedObj::CJS_EmbedObj;
  // Reads its argument as a number. ObjectArgumentMask has no entry for "twice", so
  // Price.twice(Amount) is to get the value 3 and give 6.
  int Twice(const scripting::Arguments& arguments) { return 2 * arguments[0].ToInt(); }
  CXFA_Object* object = nullptr;
};
constexpr scripting::ClassMember kFieldMembers[] = {scripting::Method<&FieldObject::Twice>("twice")};
constexpr scripting::NativeClass kFieldClass = {.name = "Field",
                                                .kind = scripting::ObjectKind::Dynamic,
                                                .members = kFieldMembers,
                                                .create = scripting::Create<FieldObject>};

struct Objects : xfa::ScriptObjects {
  CJS_ScriptValue GetScriptValue(CXFA_Object& object) override {
    auto& native = scripts->NewObjectOfClass<FieldObject>(kFieldClass);
    native.object = &object;
    return native.GetScriptObject();
  }
  CXFA_Object* FindObject(const CJS_ScriptValue& value) override {
    auto* const native = value.ToNativeObject<FieldObject>();
    return native ? native->object : nullptr;
  }
  CJS_Runtime* scripts = nullptr;
};
Objects script_objects;

// Names of fields are global. What nobody knows is undefined until a script gives it a value.
class GlobalObject : public CJS_NamedPropertiesObj {
 public:
  using CJS_NamedPropertiesObj::CJS_NamedPropertiesObj;
  std::optional<CJS_ScriptValue> GetNamed(std::u16string_view name) override {
    // No answer leaves a name to the engine. That is needed for eval, for the runtime object and
    // the variables that share its prefix, and for names a script has assigned.
    if (name == u"eval" || name.starts_with(u"varko_xfa_formcalc_runtime") || own_.contains(name))
      return std::nullopt;
    const SomResult found = current_form->ResolveSom(nullptr, xfa::FormCalcName(name), 0);
    // An unknown name gives undefined as an answer, so reading it is no ReferenceError. Of several
    // fields the first is taken: Price * Amount is 2 * 3.
    return found.objects.empty() ? CJS_ScriptValue() : script_objects.GetScriptValue(*found.objects[0]);
  }
  bool SetNamed(std::u16string_view name, const CJS_ScriptValue&) override {
    // Once noted here, the name is left to the engine, which stores the value because of the false
    // below. So "x = 1 x = x + 1 x" reads its own x and gives 2.
    own_.emplace(name);
    return false;
  }
  bool DeleteNamed(std::u16string_view) override { return false; }

 private:
  std::set<std::u16string, std::less<>> own_;
};
constexpr scripting::NativeClass kGlobalClass = {.name = "Global",
                                                 .kind = scripting::ObjectKind::Global,
                                                 .create = scripting::Create<GlobalObject>,
                                                 .has_named_properties = true};

// Returns the answer as text, "null" for a null value, or the message of whatever failed in
// translating or running.
std::string RunFormCalc(std::u16string_view script) {
  // Being static, this starts the engine once for all the cases.
  static const bool has_engine = scripting::InitJSEngine();
  if (!has_engine) return "no engine";
  // The form and its runtime are declared before scripts and so destroyed after it, as
  // ConnectFormCalc requires.
  Form form;
  current_form = &form;
  FormCalcRuntime formcalc(form);
  pdf::FormHost host;
  pdf::FormEnvironment environment(host);
  const scripting::NativeClass* const classes[] = {&kGlobalClass, &kFieldClass, &xfa::GetFormCalcClass()};
  CJS_Runtime scripts(environment, {.classes = classes});
  script_objects.scripts = &scripts;
  xfa::ConnectFormCalc(scripts, formcalc, script_objects);

  std::u16string javascript, error;
  if (!FormCalcToJavaScript(script, javascript, error)) return Utf16ToUtf8String(error);
  // The translation becomes the initializer of a global variable, from which the answer is read
  // after the run.
  const pdf::ScriptResult result = scripts.Run(u"var varko_xfa_formcalc_runtime_answer = " + javascript, {});
  if (!result.ran) {
    const std::string message = Utf16ToUtf8String(result.message);
    // Keeps only what follows the last "] : ", whose length is the 4, so that cases can expect
    // texts like "Error: divide by zero".
    return message.substr(message.rfind("] : ") + 4);
  }
  const scripting::ScriptScope scope(scripts);
  const Value value =
      xfa::FromScriptValue(scripts.GetGlobalValue(u"varko_xfa_formcalc_runtime_answer"), script_objects);
  return value.IsNull() ? "null" : Utf16ToUtf8String(formcalc.ToText(value));
}

TEST(FormCalcScripts, RunInTheScriptEngine) {
  struct Case {
    const char16_t* script;
    const char* result;
  };
  const Case cases[] = {
      {u"Price * Amount", "6"},
      {u"Sum(Amount[*]) + Count(Amount[*])", "10"},
      {u"Total = Price + 1 Total * 2", "6"},
      {u"x = 1 x = x + 1 x", "2"},
      {u"var x = Price Price = 9 x", "2"},
      {u"var x = Ref(Price) Price = 9 x", "9"},
      {u"new + 1", "8"},
      {u"var n = 0 for i = 1 upto 10 step 3 do n = n + i endfor n", "22"},
      {u"var n = 0 for i = Text upto 3 step Text do n = n + i endfor n", "6"},
      {u"var n = 0 foreach a in (Amount[*], 1) do foreach b in (1, 2) do n = n + a * b endfor endfor n",
       "27"},
      {u"var n = 3 while (n) do n = n - 1 endwhile n", "0"},
      {u"if (Price > 5) then \"much\" elseif (Price == 2) then \"fair\" else \"little\" endif", "fair"},
      {u"if (Total) then 1 else 2 endif", "2"},
      {u"func half(x) do x / 2 endfunc half(Price)", "1"},
      {u"Price.twice(Amount)", "6"},
      {u"Amount[*].twice(Price)", "4"},
      {u"Eval(\"Price + \")", "Error: compiler error"},
      {u"Eval(Concat(\"Price\", \" + 1\"))", "3"},
      {u"Exists(Nobody.x) + Exists(Price[0])", "1"},
      {u"Nobody[0]", "Error: no Nobody in Nobody[0]"},
      {u"Price / 0", "Error: divide by zero"},
      {u"$ = 1 \"it\"\"s \\u0041\"", "it\"s A"},
      {u"null", "null"},
  };
  // Each call builds a new Form, so a case that assigns to Price or Total doesn't change what
  // later ones read.
  for (const Case& c : cases) EXPECT_EQ(RunFormCalc(c.script), c.result) << Utf16ToUtf8String(c.script);
}

}  // namespace
