/*
 * Runs the calculation and validation scripts of a form field and turns their answers into stored
 * values, message boxes and result codes. Calculations go through Run, which collects the nodes a
 * script reads and hands them to the view as what this field depends on. The first calculation
 * stores its answer in Run itself, later ones in RunCalculate. RunValidate runs the script first,
 * then judges the format, the empty value and the script's answer in that order, the first two
 * only once the view is open. is_overridden_ links both halves: it stops recalculation and
 * silences warning boxes, but not errors.
 */
#include "xfa/fields/field_controller.h"

#include <algorithm>

#include "pdf/sdk/form_host.h"
#include "pdf/sdk/xfa_providers.h"
#include "xfa/fields/field_ui.h"
#include "xfa/fields/form_view.h"
#include "xfa/fields/property_views.h"
#include "xfa/formcalc/runtime.h"
#include "xfa/locale/canonical_value.h"
#include "xfa/model/document.h"

using xfa::EventType;

namespace {

constexpr int kDeepestScript = 2;         // a script that reaches itself is not run again below that
constexpr int kMessagesAskedSince = 208;  // the version of XFA
constexpr int kMessageTitle = 5;
constexpr int kMessageValidateFailed = 1;
constexpr int kMessageBlankWarning = 95, kMessageBlank = 96;
constexpr int kMessageInvalidWarning = 97, kMessageInvalid = 98;

// Texts stand in a message as "%ls".
CJXQ_WideString FillMessage(std::string_view format, CJXQ_WideView name) {
  CJXQ_WideString text = CJXQ_WideString::FromLatin1(format);
  // The search goes on behind the inserted name, so a name that itself contains "%ls" is not
  // filled in again. An empty name just takes the placeholder out, as for the titles.
  for (size_t at = 0; (at = text.find(u"%ls", at)) != text.npos; at += name.size()) text.replace(at, 3, name);
  return text;
}

CJXQ_WideString ResultText(const xfa::Value& value) {
  if (const CJXQ_WideString* const text = value.AsText()) return *text;
  if (const double* const number = value.AsNumber()) return xfa::NumberToText(*number);
  if (const bool* const truth = value.AsBoolean()) return *truth ? u"true" : u"false";
  // An answer that is a node stands for the node's content. What is none of these kinds gives an
  // empty text.
  CXFA_Node* const node = value.AsObject() ? value.AsObject()->AsNode() : nullptr;
  return node ? node->GetContentText() : CJXQ_WideString();
}

// FormCalc has no booleans: its comparisons give 0 and 1.
bool ObjectsToValue(const xfa::Value& result, bool is_formcalc) {
  // False objects in either language, the number 0 in FormCalc alone. A text, or a 0 from another
  // language, lets the value pass.
  if (const bool* const passes = result.AsBoolean()) return !*passes;
  const double* const number = is_formcalc ? result.AsNumber() : nullptr;
  return number && *number == 0;
}

}  // namespace

int CXFA_FieldController::RunScript(CXFA_Node* script, xfa::Event& event, xfa::Value* value) {
  // The depth is 0 outside scripts, so runs may start at depths 0, 1 and 2, and a fourth one
  // inside them is refused at 3. The refusal counts as done, but event.result still holds the
  // current value from MakeEvent, so RunCalculate finds nothing new to store.
  if (script_depth_ > kDeepestScript) return xfa::kScriptDone;
  if (!script) return xfa::kNothingToRun;
  const CXFA_ScriptData data(script);
  return Run(data.GetScriptText(), data.GetScriptKind(), data.GetRunAt(), event, value);
}

int CXFA_FieldController::RunScriptText(CJXQ_WideView text, xfa::ScriptType kind, xfa::Event& event,
                                        xfa::Value* value) {
  return Run(text, kind, CXFA_ScriptData(&GetNode()).GetRunAt(), event, value);
}

int CXFA_FieldController::Run(CJXQ_WideView text, xfa::ScriptType kind, XfaEnum run_at, xfa::Event& event,
                              xfa::Value* value) {
  // Asked again because RunScriptText comes here directly. The order of these tests decides the
  // result: a server script is disabled even when its text is empty.
  if (script_depth_ > kDeepestScript) return xfa::kScriptDone;
  if (run_at == XfaEnum::kServer) return xfa::kScriptDisabled;
  if (text.empty()) return xfa::kNothingToRun;
  if (kind == xfa::ScriptType::kNone) return xfa::kScriptDone;

  IXFA_ScriptContext& scripts = *GetNode().GetDocument().GetScriptContext();
  const bool calculates = event.type == EventType::kInitCalculate || event.type == EventType::kCalculate;
  std::vector<CXFA_Node*> read;
  // A script can set off another one before it ends. The outer event is put back afterwards, or
  // the outer script would go on with the inner one's event.
  xfa::Event* const outer_event = scripts.GetCurrentEvent();
  scripts.SetCurrentEvent(&event);
  scripts.SetRunAt(run_at);
  if (calculates) scripts.SetRunScriptNodeList(&read);
  ++script_depth_;
  xfa::ScriptOutcome outcome = scripts.RunScript(kind, text, &GetNode());
  --script_depth_;
  // The list is local to this call, so the context must let go of it before Run returns.
  if (calculates) scripts.SetRunScriptNodeList(nullptr);
  scripts.SetCurrentEvent(outer_event);

  int result = outcome.ran ? xfa::kScriptDone : xfa::kScriptFailed;
  if (outcome.ran && calculates) {
    // A calculation that answers undefined has failed, so neither the block below nor RunCalculate
    // stores the empty text made from it.
    if (outcome.value.IsUndefined()) result = xfa::kScriptFailed;
    // Null empties the field, unless the script has used it itself. A form that opens loses nothing.
    const bool uses_field =
        std::ranges::any_of(read, [&](const CXFA_Node* node) { return node->IsAtOrBelow(GetNode()); });
    // A field holds "5" and its script, which reads other fields only, answers null: "5" stays
    // while the form opens, but a later calculation empties the field.
    const bool stays = outcome.value.IsNull() && (uses_field || event.type == EventType::kInitCalculate);
    event.result = stays ? GetRawValue() : ResultText(outcome.value);
    // This also happens after an undefined answer, so the field stays tied to what its script has
    // read.
    view_.SetReaders(*this, read);
  }
  // For a later calculation the caller takes the answer from event.result instead. An answer equal
  // to the value is not written and queues no validation.
  if (event.type == EventType::kInitCalculate && result == xfa::kScriptDone &&
      GetRawValue() != event.result) {
    SetValue(event.result, xfa::ValueKind::kRaw);
    view_.QueueValidate(*this);
  }
  if (value) *value = std::move(outcome.value);
  return result;
}

// ---- Calculations ----

xfa::Event CXFA_FieldController::MakeEvent(EventType type) const {
  xfa::Event event;
  event.type = type;
  event.target = &GetNode();
  event.name = type == EventType::kValidate ? u"validate" : u"calculate";
  event.result = GetRawValue();
  return event;
}

bool CXFA_FieldController::MayBeTypedOver() const {
  const CXFA_Node* const calculate = GetNode().FindChildByElement(XfaElement::kCalculate);
  // A field without a calculation ends up with kUnknown, so the answer is no.
  const XfaEnum rule = calculate ? calculate->GetEnumOrUnknown(XfaAttribute::kOverride) : XfaEnum::kUnknown;
  return rule == XfaEnum::kWarning || rule == XfaEnum::kIgnore;
}

// The form is saved with it.
void CXFA_FieldController::SetOverridden(bool overridden) {
  is_overridden_ = overridden;
  CXFA_Node* const value = GetNode().FindChildByElement(XfaElement::kValue);
  // An attribute that reads as nothing differs from both true and false, so it is written too. One
  // that already agrees is left alone.
  if (value && value->ReadBooleanValue(XfaAttribute::kOverride) != overridden)
    value->WriteBooleanValue(XfaAttribute::kOverride, overridden);
}

void CXFA_FieldController::CompareWithResult() {
  const CJXQ_WideString value = GetRawValue();
  // RunCalculate refuses to run for an overridden field, so the mark has to go first. If "12"
  // comes in and the script gives "10", "10" is stored for the moment. Where the form allows
  // typing over, "12" is then put back and marked, otherwise "10" stays. A calculation that does
  // not finish also brings the mark where typing over is allowed.
  SetOverridden(false);
  const int outcome = RunCalculate();
  if (!MayBeTypedOver() || (outcome == xfa::kScriptDone && GetRawValue() == value)) return;
  SetValue(value, xfa::ValueKind::kRaw);
  SetOverridden(true);
}

int CXFA_FieldController::RunInitialCalculation() {
  const CXFA_Node* const calculate = GetNode().FindChildByElement(XfaElement::kCalculate);
  if (!calculate || GetNode().Is(XfaElement::kDraw)) return xfa::kNothingToRun;
  // What a person has typed over the result is still there when the form is opened again. It lasts until what
  // it is calculated from changes.
  const CXFA_Node* const value = GetNode().FindChildByElement(XfaElement::kValue);
  const bool was_typed =
      MayBeTypedOver() && value && value->ReadBooleanValue(XfaAttribute::kOverride).value_or(false);
  // With kCalculate, Run leaves its answer in the event, which is dropped here, so the typed value
  // stays. The script has to run all the same, because that is how the view learns which nodes the
  // field depends on.
  xfa::Event event = MakeEvent(was_typed ? EventType::kCalculate : EventType::kInitCalculate);
  return RunScript(calculate->FindChildByElement(XfaElement::kScript), event);
}

int CXFA_FieldController::RunCalculate() {
  const CXFA_Node* const calculate = GetNode().FindChildByElement(XfaElement::kCalculate);
  if (!calculate || GetNode().Is(XfaElement::kDraw)) return xfa::kNothingToRun;
  if (is_overridden_) return xfa::kScriptDisabled;
  xfa::Event event = MakeEvent(EventType::kCalculate);
  const int result = RunScript(calculate->FindChildByElement(XfaElement::kScript), event);
  if (result != xfa::kScriptDone) return result;
  // The member was false at the check above. This is for the attribute in the form, which may
  // still be true from an earlier session when RunInitialCalculation has kept a typed value.
  SetOverridden(false);
  if (GetRawValue() != event.result) {
    SetValue(event.result, xfa::ValueKind::kRaw);
    view_.RefreshWidgets(*this);
  }
  return xfa::kScriptDone;
}

// ---- Validations ----

int CXFA_FieldController::RunValidate(Missing missing) {
  CXFA_Node* const node = GetNode().FindChildByElement(XfaElement::kValidate);
  if (!node || GetNode().Is(XfaElement::kDraw)) return xfa::kNothingToRun;
  const CXFA_ValidateData validate(node);
  const bool is_opening = !view_.IsOpen();  // then only the field's script runs
  int result = xfa::kNothingToRun;
  if (validate.GetNullTest() == XfaEnum::kError) {
    MarkRequired();
    // Holds only when there is no script, whose result replaces it.
    result = xfa::kScriptDone;
  }
  // An empty field has nothing to say while the form opens.
  const bool wants_value = !GetRawValue().empty() || !is_opening;
  xfa::Value value;
  bool is_formcalc = false;
  if (CXFA_Node* const script = node->FindChildByElement(XfaElement::kScript)) {
    xfa::Event event = MakeEvent(EventType::kValidate);
    // For an empty field in a form that opens, the script runs but its answer is dropped, so there
    // is nothing below to object with.
    result = RunScript(script, event, wants_value ? &value : nullptr);
    is_formcalc = CXFA_ScriptData(script).GetScriptKind() == xfa::ScriptType::kFormCalc;
  }

  const XfaDocument& document = GetNode().GetDocument();
  bool is_old = document.GetTemplateVersion() < kMessagesAskedSince;
  int format_result = xfa::kNothingToRun;
  if (!is_opening) {
    // This test knows an old form by its version alone. The flag read next counts for the two
    // later tests only, so the order matters.
    format_result = CheckFormatTest(validate, is_old);
    if (!is_old) is_old = document.HasFlag(XfaDocument::kScriptsOfVersion27);
    // kScriptFailed is -1, with all bits set, so it outlasts the combination: 1 | -1 is -1. A
    // disabled script and a passed test give 2 | 1 = 3, which is not kScriptDone, so no script
    // test follows.
    result |= CheckNullTest(validate, is_old, missing);
  }
  // The format test passes over an empty value and the null test over a filled one, so the user
  // does not get a message from both.
  if (format_result == xfa::kScriptFailed) return format_result;
  if (result == xfa::kScriptDone && ObjectsToValue(value, is_formcalc))
    return CheckScriptTest(validate, is_old);
  return result;
}

int CXFA_FieldController::RecalculateAndValidate() {
  view_.QueueValidate(*this);
  view_.QueueCalculate(*this);
  view_.QueueReaders(GetNode());
  // Calculations go first, so that the validations see the values they have stored.
  view_.RunCalculateQueue();
  view_.RunValidateQueue();
  return xfa::kScriptDone;
}

// A required field has a red border.
void CXFA_FieldController::MarkRequired() {
  constexpr xfa::Color kRed = 0xFFFF0000;
  CXFA_Node* const ui = GetUiNode();
  CXFA_Node* const border = ui ? ui->GetProperty(XfaElement::kBorder) : nullptr;
  CXFA_Node* const edge = border ? border->GetProperty(XfaElement::kEdge) : nullptr;
  // RunValidate comes here each time, so an edge that is already red is not written again.
  if (edge && CXFA_StrokeData(edge).GetStrokeColor() != kRed) CXFA_StrokeData(edge).SetStrokeColor(kRed);
}

CJXQ_WideString CXFA_FieldController::GetCaptionOrName(bool only_name) {
  const CXFA_Node* const caption = only_name ? nullptr : GetNode().FindChildByElement(XfaElement::kCaption);
  const CXFA_Node* const value = caption ? caption->FindChildByElement(XfaElement::kValue) : nullptr;
  CXFA_Node* const content = value ? value->GetFirstChild() : nullptr;
  const CJXQ_WideString text = content ? content->GetContentText() : CJXQ_WideString();
  // A caption without text counts as none.
  return text.empty() ? GetNode().GetName() : text;
}

// Without a message of its own the field gets the application's. Those who ignore a warning override the
// field.
void CXFA_FieldController::Warn(CJXQ_WideString message, Severity severity, bool is_old) {
  IXFA_AppProvider* const application = GetNode().GetDocument().GetFormNotify()->GetAppProvider();
  if (!application || (severity == Severity::kWarning && is_overridden_)) return;
  if (message.empty()) {
    // Old forms have one text for both severities, and it names the field by its name even if
    // there is a caption.
    const int text = is_old                         ? kMessageValidateFailed
                     : severity == Severity::kError ? kMessageInvalid
                                                    : kMessageInvalidWarning;
    message = FillMessage(application->LoadString(text), GetCaptionOrName(is_old));
  }
  const CJXQ_WideString title = FillMessage(application->LoadString(kMessageTitle), {});
  const bool asks = severity == Severity::kWarning && !is_old;
  const auto icon = severity == Severity::kError ? pdf::MessageIcon::Error : pdf::MessageIcon::Warning;
  const auto buttons = asks ? pdf::MessageButtons::YesNo : pdf::MessageButtons::Ok;
  const auto answer =
      application->MessageBox(message, title, static_cast<int>(icon), static_cast<int>(buttons));
  // The answer counts from the next check on. The one that has just warned still reports a
  // failure.
  if (asks && answer == pdf::MessageAnswer::Yes) is_overridden_ = true;
}

void CXFA_FieldController::TellInvalid() {
  const CXFA_ValidateData validate(GetNode().FindChildByElement(XfaElement::kValidate));
  // The message is that of the format test, but always as an error: it has only an Ok button and
  // also appears for an overridden field.
  Warn(validate.GetTestMessage(u"formatTest").value_or(CJXQ_WideString()), Severity::kError,
       /*is_old=*/false);
}

int CXFA_FieldController::CheckScriptTest(const CXFA_ValidateData& validate, bool is_old) {
  // Whatever is not a warning is an error here. CheckFormatTest takes the opposite default.
  const Severity severity =
      validate.GetScriptTest() == XfaEnum::kWarning ? Severity::kWarning : Severity::kError;
  if (severity == Severity::kWarning && is_overridden_) return xfa::kScriptDone;
  Warn(validate.GetTestMessage(u"scriptTest").value_or(CJXQ_WideString()), severity, is_old);
  return xfa::kScriptFailed;
}

int CXFA_FieldController::CheckFormatTest(const CXFA_ValidateData& validate, bool is_old) {
  const CJXQ_WideString value = GetRawValue(), picture = validate.GetValidatePicture();
  if (value.empty() || picture.empty() || !GetLocale()) return xfa::kNothingToRun;
  IJXQ_LocaleMgr& locales = *GetNode().GetDocument().GetLocaleMgr();
  if (CreateFieldValue(GetNode(), locales).MatchesClause(value, picture, GetLocale()))
    return xfa::kNothingToRun;
  const bool is_error = validate.GetFormatTest() == XfaEnum::kError;
  // With nobody to tell, or a warning already overridden, a value that does not match is no
  // failure.
  if (!GetNode().GetDocument().GetFormNotify()->GetAppProvider() || (!is_error && is_overridden_))
    return xfa::kNothingToRun;
  Warn(validate.GetTestMessage(u"formatTest").value_or(CJXQ_WideString()),
       is_error ? Severity::kError : Severity::kWarning, is_old);
  return xfa::kScriptFailed;
}

int CXFA_FieldController::CheckNullTest(const CXFA_ValidateData& validate, bool is_old, Missing missing) {
  // A field that has never held anything passes with kTellEmptied, but not with the other two
  // modes.
  const bool was_never_filled = IsNull() && WasNull();
  if (!GetRawValue().empty() || (was_never_filled && missing == Missing::kTellEmptied))
    return xfa::kScriptDone;
  const XfaEnum test = validate.GetNullTest();
  CJXQ_WideString message = validate.GetTestMessage(u"nullTest").value_or(CJXQ_WideString());
  if (test != XfaEnum::kWarning && test != XfaEnum::kError) return xfa::kScriptDone;
  // Comes before the look at is_overridden_, so a gathered check also fails for a field whose
  // warning was ignored. No box is shown, and a test without a message adds nothing to the list.
  if (missing == Missing::kGather) {
    if (!message.empty()) view_.null_test_messages.push_back(std::move(message));
    return xfa::kScriptFailed;
  }
  // An old form without its own message fails silently instead of getting the application's text.
  if (message.empty() && is_old) return xfa::kScriptFailed;
  IXFA_AppProvider* const application = GetNode().GetDocument().GetFormNotify()->GetAppProvider();
  if (!application) return xfa::kNothingToRun;
  const bool is_warning = test == XfaEnum::kWarning;
  if (is_warning && is_overridden_) return xfa::kScriptDone;
  if (message.empty()) {
    message = FillMessage(application->LoadString(is_warning ? kMessageBlankWarning : kMessageBlank),
                          GetCaptionOrName());
  }
  const CJXQ_WideString title = FillMessage(application->LoadString(kMessageTitle), {});
  const auto icon = is_warning ? pdf::MessageIcon::Warning : pdf::MessageIcon::Status;
  const auto buttons = is_warning ? pdf::MessageButtons::YesNo : pdf::MessageButtons::Ok;
  const auto answer =
      application->MessageBox(message, title, static_cast<int>(icon), static_cast<int>(buttons));
  if (is_warning && answer == pdf::MessageAnswer::Yes) is_overridden_ = true;
  return xfa::kScriptFailed;
}
