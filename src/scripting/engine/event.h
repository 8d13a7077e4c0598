#pragma once

// What a script can learn of its reason to run, and where it writes its results.

#include <string>
#include <string_view>

#include "pdf/interaction/script_host.h"

class CJS_EventHandler {
 public:
  explicit CJS_EventHandler(const pdf::ScriptEvent& event);
  CJS_EventHandler(const CJS_EventHandler&) = delete;
  CJS_EventHandler& operator=(const CJS_EventHandler&) = delete;

  pdf::ScriptEventType GetEventType() const { return type_; }
  std::u16string_view Name() const;  // such as "Keystroke"
  std::u16string_view Type() const;  // such as "Field"
  bool IsKeystroke() const { return type_ == pdf::ScriptEventType::FieldKeystroke; }
  bool HasValue() const;  // events of fields, but for those of the mouse
  // Whether the user is in a field, and goes on there after a message.
  bool KeepsFocus() const { return keeps_focus_ || HasValue(); }
  void KeepFocus() { keeps_focus_ = true; }

  // Full names of fields. Or, for the target, the name of a document's script or a menu item.
  const CJXQ_WideString& TargetName() const { return target_name_; }
  const CJXQ_WideString& SourceName() const { return source_name_; }

  // The caller's own, so that what a script writes arrives there at once. Without a caller it is empty.
  CPDFSDK_FieldActionData& GetData() { return *data_; }
  int CommitKey() const;  // -1 if the event has none
  int GetResult() const { return result_; }
  void SetResult(int result);  // 0 refuses the change

 private:
  const pdf::ScriptEventType type_;
  CJXQ_WideString target_name_, source_name_;
  CPDFSDK_FieldActionData without_caller_;
  CPDFSDK_FieldActionData* data_;
  int result_;
  bool keeps_focus_ = false;
};
