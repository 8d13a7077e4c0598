// Timers of scripts. The script that a timer runs may end the timer, or all of them.

#include <algorithm>
#include <mutex>

#include "pdf/form/controls/control_timer.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/sdk/environment.h"
#include "scripting/engine/messages.h"
#include "scripting/engine/runtime.h"
#include "scripting/forms/app.h"
#include "scripting/forms/classes.h"
#include "scripting/forms/form_access.h"

// Lets scripts run a text of script after a delay, or again and again. SetInterval and SetTimeOut
// both go through StartTimer, which puts a ScriptTimer into timers_ and gives the script a
// TimerObj holding just the timer's number. When time is up, TimerProc passes that number to
// OnTimerElapsed, which looks the timer up anew, removes it if it does not repeat, and then runs
// the text. ClearTimer goes by the same number, so an object whose timer has ended finds nothing.
class scripting::ScriptTimer final : public CPWL_TimerHandler {
 public:
  ScriptTimer(CJS_App& app, int id, CJXQ_WideString script, bool repeats)
      : app_(app), id_(id), script_(std::move(script)), repeats_(repeats) {}

  int GetId() const { return id_; }
  const CJXQ_WideString& GetScript() const { return script_; }
  bool Repeats() const { return repeats_; }

  void TimerProc() override { app_.OnTimerElapsed(id_); }
  CJXQ_SystemHandler* GetSystemHandler() const override {
    return &EnvironmentOf(app_.GetRuntime()).GetSystemHandler();
  }

 private:
  CJS_App& app_;
  const int id_;
  const CJXQ_WideString script_;
  const bool repeats_;
};

namespace {

// What scripts hold of a timer. The timer runs on without it.
struct TimerObj final : CJS_EmbedObj {
  using CJS_EmbedObj::CJS_EmbedObj;
  // Stays 0 for a timeout without a delay, which StartTimer does not put into timers_.
  int timer = 0;
};

}  // namespace

const scripting::NativeClass scripting::kTimerClass = {
    .name = "TimerObj", .kind = ObjectKind::Dynamic, .create = scripting::Create<TimerObj>};

CJS_App::CJS_App(CJS_Runtime& runtime) : CJS_EmbedObj(runtime) {}
CJS_App::~CJS_App() = default;

CJS_ScriptValue CJS_App::StartTimer(const scripting::Arguments& arguments, bool repeats) {
  constexpr int kDefaultMilliseconds = 1000;
  constexpr size_t kMaxTimers = 100;  // a timer may start two, and each of these two more
  if (arguments.size() != 1 && arguments.size() != 2)
    throw scripting::ScriptError{JSGetMessage(scripting::MessageId::WrongParameterCount)};
  CJXQ_WideString script = arguments[0].ToWideString();
  // Checked before anything is made: an empty script gives neither a timer nor an object.
  if (script.empty()) return {};
  if (timers_.size() >= kMaxTimers) throw scripting::ScriptError{u"Too many timers are running."};
  const int milliseconds = arguments.size() == 2 ? arguments[1].ToInt() : kDefaultMilliseconds;

  TimerObj& object = GetRuntime().NewObjectOfClass<TimerObj>(scripting::kTimerClass);
  // A delay of nothing never ends.
  if (!repeats && milliseconds <= 0) return object.GetScriptObject();
  // A number instead of a place in the list, since places shift when an earlier timer is erased.
  object.timer = ++last_timer_;
  timers_.push_back(
      std::make_unique<scripting::ScriptTimer>(*this, object.timer, std::move(script), repeats));
  // Begun after it stands in timers_, where OnTimerElapsed will look for it.
  timers_.back()->BeginTimer(milliseconds);
  return object.GetScriptObject();
}

CJS_ScriptValue CJS_App::SetInterval(const scripting::Arguments& arguments) {
  return StartTimer(arguments, /*repeats=*/true);
}
CJS_ScriptValue CJS_App::SetTimeOut(const scripting::Arguments& arguments) {
  return StartTimer(arguments, /*repeats=*/false);
}

void CJS_App::ClearTimer(const scripting::Arguments& arguments) {
  if (arguments.size() != 1)
    throw scripting::ScriptError{JSGetMessage(scripting::MessageId::WrongParameterCount)};
  // A value that is no TimerObj is passed over without an error.
  if (const TimerObj* const object = arguments[0].ToNativeObject<TimerObj>()) RemoveTimer(object->timer);
}

void CJS_App::RemoveTimer(int id) {
  const auto timer = std::ranges::find(timers_, id, &scripting::ScriptTimer::GetId);
  if (timer == timers_.end()) return;
  (*timer)->EndTimer();
  pdf::EventScope::Release(std::move(*timer));  // it may be the one that has called us
  timers_.erase(timer);
}

void CJS_App::OnTimerElapsed(int id) {
  CJS_Runtime& runtime = GetRuntime();
  const pdf::EventScope scope;  // the script may close the document with its lock
  // Declared after the scope, so it is unlocked before the scope ends. The other way round, the
  // mutex could be gone by the time it is unlocked.
  const std::lock_guard lock(scripting::EnvironmentOf(runtime).GetMutex());
  const auto timer = std::ranges::find(timers_, id, &scripting::ScriptTimer::GetId);
  // A tick while the runtime blocks is dropped before the removal below, so a timeout keeps its
  // entry.
  if (timer == timers_.end() || runtime.IsBlocking()) return;
  // A copy, because the timer may be gone before the text has run: by the next line, or by the
  // script itself.
  const CJXQ_WideString script = (*timer)->GetScript();
  // Before the script runs, so that a timeout which starts its successor does not take two of the
  // places that kMaxTimers allows.
  if (!(*timer)->Repeats()) RemoveTimer(id);
  runtime.Run(script, {.type = pdf::ScriptEventType::ExternalExec});
}
