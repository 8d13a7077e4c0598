/*
 * Declares the native object behind `app`, which keeps its state from one script call to the next.
 * Properties and dialogs are implemented in app.cpp and the timers in timers.cpp, both working on
 * the same instance.
 */
#pragma once

// The application, as scripts see it: messages to the user, and timers.

#include <memory>
#include <vector>

#include "scripting/engine/native_classes.h"

namespace scripting {

// A declaration is enough for the unique_ptr below, as long as code that destroys timers sees the
// full type.
class ScriptTimer;

}  // namespace scripting

class CJS_App final : public CJS_EmbedObj {
 public:
  explicit CJS_App(CJS_Runtime& runtime);
  // Defined out of line, since destroying timers_ needs the complete ScriptTimer.
  ~CJS_App() override;

  CJS_ScriptValue GetActiveDocs();
  bool GetCalculate() { return calculates_; }
  void SetCalculate(const CJS_ScriptValue& value);
  bool GetRuntimeHighlight() { return highlights_; }
  void SetRuntimeHighlight(const CJS_ScriptValue& value) { highlights_ = value.ToBool(); }
  CJXQ_WideString GetLanguage();
  CJXQ_WideString GetPlatform();
  int GetViewerVersion();

  int Alert(const scripting::Arguments& arguments);
  void Beep(const scripting::Arguments& arguments);
  void MailMsg(const scripting::Arguments& arguments);
  void PopUpMenu(const scripting::Arguments& arguments);
  CJXQ_WideString Response(const scripting::Arguments& arguments);

  // ---- In timers.cpp ----
  CJS_ScriptValue SetInterval(const scripting::Arguments& arguments);
  CJS_ScriptValue SetTimeOut(const scripting::Arguments& arguments);
  void ClearTimer(const scripting::Arguments& arguments);
  void OnTimerElapsed(int id);

 private:
  CJS_ScriptValue StartTimer(const scripting::Arguments& arguments, bool repeats);
  void RemoveTimer(int id);

  // Starts as true; SetCalculate passes each change on to the form.
  bool calculates_ = true;
  bool highlights_ = false;
  // Owns the timers: erasing an element destroys its timer.
  std::vector<std::unique_ptr<scripting::ScriptTimer>> timers_;
  int last_timer_ = 0;
};
