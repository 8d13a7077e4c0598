#pragma once

// A field with its scripts: what it calculates, and what its value must meet.

#include "xfa/fields/field_data.h"
#include "xfa/script/script_context.h"

class CXFA_FormDocView;
class CXFA_ValidateData;

namespace xfa {

// The outcome of scripts and checks. Several outcomes are combined bit by bit.
enum ScriptResult : int { kScriptFailed = -1, kNothingToRun = 0, kScriptDone = 1, kScriptDisabled = 2 };

}  // namespace xfa

class CXFA_FieldController final : public CXFA_FieldData {
 public:
  CXFA_FieldController(CXFA_Node& node, CXFA_FormDocView& view) : CXFA_FieldData(node), view_(view) {}

  // A "script" node. The result of a calculation is left in `event.result`.
  int RunScript(CXFA_Node* script, xfa::Event& event, xfa::Value* value = nullptr);
  // The same for a script that does not stand in the form.
  int RunScriptText(CJXQ_WideView text, xfa::ScriptType kind, xfa::Event& event, xfa::Value* value = nullptr);
  int RunInitialCalculation();
  int RunCalculate();

  // Whether a required field that is empty says so: if it was emptied, also if nobody has filled it in yet,
  // or only in the messages that the view gathers.
  enum class Missing { kTellEmptied, kTellAll, kGather };
  int RunValidate(Missing missing = Missing::kTellEmptied);
  // For a value that was changed past the view.
  int RecalculateAndValidate();

  // The user wants this value, whatever calculations and warnings say.
  void SetOverridden(bool overridden);
  bool MayBeTypedOver() const;  // a calculated value, as the form says
  // For a value that has come from elsewhere: it only stays over another result where the form allows that.
  void CompareWithResult();

  // Tells the user that the field cannot hold what was typed.
  void TellInvalid();

  CJXQ_WideString GetCaptionOrName(bool only_name = false);

 private:
  enum class Severity { kWarning, kError };

  int Run(CJXQ_WideView text, xfa::ScriptType kind, XfaEnum run_at, xfa::Event& event, xfa::Value* value);
  xfa::Event MakeEvent(xfa::EventType type) const;
  int CheckFormatTest(const CXFA_ValidateData& validate, bool is_old);
  int CheckNullTest(const CXFA_ValidateData& validate, bool is_old, Missing missing);
  int CheckScriptTest(const CXFA_ValidateData& validate, bool is_old);
  void Warn(CJXQ_WideString message, Severity severity, bool is_old);
  void MarkRequired();

  CXFA_FormDocView& view_;
  int script_depth_ = 0;
  bool is_overridden_ = false;
};
