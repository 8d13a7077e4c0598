/*
 * Runs real scripts in a CJS_Runtime and checks their answers, what they leave behind and when
 * they are cut off. One small native class backs both the global object and the objects that
 * scripts make. Evaluate stores an expression's value in a global variable, then reads it back
 * inside a ScriptScope. A runtime whose scripts were switched off stays that way, so the next
 * script needs a new one.
 */
#include "scripting/engine/runtime.h"

#include <gtest/gtest.h>
#include <v8-isolate.h>

#include "pdf/interaction/event_scope.h"
#include "pdf/sdk/form_environment.h"
#include "scripting/engine/engine_loader.h"
#include "scripting/engine/scope.h"

namespace {

using scripting::ClassMember;
using scripting::NativeClass;

// Constructions minus destructions over the whole process, so a test can expect 0 only when the
// runtimes of earlier tests are gone too.
int living_boxes = 0;

// Keeps a value, and makes further boxes.
class Box : public CJS_EmbedObj {
 public:
  explicit Box(CJS_Runtime& runtime) : CJS_EmbedObj(runtime) { ++living_boxes; }
  ~Box() override { --living_boxes; }

  double GetContent() { return content_; }
  void SetContent(const CJS_ScriptValue& value) { content_ = value.ToNumber(); }
  int GetSize() { return 7; }
  CJS_ScriptValue Make(const scripting::Arguments& arguments);
  CJS_ScriptValue Add(const scripting::Arguments& arguments) {
    Box* const other = arguments[0].ToNativeObject<Box>();
    if (!other) throw scripting::ScriptError{u"no box"};
    return content_ + other->content_;
  }
  // Since this is no ScriptError, the script is told of an unhandled error and does not get the
  // text from here.
  void Break(const scripting::Arguments&) { throw std::runtime_error("native"); }

 private:
  double content_ = 0;
};

constexpr ClassMember kBoxMembers[] = {
    scripting::Property<&Box::GetContent, &Box::SetContent>("content"),
    scripting::ReadOnly<&Box::GetSize>("size"),
    scripting::Method<&Box::Make>("make"),
    scripting::Method<&Box::Add>("add"),
    scripting::Method<&Box::Break>("break"),
    scripting::Constant("colour", u"grün"),
};
constexpr NativeClass kBox = {.name = "Box",
                              .kind = scripting::ObjectKind::Dynamic,
                              .members = kBoxMembers,
                              .create = scripting::Create<Box>};
constexpr NativeClass kWorld = {.name = "World",
                                .kind = scripting::ObjectKind::Global,
                                .members = kBoxMembers,
                                .create = scripting::Create<Box>};

// The runtime owns the new box. SetContent converts with ToNumber, so make('4') holds 4 and
// make(undefined) holds NaN. An object's own valueOf runs here, inside the native call.
CJS_ScriptValue Box::Make(const scripting::Arguments& arguments) {
  Box& box = GetRuntime().NewObjectOfClass<Box>(kBox);
  box.SetContent(arguments[0]);
  return box.GetScriptObject();
}

class Scripts : public testing::Test {
 protected:
  static void SetUpTestSuite() { ASSERT_TRUE(scripting::InitJSEngine()); }

  // The class list is static because the options hold it as a span, which does not keep the array
  // alive. The callback counts in the fixture, so a runtime must not outlive its test.
  std::unique_ptr<CJS_Runtime> MakeRuntime(scripting::TimeLimits seconds = {.of_run = 0.2}) {
    static constexpr const NativeClass* kClasses[] = {&kWorld, &kBox};
    return std::make_unique<CJS_Runtime>(
        environment_, scripting::RuntimeOptions{.classes = kClasses,
                                                .seconds = seconds,
                                                .heap_bytes = 32 << 20,
                                                .buffer_bytes = 8 << 20,
                                                .on_switched_off = [&](auto) { ++switched_off_; }});
  }

  // The value that the script gives its event, or what went wrong.
  static std::u16string Evaluate(CJS_Runtime& runtime, const std::u16string& script) {
    // Without the parentheses, the comma in "content = 5, this.content + content" would begin
    // another declaration. The prefix adds no line, so line numbers in messages stay those of the
    // script. A failed run must return early, or the answer of an earlier script would be read.
    const pdf::ScriptResult result = runtime.Run(u"var answer = (" + script + u")", {});
    if (!result.ran) return result.message;
    const scripting::ScriptScope scope(runtime);
    return runtime.GetGlobalValue(u"answer").ToWideString();
  }

  pdf::FormHost host_;
  pdf::FormEnvironment environment_{host_};
  int switched_off_ = 0;
};

TEST_F(Scripts, ReachNativeObjects) {
  const auto runtime = MakeRuntime();
  // The cases share one runtime, so what one leaves in the global object is there for the next.
  const std::pair<const char16_t*, const char16_t*> kCases[] = {
      {u"make(3).add(make('4'))", u"7"},
      {u"this.make(3).content", u"3"},
      {u"content = 5, this.content + content", u"10"},
      {u"make(1).colour", u"grün"},
      {u"make(undefined).content", u"NaN"},
      // Failures are texts that a script can catch.
      {u"(function() { try { make(1).add({}) } catch (e) { return e } })()", u"Box.add: no box"},
      {u"(function() { try { make(1).add(new Promise(function() {})) } catch (e) { return e } })()",
       u"Box.add: no box"},
      {u"(function() { try { make(1).size = 8 } catch (e) { return e } })()", u"Box.size: "},
      {u"(function() { try { make(1).break() } catch (e) { return e } })()",
       u"Box.break: An unhandled error!"},
      {u"(function() { try { make(1).constructor() } catch (e) { return e } })()", u"illegal constructor"},
      {u"new (make(1).constructor)().content", u"undefined"},
      // Natives do not take foreign receivers.
      {u"(function() { try { make(1).add.call({}, make(1)) } catch (e) { return 'refused' } })()",
       u"refused"},
      {u"Object.create(make(1)).size", u"7"},
      {u"(function() {\n  missing\n})()",
       u"[ Line: 00002 {   missing } ] : ReferenceError: missing is not defined"},
  };
  for (const auto& [script, answer] : kCases) EXPECT_EQ(Evaluate(*runtime, script), answer);
}

TEST_F(Scripts, AreCheckedWithoutRunning) {
  const auto runtime = MakeRuntime();
  EXPECT_TRUE(runtime->CheckScript(u"touched = 1"));
  EXPECT_FALSE(runtime->CheckScript(u"touched = "));
  // The bare name would be a ReferenceError; typeof gives a text even for a name that does not
  // exist. Had the first script run, the answer would be "number".
  EXPECT_EQ(Evaluate(*runtime, u"typeof touched"), u"undefined");
}

TEST_F(Scripts, DroppedObjectsAreDestroyed) {
  {
    const auto runtime = MakeRuntime({.of_run = 10});
    runtime->Run(u"var kept = make(1); for (var i = 0; i < 100000; i++) make(i)", {});
    // The script makes 100001 boxes, so over 20000 of them must have gone while the runtime was
    // still alive.
    EXPECT_LT(living_boxes, 80000);
    EXPECT_EQ(Evaluate(*runtime, u"kept.content"), u"1");
  }
  EXPECT_EQ(living_boxes, 0);
}

TEST_F(Scripts, EndInTime) {
  // These hang in different places: script loops, a regular expression, memory, a conversion
  // called from native code, a chain of promises, a blocked thread. The text in the fifth grows
  // through the lengths 1, 3, 7, 15, so it meets either a limit of the runtime or the engine's
  // longest text.
  const char16_t* const kEndless[] = {
      u"for (;;) {}",
      u"for (;;) { try { for (;;) {} } finally { continue } }",
      u"/(a*)*b/.test('aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa')",
      u"var all = []; for (;;) all.push(new Array(1000).fill(1))",
      u"var text = 'x'; for (;;) { text += text + 'y'; text.charCodeAt(5) }",
      u"for (;;) make({valueOf: function() { for (;;) {} }})",
      u"function f() { Promise.resolve().then(f) } f()",
      u"Atomics.wait(new Int32Array(new SharedArrayBuffer(16)), 0, 0)",
  };
  for (const char16_t* const script : kEndless) {
    SCOPED_TRACE(testing::PrintToString(script));
    switched_off_ = 0;
    const auto runtime = MakeRuntime();
    const pdf::ScriptResult result = runtime->Run(script, {});
    if (switched_off_ == 0) {
      EXPECT_FALSE(result.ran);  // an ordinary error, such as a text that is too long
      continue;
    }
    EXPECT_EQ(switched_off_, 1);
    // Once switched off, even a trivial script is refused, and the host is not told again.
    EXPECT_FALSE(runtime->Run(u"1", {}).ran);
    EXPECT_EQ(switched_off_, 1);
  }
  // The next document is none the worse for it.
  EXPECT_EQ(Evaluate(*MakeRuntime(), u"1 + 1"), u"2");
}

TEST_F(Scripts, ShareTheTimeOfOneEvent) {
  // One run may take 60 seconds, so the event's 0.2 is the limit that is met. The eight runs below
  // take 400 ms together, which would be too much for a single event.
  const auto runtime = MakeRuntime({.of_run = 60, .of_event = 0.2});
  const char16_t* const kShort = u"for (var end = Date.now() + 50; Date.now() < end;);";
  for (int i = 0; i < 8; ++i) EXPECT_TRUE(runtime->Run(kShort, {}).ran);  // each an event of its own
  const pdf::EventScope event;
  // About four runs of 50 ms fill the event's 200 ms. The bound of 500 ends the loop after some 25
  // seconds should the limit not work.
  for (int i = 0; i < 500 && switched_off_ == 0; ++i) runtime->Run(kShort, {});
  EXPECT_EQ(switched_off_, 1);
  EXPECT_FALSE(runtime->MayRun());
}

TEST_F(Scripts, BuffersAreCounted) {
  const auto runtime = MakeRuntime();
  // 1 << 20 bytes are 1 MiB and fit into the 8 MiB of MakeRuntime, while 1 << 24 are 16 MiB and do
  // not. Going over is an error of the script, whose message Evaluate returns.
  EXPECT_EQ(Evaluate(*runtime, u"new ArrayBuffer(1 << 20).byteLength"), u"1048576");
  EXPECT_NE(Evaluate(*runtime, u"new ArrayBuffer(1 << 24).byteLength").find(u"RangeError"),
            std::u16string::npos);
}

}  // namespace
