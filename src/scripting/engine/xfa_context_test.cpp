/*
 * Runs scripts in a second context that shares the engine of a document's runtime, and checks that
 * names stay apart while objects can be passed across. The order counts: the engine is loaded, the
 * runtime gets its globals, the context is created and started with a global class, and a
 * ScriptScope is opened before a script runs. One context serves the whole test, so later steps
 * see what earlier ones left, and the endless loop comes late because no script runs after it.
 */
#include "scripting/engine/xfa_context.h"

#include <gtest/gtest.h>

#include "base/utf8.h"
#include "pdf/sdk/form_environment.h"
#include "scripting/engine/engine_loader.h"
#include "scripting/engine/scope.h"

namespace {

// Knows "answer" and, as a form with a field of that name would, "Date" and "Math".
class OwnNames : public CJS_NamedPropertiesObj {
 public:
  using CJS_NamedPropertiesObj::CJS_NamedPropertiesObj;
  std::optional<CJS_ScriptValue> GetNamed(std::u16string_view name) override {
    if (name == u"answer" || name == u"Date" || name == u"Math") return 42;
    return std::nullopt;
  }
  bool SetNamed(std::u16string_view, const CJS_ScriptValue&) override { return false; }
  bool DeleteNamed(std::u16string_view) override { return false; }
};
constexpr scripting::NativeClass kOwnNames = {.name = "OwnNames",
                                              .kind = scripting::ObjectKind::Global,
                                              .create = scripting::Create<OwnNames>,
                                              .has_named_properties = true,
                                              .own_names_first = true};

TEST(XfaContext, HasNamesOfItsOwnAndOneEngine) {
  ASSERT_TRUE(scripting::InitJSEngine());
  pdf::FormHost host;
  pdf::FormEnvironment environment(host);
  auto runtime = std::make_unique<CJS_Runtime>(environment, scripting::RuntimeOptions{.seconds = 0.3});
  runtime->Run(u"var answer = 7; var list = [1, 2]", {});

  const auto context = std::dynamic_pointer_cast<XFAJSContext>(runtime->CreateContext());
  ASSERT_TRUE(context);
  constexpr const scripting::NativeClass* kClasses[] = {&kOwnNames};
  context->Start(kClasses);
  {
    const scripting::ScriptScope scope(*context);
    XFAJSValue list;
    EXPECT_TRUE(runtime->AccessGlobalValue("list", list));
    // The failed lookup must also clear `list`, which held the array until here. That is why it is
    // fetched again below.
    EXPECT_FALSE(runtime->AccessGlobalValue("nobody", list) || !list.value.IsUndefined());
    runtime->AccessGlobalValue("list", list);

    struct Case {
      const char16_t* script;
      const char* result;
    };
    const Case cases[] = {
        {u"answer + Date", "84"},
        {u"Math.max(1, 2)", "2"},  // what the engine knows goes first
        {u"('answer' in this) + ' ' + ('nobody' in this) + ' ' + delete this.answer", "true false false"},
        {u"String.substr('abcd', 1, 2) + String.toUpperCase('x')", "bcX"},
        {u"try { String.substr() } catch (e) { e.message }",
         "missing argument 0 when calling function String.substr"},
        {u"var kept = 3; function f() { return kept }", ""},
        {u"f()", "3"},
        {u"toString.call(this)", "[object global]"},
    };
    // The cases depend on their order: f() finds the `kept` of the script before it. The first
    // gives 42 + 42 = 84, as both names come from OwnNames.
    for (const Case& c : cases) {
      const XFAJSContext::Outcome outcome = context->ExecuteScript(c.script);
      EXPECT_TRUE(outcome.result.ran) << Utf16ToUtf8String(outcome.result.message);
      EXPECT_EQ(Utf16ToUtf8String(outcome.value.IsUndefined() ? u"" : outcome.value.ToWideString()),
                c.result);
    }
    // With an object of the document as "this", and variables of its own.
    EXPECT_EQ(context->ExecuteScript(u"var own = this.length; this.push(own); own", list.value).value.ToInt(),
              2);
    // `own` belonged to the script run with a `this_value`, so there is no such global. It was 2,
    // the length before the push.
    EXPECT_FALSE(context->ExecuteScript(u"own").result.ran);
    // The document still has its own 7 where scripts of the context see 42.
    XFAJSValue answer;
    runtime->AccessGlobalValue("answer", answer);
    EXPECT_EQ(answer.value.ToInt(), 7);

    EXPECT_FALSE(context->ExecuteScript(u"1 +").result.ran);
    EXPECT_FALSE(context->ExecuteScript(u"for (;;);").result.ran);
    EXPECT_FALSE(context->ExecuteScript(u"1").result.ran);  // no scripts any more
  }
  // The context outlives its runtime here, and has to forget the pointer to it.
  runtime.reset();
  EXPECT_FALSE(context->GetRuntime());
}

}  // namespace
