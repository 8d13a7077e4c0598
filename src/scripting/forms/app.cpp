/*
 * Implements the `app` object that form scripts use: facts about the viewer, dialogs, and mail and
 * menu requests. A call starts from the runtime, reaches the host through its environment, and
 * turns the host's answer into a script value; refusals are thrown as ScriptError. Alerts and
 * menus mark the runtime as blocking for as long as the host is showing them. The member table
 * near the end decides which names scripts find, and binds some of them to functions that do
 * nothing but throw.
 */
#include "scripting/forms/app.h"

#include "base/scope_exit.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/sdk_document.h"
#include "scripting/engine/messages.h"
#include "scripting/engine/runtime.h"
#include "scripting/forms/classes.h"
#include "scripting/forms/form_access.h"
#include "scripting/forms/host_messages.h"
#include "scripting/forms/mail.h"

using scripting::Arguments;
using scripting::JSValueKind;
using scripting::ScriptError;

namespace {

bool IsObject(const CJS_ScriptValue& value) { return value.GetType() == JSValueKind::Object; }

// Of an argument, or of a property; `otherwise` if it is missing.
CJXQ_WideString TextOr(std::u16string_view otherwise, const CJS_ScriptValue& value) {
  // Only undefined counts as missing. An empty string that the script passes on purpose is kept
  // and does not turn into `otherwise`.
  return value.IsUndefined() ? CJXQ_WideString(otherwise) : value.ToWideString();
}

}  // namespace

// The limit on messages is tested first, so a refused alert neither moves the focus nor sets the
// blocking flag.
int scripting::ShowAlert(CJS_Runtime& runtime, std::u16string_view message, std::u16string_view title,
                         pdf::MessageButtons buttons, pdf::MessageIcon icon) {
  // 65536 characters, applied to the message and to the title separately. Shorter texts, empty
  // ones included, pass through substr unchanged.
  constexpr size_t kMaxCharacters = 1 << 16;  // more than anybody reads
  if (!runtime.MayTellMore()) throw ScriptError{u"Too many messages."};
  const CJS_EventHandler* const event = runtime.GetEventHandler();
  // Outside an event there is no handler to ask, and the focus is dropped as well. This has to
  // come before the host takes over with its dialog.
  if (!event || !event->KeepsFocus()) DocumentOf(runtime).KillFocusAnnot();
  runtime.SetBlocking(true);
  // Clears the flag on every way out, also when the host call throws; otherwise the runtime would
  // stay marked as blocking.
  const base::ScopeExit unblock([&] { runtime.SetBlocking(false); });
  return runtime.GetEnvironment().GetHost().Alert(message.substr(0, kMaxCharacters),
                                                  title.substr(0, kMaxCharacters), buttons, icon);
}

// ---- Properties ----

CJS_ScriptValue CJS_App::GetActiveDocs() {
  // The list has one element, the global object of this runtime, so `app.activeDocs[0]` is the
  // object the script already runs in.
  return std::vector<CJS_ScriptValue>{GetRuntime().GetGlobalThis()};
}

// Both copies have to change together: GetCalculate answers from calculates_, while the form is
// told separately.
void CJS_App::SetCalculate(const CJS_ScriptValue& value) {
  calculates_ = value.ToBool();
  scripting::FormOf(GetRuntime()).SetCalculateEnabled(calculates_);
}

// A host that names no language is reported as "ENU", so scripts never read an empty string here.
// GetPlatform does the same with "WIN".
CJXQ_WideString CJS_App::GetLanguage() {
  const std::u16string language = GetRuntime().GetEnvironment().GetHost().GetLanguage();
  return language.empty() ? u"ENU" : language;
}

CJXQ_WideString CJS_App::GetPlatform() {
  const std::u16string platform = GetRuntime().GetEnvironment().GetHost().GetPlatform();
  return platform.empty() ? u"WIN" : platform;
}

// Follows from the kind of document, not from the host, so two documents in the same viewer can
// report different versions.
int CJS_App::GetViewerVersion() {
  const CPDFSDK_FormFillDoc& document = scripting::DocumentOf(GetRuntime());
  return document.IsFullXfa() || document.IsMixedForm() ? 11 : 8;
}

// ---- Questions to the user ----

int CJS_App::Alert(const Arguments& arguments) {
  if (arguments.size() == 0) throw ScriptError();
  const CJS_ScriptValue first = arguments[0];
  const std::u16string_view default_title = JSGetMessage(scripting::MessageId::Alert);
  // A single object that is no array carries the arguments by name, as in `alert({cMsg: "Hi",
  // nIcon: 1})`. With `alert("Hi", 1)`, or with an object followed by more arguments, they go by
  // position and the first one is simply turned into text.
  const bool is_record = arguments.size() == 1 && IsObject(first) && !first.IsArrayObject();
  const auto argument = [&](int index, std::u16string_view key) {
    return is_record ? first.GetProperty(key) : arguments[index];
  };
  CJXQ_WideString message = TextOr({}, argument(0, u"cMsg")),
                  title = TextOr(default_title, argument(3, u"cTitle"));
  // TextOr has replaced a missing title already; this also replaces one that a record gives as an
  // empty string. An empty title passed by position stays empty.
  if (is_record && title.empty()) title = default_title;
  // The array was converted as a whole above, so that text is dropped and built anew: `alert([1,
  // 2])` shows "1,  2". The separator depends on the text so far, hence leading empty elements add
  // none.
  if (arguments.size() == 1 && first.IsArrayObject()) {
    message.clear();
    for (const CJS_ScriptValue& element : first.ToArray()) {
      if (!message.empty()) message += u",  ";
      message += element.ToWideString();
    }
  }
  // The masks below keep the two lowest bits, so that both casts get a value from 0 to 3: a type
  // of 5 becomes 1, and 4 becomes 0.
  const int icon = argument(1, u"nIcon").ToInt(), type = argument(2, u"nType").ToInt();
  return scripting::ShowAlert(GetRuntime(), message, title, static_cast<pdf::MessageButtons>(type & 3),
                              static_cast<pdf::MessageIcon>(icon & 3));
}

CJXQ_WideString CJS_App::Response(const Arguments& arguments) {
  constexpr int kMaxCharacters = 1023, kMaxArguments = 5;
  const CJS_ScriptValue first = arguments[0];
  const auto argument = [&](int index, std::u16string_view key) {
    if (IsObject(first)) return first.GetProperty(key);
    // Six or more positional arguments are all treated as missing, and the dialog then shows its
    // defaults. An object as first argument is read by name, whatever the count.
    return arguments.size() <= kMaxArguments ? arguments[index] : CJS_ScriptValue();
  };
  const CJXQ_WideString text = TextOr({}, argument(0, u"cQuestion")),
                        title = TextOr(u"Varko", argument(1, u"cTitle")),
                        default_answer = TextOr({}, argument(2, u"cDefault")),
                        label = TextOr({}, argument(4, u"cLabel"));
  const bool is_password = argument(3, u"bPassword").ToBool();
  const CJXQ_WideString answer =
      GetRuntime().GetEnvironment().GetHost().Ask({text, title, default_answer, label, is_password});
  // An empty answer ends in an error, so a script that gets a result can rely on at least one
  // character. Longer answers are cut to 1023.
  if (answer.empty()) throw ScriptError();
  return answer.Left(kMaxCharacters);
}

void CJS_App::Beep(const Arguments& arguments) {
  if (arguments.size() != 1) throw ScriptError{JSGetMessage(scripting::MessageId::WrongParameterCount)};
  GetRuntime().GetEnvironment().GetHost().Beep(arguments[0].ToInt());
}

// These two hand over their request, and then fail all the same.

void CJS_App::MailMsg(const Arguments& arguments) {
  if (arguments.size() < 2) throw ScriptError();
  const CJS_ScriptValue first = arguments[0];
  // Position 0 holds the dialog flag, which is why the addresses start at 1. With an object, the
  // positions are ignored and the names count.
  const auto text = [&](int index, std::u16string_view key) {
    return TextOr({}, IsObject(first) ? first.GetProperty(key) : arguments[index]);
  };
  scripting::SendMail(GetRuntime(), {.shows_dialog = IsObject(first) ? first.GetProperty(u"bUI").ToBool()
                                                                     : first.ToInt() != 0,
                                     .to = text(1, u"cTo"),
                                     .cc = text(2, u"cCc"),
                                     .bcc = text(3, u"cBcc"),
                                     .subject = text(4, u"cSubject"),
                                     .message = text(5, u"cMsg")});
  throw ScriptError();
}

void CJS_App::PopUpMenu(const Arguments& arguments) {
  std::vector<std::u16string> items;
  for (int i = 0; i < arguments.size(); ++i) {
    // Arguments that are no strings are skipped, so the host may get fewer items than the script
    // passed, or an empty list.
    if (arguments[i].IsString()) items.push_back(arguments[i].ToWideString());
  }
  GetRuntime().SetBlocking(true);
  const base::ScopeExit unblock([&] { GetRuntime().SetBlocking(false); });
  GetRuntime().GetEnvironment().GetHost().ShowScriptMenu(items);
  throw ScriptError();
}

// ---- The class ----

namespace {

using scripting::ClassMember;
using scripting::IdleMethod;
using scripting::Method;
using scripting::Property;
using scripting::ReadOnly;

// Two functions are needed because methods and properties are bound with different signatures.
// Members bound to them exist by name, but throw when used.
void RefuseCall(CJS_Runtime&, const Arguments&) { throw ScriptError(); }
void RefuseRead(CJS_Runtime&) { throw ScriptError(); }
// This answer and the next two are fixed, whatever the host or the document.
int GetFormsVersion(CJS_Runtime&) { return 7; }
std::u16string_view GetViewerType(CJS_Runtime&) { return u"unknow"; }
std::u16string_view GetViewerVariation(CJS_Runtime&) { return u"Full"; }

// Both clearing names lead to ClearTimer, so either of them takes a timer from setInterval or from
// setTimeOut.
constexpr ClassMember kAppMembers[] = {
    ReadOnly<&CJS_App::GetActiveDocs>("activeDocs"),
    Property<&CJS_App::GetCalculate, &CJS_App::SetCalculate>("calculate"),
    ReadOnly<&GetFormsVersion>("formsVersion"),
    scripting::IdleProperty("fs"),
    ReadOnly<&RefuseRead>("fullscreen"),
    ReadOnly<&CJS_App::GetLanguage>("language"),
    ReadOnly<&RefuseRead>("media"),
    ReadOnly<&CJS_App::GetPlatform>("platform"),
    Property<&CJS_App::GetRuntimeHighlight, &CJS_App::SetRuntimeHighlight>("runtimeHighlight"),
    ReadOnly<&GetViewerType>("viewerType"),
    ReadOnly<&GetViewerVariation>("viewerVariation"),
    ReadOnly<&CJS_App::GetViewerVersion>("viewerVersion"),

    Method<&CJS_App::Alert>("alert"),
    Method<&CJS_App::Beep>("beep"),
    IdleMethod("browseForDoc"),
    Method<&CJS_App::ClearTimer>("clearInterval"),
    Method<&CJS_App::ClearTimer>("clearTimeOut"),
    IdleMethod("execDialog"),
    Method<&RefuseCall>("execMenuItem"),
    IdleMethod("findComponent"),
    IdleMethod("goBack"),
    IdleMethod("goForward"),
    IdleMethod("launchURL"),
    Method<&CJS_App::MailMsg>("mailMsg"),
    IdleMethod("newFDF"),
    Method<&RefuseCall>("newDoc"),
    Method<&RefuseCall>("openDoc"),
    IdleMethod("openFDF"),
    Method<&RefuseCall>("popUpMenuEx"),
    Method<&CJS_App::PopUpMenu>("popUpMenu"),
    Method<&CJS_App::Response>("response"),
    Method<&CJS_App::SetInterval>("setInterval"),
    Method<&CJS_App::SetTimeOut>("setTimeOut"),
};

}  // namespace

// `create` is needed because the members work on a CJS_App, which keeps the flags and the timers
// between calls.
const scripting::NativeClass scripting::kAppClass = {
    .name = "app", .members = kAppMembers, .create = scripting::Create<CJS_App>};
