// "xfa.host": the application, the document as a whole, and the user. Whatever leaves the document is asked
// of the application, which asks its user.

#include "base/number_text.h"
#include "pdf/sdk/xfa_providers.h"
#include "xfa/locale/calendar_time.h"
#include "xfa/locale/locale.h"
#include "xfa/locale/time_zone.h"
#include "xfa/model/document.h"
#include "xfa/script/models/models.h"
#include "xfa/script/web_address.h"
#include "xfa/som/som_resolver.h"

namespace xfa {
namespace {

// Numbers of the messages that the ReadOnly entries of kHostMembers carry for a script that tries
// to assign: numPages has 16, and "xfa.host.numPages = 3" ends in "Unable to set numPages value!".
constexpr int kMessageLanguage = 15, kMessagePageCount = 16, kMessagePlatform = 17, kMessageVariation = 19,
              kMessageVersion = 20;

// Dereferences the handler without a check, so a document must have one before its scripts use
// "xfa.host". The two providers below stay pointers, because a form can be without them; their
// users test for null.
XfaNotifyHandler& HandlerOf(CXFA_Object& model) { return *model.GetDocument().GetFormNotify(); }
IXFA_AppProvider* AppOf(CXFA_Object& model) { return HandlerOf(model).GetAppProvider(); }
IXFA_DocProvider* DocOf(CXFA_Object& model) { return HandlerOf(model).GetDocProvider(); }
IXFA_ScriptContext& ScriptsOf(CXFA_Object& model) { return *model.GetDocument().GetScriptContext(); }

// Scripts that a server is to run do nothing here that a user would notice, and get no errors for it either.
template <auto kFunction>
constexpr Member ClientCall(std::u16string_view name) {
  // The place of the script is checked before Invoke counts and converts the arguments. So a
  // server script that calls messageBox() with no argument gets undefined, not an error about the
  // number of parameters.
  return {.name = name, .call = [](CXFA_Object& model, const Member& member, Arguments arguments) {
            if (!ScriptsOf(model).IsRunAtClient()) return Value();
            return member_detail::Invoke<kFunction>(model, member, arguments, kFunction);
          }};
}

// ---- The application ----

template <auto kGet>
Value AppText(CXFA_Object& model) {
  // Without an application the property reads as undefined, which a script can tell from an empty
  // text.
  const IXFA_AppProvider* const app = AppOf(model);
  return app ? Value(CJXQ_WideString((app->*kGet)())) : Value();
}
// An empty text, not undefined: varkoAppType and varkoName exist, but have nothing to tell.
Value GetNothing(CXFA_Object&) { return CJXQ_WideString(); }
// Properties have no counterpart to ClientCall, so the place of the script is checked here; for
// the server the value is undefined.
Value GetVariation(CXFA_Object& model) {
  return ScriptsOf(model).IsRunAtClient() ? AppText<&IXFA_AppProvider::GetVariation>(model) : Value();
}

void Beep(CXFA_Object& model, std::optional<int> type) {
  constexpr int kDefaultSound = 4;
  // An argument that was left out gives sound 4; a number that was given goes on unchanged.
  if (IXFA_AppProvider* const app = AppOf(model)) app->Beep(type.value_or(kDefaultSound));
}

// JavaScript may show texts only; FormCalc turns anything into text.
CJXQ_WideString MessageText(CXFA_Object& model, const Value& value) {
  // In JavaScript messageBox(12) throws, while in FormCalc it shows "12". Null passes in both
  // languages and is left to the conversion below.
  if (!value.IsText() && !value.IsNull() && ScriptsOf(model).GetScriptType() == ScriptType::kJavaScript)
    ThrowScriptError(kMessageArgumentMismatch);
  return FromValue<CJXQ_WideString>(value);
}

// Gives undefined without an application, 0 if the box brought no answer, and otherwise the number
// of the answer. Both texts are converted before the box opens, so a mismatch in the title means
// that nothing is shown.
Value ShowMessage(CXFA_Object& model, Value message, std::optional<Value> title, std::optional<int> icon,
                  std::optional<int> buttons) {
  IXFA_AppProvider* const app = AppOf(model);
  if (!app) return {};
  // Icons and buttons are known from 0 to 3. Anything else, or nothing, becomes 0:
  // messageBox('hi', 'title', 9, -1) asks with icon 0 and buttons 0.
  const auto known = [](std::optional<int> number) {
    return number && *number >= 0 && *number <= 3 ? *number : 0;
  };
  const CJXQ_WideString text = MessageText(model, message);
  const CJXQ_WideString heading = title ? MessageText(model, *title) : CJXQ_WideString();
  const std::optional<pdf::MessageAnswer> answer =
      app->MessageBox(text, heading, known(icon), known(buttons));
  return answer ? static_cast<int>(*answer) : 0;
}

// A title or default answer that was left out is passed as an empty text, and any number but 0
// asks for a password. Without an application the result is undefined, not an empty answer.
Value AskQuestion(CXFA_Object& model, CJXQ_WideString question, std::optional<CJXQ_WideString> title,
                  std::optional<CJXQ_WideString> default_answer, std::optional<int> is_password) {
  IXFA_AppProvider* const app = AppOf(model);
  if (!app) return {};
  const CJXQ_WideString heading = title.value_or(CJXQ_WideString());
  const CJXQ_WideString answer = default_answer.value_or(CJXQ_WideString());
  return CJXQ_WideString(app->Response({.text = question,
                                        .title = heading,
                                        .default_answer = answer,
                                        .is_password = is_password.value_or(0) != 0}));
}

// Serves both documentCountInBatch and documentInBatch.
int GetBatchNumber(CXFA_Object&, Arguments) { return 0; }  // documents are opened one by one

// Each part is padded with zeros to a fixed width, so the result has 16 characters: 5 March 2024,
// 07:08:09 becomes "20240305T070809Z".
CJXQ_WideString GetCurrentDateTime(CXFA_Object&, Arguments) {
  const CJXQ_CalendarTime now = CurrentTime();
  const auto two = [](int number) { return CJXQ_WideString::Format(u"%02d", number); };
  return CJXQ_WideString::Format(u"%04d", now.GetYear()) + two(now.GetMonth()) + two(now.GetDay()) + u"T" +
         two(now.GetHour()) + two(now.GetMinute()) + two(now.GetSecond()) + u"Z";
}

// ---- The document ----

Value GetCalculationsEnabled(CXFA_Object& model) {
  // Undefined, not false, if no document provider is there, so that a script does not take a
  // missing answer for "switched off". The setter then does nothing, without an error. The other
  // properties of the document follow the same pattern.
  const IXFA_DocProvider* const doc = DocOf(model);
  return doc ? Value(doc->AreCalculationsOn()) : Value();
}
void SetCalculationsEnabled(CXFA_Object& model, bool enabled) {
  if (IXFA_DocProvider* const doc = DocOf(model)) doc->SetCalculationsOn(enabled);
}
Value GetValidationsEnabled(CXFA_Object& model) {
  const IXFA_DocProvider* const doc = DocOf(model);
  return doc ? Value(doc->AreValidationsOn()) : Value();
}
void SetValidationsEnabled(CXFA_Object& model, bool enabled) {
  if (IXFA_DocProvider* const doc = DocOf(model)) doc->SetValidationsOn(enabled);
}
Value GetCurrentPage(CXFA_Object& model) {
  const IXFA_DocProvider* const doc = DocOf(model);
  return doc ? Value(doc->GetCurrentPageIndex()) : Value();
}
void SetCurrentPage(CXFA_Object& model, int index) {
  if (IXFA_DocProvider* const doc = DocOf(model)) doc->GoToPage(index);
}
Value GetPageCount(CXFA_Object& model) {
  const IXFA_DocProvider* const doc = DocOf(model);
  return doc ? Value(doc->GetProviderPageCount()) : Value();
}
Value GetTitle(CXFA_Object& model) {
  // For a server script the provider counts as missing, so that reading gives undefined and
  // writing, in SetTitle, does nothing.
  const IXFA_DocProvider* const doc = ScriptsOf(model).IsRunAtClient() ? DocOf(model) : nullptr;
  return doc ? Value(CJXQ_WideString(doc->GetDocumentTitle())) : Value();
}
void SetTitle(CXFA_Object& model, CJXQ_WideString title) {
  IXFA_DocProvider* const doc = ScriptsOf(model).IsRunAtClient() ? DocOf(model) : nullptr;
  if (doc) doc->SetDocumentTitle(title);
}

// Pages count from 0.
void TurnPages(CXFA_Object& model, int by) {
  IXFA_DocProvider* const doc = DocOf(model);
  // Without a provider the page is -1. The first half of the next condition then fails, and the
  // null pointer is not used in the second. With 3 pages, going down from page 2 gives 3 and going
  // up from page 0 gives -1: both leave the view where it is.
  const int page = doc ? doc->GetCurrentPageIndex() + by : -1;
  if (page >= 0 && page < doc->GetProviderPageCount()) doc->GoToPage(page);
}
void PageDown(CXFA_Object& model, Arguments) { TurnPages(model, 1); }
void PageUp(CXFA_Object& model, Arguments) { TurnPages(model, -1); }

// All eight numbers are required, since none is optional. The order is that of the script's call,
// with the dialog first, while PrintPages gets them by name; any flag but 0 is on.
void Print(CXFA_Object& model, int shows_dialog, int first_page, int last_page, int can_cancel, int shrinks,
           int as_image, int in_reverse, int with_annotations) {
  if (IXFA_DocProvider* const doc = DocOf(model)) {
    doc->PrintPages({.first_page = first_page,
                     .last_page = last_page,
                     .shows_dialog = shows_dialog != 0,
                     .can_cancel = can_cancel != 0,
                     .shrinks_to_fit = shrinks != 0,
                     .as_image = as_image != 0,
                     .in_reverse = in_reverse != 0,
                     .with_annotations = with_annotations != 0});
  }
}

// A document's script never says which file is written: the user does.
void ExportData(CXFA_Object& model, std::optional<CJXQ_WideString> /*path*/, std::optional<int> as_xdp) {
  IXFA_DocProvider* const doc = DocOf(model);
  // The application is looked up only with a document at hand, so one test for null covers both.
  IXFA_AppProvider* const app = doc ? AppOf(model) : nullptr;
  if (!app) return;
  // XDP unless the script passes 0. The same flag picks the filter of the dialog and the format of
  // the export, so the two can't differ.
  const bool is_xdp = as_xdp.value_or(1) != 0;
  const std::vector<std::u16string> chosen =
      app->ShowFileDialog({.title = {}, .filter = is_xdp ? u"XDP|*.xdp" : u"XML|*.xml", .opens = false});
  if (chosen.empty() || chosen[0].empty()) return;  // the user has changed their mind
  // A cancelled dialog ends quietly above; a file that was chosen but could not be written is an
  // error that names the method.
  if (!doc->ExportFormData(chosen[0], is_xdp)) ThrowScriptError(kMessageNoFile, {u"exportData"});
}
// Not offered to scripts.
void ImportData(CXFA_Object&, std::optional<CJXQ_WideString> /*path*/) {
  // The name stays in kHostMembers, so that a script hears that there is no file for it to use,
  // instead of finding no such method. The path is not read.
  ThrowScriptError(kMessageNoFile, {u"importData"});
}
void GoToUrl(CXFA_Object& model, CJXQ_WideString url) {
  IXFA_DocProvider* const doc = IsWebAddress(url) ? DocOf(model) : nullptr;
  if (doc) doc->OpenURL(url, true);
}

// ---- Fields ----

CXFA_Node* FindFromCurrent(CXFA_Object& model, CJXQ_WideView expression) {
  // Looks from the object that the running script belongs to, among its children, its siblings and
  // upwards. Several matches give the first. Null if no object is current, if nothing matches, or
  // if the first match is not a node.
  IXFA_ScriptContext& scripts = ScriptsOf(model);
  CXFA_Object* const current = scripts.GetCurrentThis();
  if (!current) return nullptr;
  const SomResult found =
      scripts.ResolveSomExpression(current, expression, kSomChildren | kSomSiblings | kSomParent);
  return found.objects.empty() ? nullptr : found.objects[0]->AsNode();
}

// A node, or a name. Nothing for a name that nobody has.
std::optional<CXFA_Node*> NodeArgument(CXFA_Object& model, const Value& value) {
  // Three outcomes that callers must tell apart: no value for a name that was not found, a null
  // pointer for anything that is neither a text nor a node of this document, and otherwise the
  // node.
  if (const CJXQ_WideString* const name = value.AsText()) {
    CXFA_Node* const node = FindFromCurrent(model, *name);
    return node ? std::optional(node) : std::nullopt;
  }
  CXFA_Node* const node = value.AsObject() ? value.AsObject()->AsNode() : nullptr;
  // A node of another document counts as none, since the handler that it would be passed to
  // belongs to this one. The null here is wrapped as a present value, unlike std::nullopt above.
  return node && &node->GetDocument() == &model.GetDocument() ? node : nullptr;
}

void OpenList(CXFA_Object& model, Value field) {
  const std::optional<CXFA_Node*> node = NodeArgument(model, field);
  // Both kinds of "no node" end here, as the list needs a node to open at.
  if (!node || !*node) return;
  // The field gets the focus before its list opens.
  HandlerOf(model).SetFocusedNode(*node);
  HandlerOf(model).OpenDropDownList(**node);
}
void SetFocus(CXFA_Object& model, Value field) {
  // An unknown name leaves the focus as it is, but a null pointer is passed on to the handler.
  if (const std::optional<CXFA_Node*> node = NodeArgument(model, field))
    HandlerOf(model).SetFocusedNode(*node);
}
Value GetFocus(CXFA_Object& model, Arguments) {
  CXFA_Node* const node = HandlerOf(model).GetFocusedNode();
  return node ? Value(node) : Value();
}

// Takes names separated by commas and resets those that are found. If none is found, or no names
// are given, the handler is called once with null instead of a node.
void ResetData(CXFA_Object& model, std::optional<CJXQ_WideString> names) {
  bool has_found = false;
  CJXQ_WideView rest = names ? CJXQ_WideView(*names) : CJXQ_WideView();
  while (!rest.empty()) {
    // Without a comma find gives the largest size_t, and std::min turns that into the length of
    // the rest. " Price , Nobody" is cut at 7 into " Price " and " Nobody"; the second has no
    // comma and is taken whole.
    const size_t comma = std::min(rest.find(u','), rest.size());
    CJXQ_WideString name(rest.substr(0, comma));
    // The last name has no comma behind it to skip, so the step is limited to what is left; the
    // rest becomes empty and the loop ends.
    rest.remove_prefix(std::min(comma + 1, rest.size()));
    // Without a current object no name can be looked up. Leaving here keeps that from counting as
    // "none found", which would reach the call with null below.
    if (!ScriptsOf(model).GetCurrentThis()) return;
    name.TrimLeft();
    name.TrimRight();
    CXFA_Node* const node = FindFromCurrent(model, name);
    // Unknown names are skipped; one known name is enough to prevent the call with null.
    if (!node) continue;
    has_found = true;
    HandlerOf(model).ResetData(node);
  }
  if (!has_found) HandlerOf(model).ResetData(nullptr);
}

constexpr XfaElement kHosts[] = {XfaElement::kHostPseudoModel};
// The table in property_table.cpp keeps pointers to these entries and views of their names, so the
// array must last as long as the program. ClientCall marks the methods that do nothing for a
// server script.
constexpr Member kHostMembers[] = {
    Property<AppText<&IXFA_AppProvider::GetAppType>>(u"appType"),
    Property<GetCalculationsEnabled, SetCalculationsEnabled>(u"calculationsEnabled"),
    Property<GetCurrentPage, SetCurrentPage>(u"currentPage"),
    ReadOnly<AppText<&IXFA_AppProvider::GetLanguage>>(u"language", kMessageLanguage),
    Property<AppText<&IXFA_AppProvider::GetAppName>>(u"name"),
    ReadOnly<GetPageCount>(u"numPages", kMessagePageCount),
    ReadOnly<AppText<&IXFA_AppProvider::GetPlatform>>(u"platform", kMessagePlatform),
    Property<GetTitle, SetTitle>(u"title"),
    Property<GetValidationsEnabled, SetValidationsEnabled>(u"validationsEnabled"),
    ReadOnly<GetVariation>(u"variation", kMessageVariation),
    Property<GetNothing>(u"varkoAppType"),
    Property<GetNothing>(u"varkoName"),
    ReadOnly<AppText<&IXFA_AppProvider::GetHostVersion>>(u"varkoVersion", kMessageVersion),
    ReadOnly<AppText<&IXFA_AppProvider::GetVersion>>(u"version", kMessageVersion),
    ClientCall<Beep>(u"beep"),
    Call<GetCurrentDateTime>(u"currentDateTime"),
    Call<GetBatchNumber>(u"documentCountInBatch"),
    Call<GetBatchNumber>(u"documentInBatch"),
    Call<ExportData>(u"exportData"),
    Call<GetFocus>(u"getFocus"),
    ClientCall<GoToUrl>(u"gotoURL"),
    Call<ImportData>(u"importData"),
    ClientCall<ShowMessage>(u"messageBox"),
    ClientCall<OpenList>(u"openList"),
    Call<PageDown>(u"pageDown"),
    Call<PageUp>(u"pageUp"),
    ClientCall<Print>(u"print"),
    Call<ResetData>(u"resetData"),
    Call<AskQuestion>(u"response"),
    ClientCall<SetFocus>(u"setFocus"),
};
constexpr ElementMembers kHostElementMembers[] = {{kHosts, kHostMembers}};

}  // namespace

std::span<const ElementMembers> GetHostMembers() { return kHostElementMembers; }

}  // namespace xfa
