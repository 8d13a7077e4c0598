/*
 * Runs PDF actions along with the actions chained to them. Most entry points only describe the
 * event and call RunChain, which opens one event scope and starts RunStep. Each step sends a
 * script to RunScript and any other action to DoActionNoJs, then goes through its sub-actions in
 * depth. The Chain record is shared by all steps of a run, so that loops and a vanished target
 * field are noticed anywhere in it. The two entry points for JavaScript alone run a single script
 * and follow no sub-actions.
 */
#include "pdf/form/actions/action_handler.h"

#include <limits>
#include <unordered_set>
#include <vector>

#include "pdf/core/objects/document.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/sdk_document.h"

using pdf::ActionType;
using pdf::ScriptEventType;
using pdf::Trigger;

namespace {

// This bounds the recursion of RunStep, whose depth starts at 0. The visited set stops loops, but
// not a long chain of distinct actions.
constexpr int kDeepestChain = 256;

ScriptEventType EventOf(Trigger trigger) {
  switch (trigger) {
    case Trigger::CursorEnter:
      return ScriptEventType::FieldMouseEnter;
    case Trigger::CursorExit:
      return ScriptEventType::FieldMouseExit;
    case Trigger::ButtonDown:
      return ScriptEventType::FieldMouseDown;
    case Trigger::ButtonUp:
      return ScriptEventType::FieldMouseUp;
    case Trigger::GetFocus:
      return ScriptEventType::FieldFocus;
    case Trigger::LoseFocus:
      return ScriptEventType::FieldBlur;
    case Trigger::KeyStroke:
      return ScriptEventType::FieldKeystroke;
    case Trigger::Validate:
      return ScriptEventType::FieldValidate;
    case Trigger::PageVisible:
      return ScriptEventType::PageInView;
    case Trigger::PageInvisible:
      return ScriptEventType::PageOutView;
    case Trigger::OpenPage:
      return ScriptEventType::PageOpen;
    case Trigger::ClosePage:
      return ScriptEventType::PageClose;
    case Trigger::CloseDocument:
      return ScriptEventType::DocWillClose;
    case Trigger::SaveDocument:
      return ScriptEventType::DocWillSave;
    case Trigger::DocumentSaved:
      return ScriptEventType::DocDidSave;
    case Trigger::PrintDocument:
      return ScriptEventType::DocWillPrint;
    case Trigger::DocumentPrinted:
      return ScriptEventType::DocDidPrint;
    // Triggers not listed above have no script event, but their actions still run.
    default:
      return ScriptEventType::None;
  }
}

pdf::NewWindow WindowFor(const CJXQPDF_Dictionary& action) {
  // A missing key leaves the choice to the user's preference, which is not the same as a key that
  // says false.
  if (!action.KeyExist("NewWindow")) return pdf::NewWindow::AsUserPrefers;
  return action.GetBooleanForOr("NewWindow", false) ? pdf::NewWindow::Yes : pdf::NewWindow::No;
}

// How many numbers follow the page and the mode in a destination array: left, top and zoom for
// XYZ, four edges for FitR. The remaining modes with a parameter take one edge.
size_t ParameterCount(pdf::ZoomMode mode) {
  switch (mode) {
    case pdf::ZoomMode::XYZ:
      return 3;
    case pdf::ZoomMode::FitR:
      return 4;
    case pdf::ZoomMode::Unknown:
    case pdf::ZoomMode::Fit:
    case pdf::ZoomMode::FitB:
      return 0;
    default:
      return 1;
  }
}

}  // namespace

// `event` is a reference, so it must outlive the run. The temporaries that the callers build do,
// as they last until RunChain returns.
struct CPDFSDK_ActionHandler::Chain {
  const pdf::ScriptEvent& event;
  const CJXQPDF_Dictionary* field;  // the event's target, which a script may remove; or null
  std::unordered_set<const CJXQPDF_Dictionary*> visited;
};

// ---- Chains ----

bool CPDFSDK_ActionHandler::RunChain(const CJXQPDF_Dictionary* action, const pdf::ScriptEvent& event) {
  const pdf::EventScope scope;
  // The target's dictionary is noted before any step runs, because afterwards the field object may
  // be gone.
  Chain chain{event, event.target ? &event.target->GetDict() : nullptr, {}};
  return RunStep(action, chain, 0);
}

// What follows a step that fails is left out.
bool CPDFSDK_ActionHandler::RunStep(const CJXQPDF_Dictionary* action, Chain& chain, int depth) {
  // An action counts once per run, even if two branches lead to it. With A leading to B and B back
  // to A, the second A returns false and the run ends.
  if (!action || depth > kDeepestChain || !chain.visited.insert(action).second) return false;
  if (ActionGetType(action) != ActionType::JavaScript) {
    DoActionNoJs(*action);
  } else {
    // The result is not used: an empty script or a missing runtime does not keep the sub-actions
    // from running.
    RunScript(*action, chain.event);
  }
  if (chain.field) {
    CJXQPDF_InterForm& form = document_.FormFillGetOrCreateInterForm().GetInterForm();
    // The field is looked up again by its dictionary after every step, scripted or not. The old
    // target pointer is only compared here, never followed, so it may already dangle.
    if (form.InterFormGetFieldByDict(chain.field) != chain.event.target) return false;
  }
  // Each sub-action finishes its own sub-actions before the next one starts. If 1 leads to 2 and
  // 3, and 2 leads to 4, the order is 1, 2, 4, 3. A false result ends the loops at all levels.
  for (size_t i = 0; i < ActionCountSubActions(action); ++i) {
    if (!RunStep(ActionGetSubAction(action, i), chain, depth + 1)) return false;
  }
  return true;
}

bool CPDFSDK_ActionHandler::RunScript(const CJXQPDF_Dictionary& action, const pdf::ScriptEvent& event) {
  const CJXQ_WideString script = ActionGetJavaScript(&action);
  // An empty script counts as not run.
  if (script.empty()) return false;
  // The button of many forms. No scripts are needed for it.
  if (event.target && script == u"handlePrint()") {
    document_.FormFillGetOrCreateInterForm().RequestHostPrint();
    return true;
  }
  pdf::ScriptRuntime* const scripts = document_.GetEnvironment().GetJSRuntime();
  if (scripts) scripts->Run(script, event);
  // True says that a runtime was there to take the script, not that the script succeeded.
  return scripts != nullptr;
}

bool CPDFSDK_ActionHandler::DoActionDocOpen(const CJXQPDF_Dictionary* action) {
  // Without a target, Chain::field is null and RunStep skips its check of the field. The page,
  // bookmark, link and plain entry points work the same way.
  return RunChain(action, {.type = ScriptEventType::DocOpen});
}

bool CPDFSDK_ActionHandler::DoActionPage(const CJXQPDF_Dictionary* action, Trigger trigger) {
  return RunChain(action, {.type = EventOf(trigger)});
}

bool CPDFSDK_ActionHandler::DoActionBookmark(const CJXQPDF_Dictionary& bookmark,
                                             const CJXQPDF_Dictionary* action) {
  return RunChain(action, {.type = ScriptEventType::BookmarkMouseUp, .bookmark = &bookmark});
}

bool CPDFSDK_ActionHandler::DoActionLink(const CJXQPDF_Dictionary* action) {
  return RunChain(action, {.type = ScriptEventType::LinkMouseUp});
}

bool CPDFSDK_ActionHandler::DoActionPlain(const CJXQPDF_Dictionary* action) { return RunChain(action, {}); }

bool CPDFSDK_ActionHandler::DoActionField(const CJXQPDF_Dictionary* action, Trigger trigger,
                                          CJXQPDF_FormField* field, CPDFSDK_FieldActionData& data) {
  // `data` is passed by address, not copied, so it must stay alive until the whole chain has run.
  return RunChain(action, {.type = EventOf(trigger), .data = &data, .target = field});
}

bool CPDFSDK_ActionHandler::DoActionJavaScript(const CJXQPDF_Dictionary* action,
                                               std::u16string_view script_name) {
  // Actions of other types are refused, not run, and the script's name travels with the event.
  if (ActionGetType(action) != ActionType::JavaScript) return false;
  const pdf::EventScope scope;
  return RunScript(*action, {.type = ScriptEventType::DocOpen, .name = script_name});
}

bool CPDFSDK_ActionHandler::DoActionFieldJavaScript(const CJXQPDF_Dictionary* action, Trigger trigger,
                                                    CJXQPDF_FormField* field, CPDFSDK_FieldActionData& data) {
  // Unlike DoActionField, this has no check of the field after the script, so a caller must allow
  // for `field` having been removed.
  if (ActionGetType(action) != ActionType::JavaScript) return false;
  const pdf::EventScope scope;
  return RunScript(*action, {.type = EventOf(trigger), .data = &data, .target = field});
}

// ---- All but scripts ----

bool CPDFSDK_ActionHandler::GoTo(const CJXQPDF_Array* destination) {
  // A missing destination is treated like one whose page cannot be found: nothing is sent to the
  // host.
  const int page_index = destination ? DestGetPageIndex(destination, document_.GetPDFDocument()) : -1;
  if (page_index < 0) return false;
  const pdf::ZoomMode mode = DestGetZoomMode(destination);
  std::vector<float> parameters;
  for (size_t i = 0; i < ParameterCount(mode); ++i) {
    // Entry 0 is the page and entry 1 the mode, so the parameters start at 2. NaN stands for a
    // null or absent one: "XYZ null 700 0" yields NaN, 700, 0, and the host gets the full count
    // for the mode.
    const CJXQPDF_Object* const value = destination->GetDirectObjectAt(i + 2);
    parameters.push_back(value && value->IsNumber() ? value->GetNumber()
                                                    : std::numeric_limits<float>::quiet_NaN());
  }
  document_.GetEnvironment().GetHost().GoToDestination(page_index, mode, parameters);
  return true;
}

// The host asks the user before anything leaves the document.
void CPDFSDK_ActionHandler::DoActionNoJs(const CJXQPDF_Dictionary& action) {
  pdf::FormHost& host = document_.GetEnvironment().GetHost();
  CJXQPDF_Document& document = document_.GetPDFDocument();
  // The form is fetched only by the cases that need it, so following a link or a destination does
  // not create one.
  const auto form = [this]() -> CPDFSDK_InterForm& { return document_.FormFillGetOrCreateInterForm(); };
  switch (ActionGetType(&action)) {
    case ActionType::GoTo:
      GoTo(ActionGetDest(&action, document));
      break;
    case ActionType::Launch: {
      const CJXQ_WideString path = ActionGetFilePath(&action);
      // A refusal skips only this launch. DoActionNoJs reports no result, so the sub-actions still
      // run.
      if (host.Permits(pdf::OutsideAccess::Launch, path)) host.LaunchFile(path, WindowFor(action));
      break;
    }
    case ActionType::URI: {
      const CJXQ_ByteString uri = ActionGetURI(&action, document);
      if (host.Permits(pdf::OutsideAccess::OpenUrl, CJXQ_WideString::FromUTF8(uri))) host.OpenUri(uri);
      break;
    }
    case ActionType::Hide:
      // The document is marked as changed only if the action had an effect on some field.
      if (form().DoHideAction(action)) document_.SetChanged();
      break;
    case ActionType::Named:
      // Both the host and the form are given the named action, the host first.
      host.ExecuteNamedAction(action.GetConstStringFor("N"));
      form().DoNamedAction(action);
      break;
    case ActionType::SubmitForm:
      form().DoSubmitFormAction(action);
      break;
    case ActionType::ResetForm:
      form().DoResetFormAction(action);
      break;
    // An action of a type not handled here does nothing itself, but RunStep still goes on to its
    // sub-actions.
    default:
      break;
  }
}
