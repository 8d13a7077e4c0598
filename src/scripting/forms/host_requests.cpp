// What scripts ask of the application: mail, printing, another page.

#include <algorithm>

#include "base/scope_exit.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "scripting/engine/runtime.h"
#include "scripting/forms/classes.h"
#include "scripting/forms/document.h"
#include "scripting/forms/form_access.h"
#include "scripting/forms/mail.h"

using scripting::Arguments;
using scripting::ScriptError;

namespace {

// Scripts can only get it and hand it back.
struct PrintParamsObj final : CJS_EmbedObj {
  using CJS_EmbedObj::CJS_EmbedObj;
};

// Takes the arguments in the order of the initializers: dialog, to, cc, bcc, subject, message.
// `data` stays at its default; MailForm fills it afterwards.
pdf::MailRequest ReadMail(const Arguments& arguments) {
  // The count is asked first, so a call without arguments gets the dialog, whatever an absent
  // argument converts to.
  return {.shows_dialog = arguments.size() == 0 || arguments[0].ToBool(),
          .to = arguments[1].ToWideString(),
          .cc = arguments[2].ToWideString(),
          .bcc = arguments[3].ToWideString(),
          .subject = arguments[4].ToWideString(),
          .message = arguments[5].ToWideString()};
}

}  // namespace

const scripting::NativeClass scripting::kPrintParamsClass = {
    .name = "PrintParamsObj", .kind = ObjectKind::Dynamic, .create = scripting::Create<PrintParamsObj>};

// Blocking starts before Permits, because that call may already wait for the user. The scope exit
// ends it on every way out, also when the host throws.
void scripting::SendMail(CJS_Runtime& runtime, const pdf::MailRequest& request) {
  runtime.SetBlocking(true);
  const base::ScopeExit unblock([&] { runtime.SetBlocking(false); });
  pdf::FormHost& host = runtime.GetEnvironment().GetHost();
  // A refusal is silent: nothing is sent, and the script gets no error.
  if (host.Permits(pdf::OutsideAccess::Mail, request.to)) host.SendMail(request);
}

// Takes either plain arguments or one object with named properties. The object replaces the whole
// request, so arguments after it have no effect.
void CJS_Document::MailDoc(const Arguments& arguments) {
  pdf::MailRequest request = ReadMail(arguments);
  const CJS_ScriptValue first = arguments[0];
  if (first.GetType() == scripting::JSValueKind::Object) {
    const auto text = [&](std::u16string_view key) { return first.GetProperty(key).ToWideString(); };
    request = {.shows_dialog = first.GetProperty(u"bUI").ToInt() != 0,
               .to = text(u"cTo"),
               .cc = text(u"cCc"),
               .bcc = text(u"cBcc"),
               .subject = text(u"cSubject"),
               .message = text(u"cMsg")};
  }
  scripting::SendMail(GetRuntime(), request);
}

// Permission and export come before the arguments are read, so a form that can't be exported
// throws and no mail is begun. Unlike MailDoc, it knows no object with named properties.
void CJS_Document::MailForm(const Arguments& arguments) {
  RequirePermission(scripting::kMayExtract);
  std::optional<std::string> fdf = scripting::FormOf(GetRuntime()).ExportFormToFDFText();
  if (!fdf) throw ScriptError();
  pdf::MailRequest request = ReadMail(arguments);
  request.data = std::move(*fdf);
  scripting::SendMail(GetRuntime(), request);
}

// The arguments, in their order: with a dialog, first page, last page, silently, shrunk to fit, as an image,
// in reverse, with annotations; or a ninth that holds them all.
void CJS_Document::Print(const Arguments& arguments) {
  // The fourth argument is turned round: print(false, 0, 2, true) gives first_page 0, last_page 2,
  // no dialog and can_cancel false.
  pdf::PrintJob job{.first_page = arguments[1].ToInt(),
                    .last_page = arguments[2].ToInt(),
                    .shows_dialog = arguments.size() == 0 || arguments[0].ToBool(),
                    .can_cancel = !arguments[3].ToBool(),
                    .shrinks_to_fit = arguments[4].ToBool(),
                    .as_image = arguments[5].ToBool(),
                    .in_reverse = arguments[6].ToBool(),
                    .with_annotations = arguments[7].ToBool()};
  // The new job drops all that was read above, so the page range returns to the defaults of
  // PrintJob. A PrintParamsObj holds no settings; whether the ninth argument is one decides only
  // about annotations.
  if (arguments.size() == 9) {
    job = {.shows_dialog = true,
           .can_cancel = true,
           .with_annotations = arguments[8].ToNativeObject<PrintParamsObj>() != nullptr};
  }
  pdf::FormHost& host = GetRuntime().GetEnvironment().GetHost();
  if (host.Permits(pdf::OutsideAccess::Print, host.GetDocumentPath())) host.Print(job);
}

// Each call makes a new object, which Print recognizes by its class alone.
CJS_ScriptValue CJS_Document::GetPrintParams(const Arguments&) {
  return GetRuntime().NewObjectOfClass<PrintParamsObj>(scripting::kPrintParamsClass).GetScriptObject();
}

// Without a current page view the script gets an empty value, not page 0.
CJS_ScriptValue CJS_Document::GetPageNum() {
  CPDFSDK_ViewPage* const view = scripting::DocumentOf(GetRuntime()).GetCurrentPageView();
  return view ? CJS_ScriptValue(view->PageViewGetPageIndex()) : CJS_ScriptValue();
}

// Pages count from 0. With 10 pages, 25 goes to 9 and -3 to 0. Without pages `last` is -1, and the
// inner max keeps the upper bound from falling below the lower one, which std::clamp does not
// allow.
void CJS_Document::SetPageNum(const CJS_ScriptValue& value) {
  const int last = GetNumPages() - 1;
  GetRuntime().GetEnvironment().GetHost().GoToPage(std::clamp(value.ToInt(), 0, std::max(last, 0)));
}
