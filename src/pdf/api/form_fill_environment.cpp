#include "pdf/api/form_fill_environment.h"

#include <cstdio>
#include <ctime>

#include "pdf/api/document_wrapper.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/page/page.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/sdk/xfa_page.h"

namespace {

// Standard output belongs to the application.
void LogUnserved(const char* what) { std::fprintf(stderr, "FVQZ_FormFill_FFI_%s called\n", what); }

}  // namespace

FormFillEnvironment::FormFillEnvironment(CVQZ_PDFDocument& document)
    : document_(document), filling_(document, *this) {}

CPDFDoc_Environment& FormFillEnvironment::GetEnvironment() const { return filling_.GetEnvironment(); }

CPWL_FontMap& FormFillEnvironment::GetWidgetFontMap() const {
  return GetEnvironment().EnvGetSDKDocument().FormFillGetOrCreateFontMap();
}

bool FormFillEnvironment::EnsurePageView(CVQZ_PDFPage& page, bool create) const {
  return GetEnvironment().EnvGetSDKDocument().FormFillEnvGetPageView(page.GetSdkKey(), create,
                                                                     page.GetAnnotList());
}

void FormFillEnvironment::OnPageUnloading(CVQZ_PDFPage& page) {
  if (current_page_ && current_page_ == page.GetSdkKey()) current_page_ = nullptr;
  filling_.OnPageUnloading(page);
}

bool FormFillEnvironment::RecordUndoItem(std::unique_ptr<IJXQPDF_EditUndoRedo> item) {
  return recorder_ && recorder_->Record(std::move(item));
}

// ---- What the document tells ----

int FormFillEnvironment::IndexOf(IJXQ_Page& page) const {
  if (IJXQ_Page* const laid_out = document_.IsFullXfa() ? page.GetXFAPage() : nullptr)
    return static_cast<CPDFXFA_Page*>(laid_out)->GetPageIndex();
  const CJXQPDF_Page* const shown = page.GetPDFPage();
  const CJXQPDF_Dictionary* const dictionary = shown ? shown->GetDict() : nullptr;
  return dictionary ? document_.GetDocument()->GetPageIndex(dictionary->GetObjNum()) : -1;
}

IJXQ_Page* FormFillEnvironment::GetShownPage(int index) {
  const pdf::PagePtr page = document_.GetPage(index);
  return page ? page->GetSdkKey() : nullptr;
}

pdf::LocalTime FormFillEnvironment::GetLocalTime() {
  timespec now{};
  clock_gettime(CLOCK_REALTIME, &now);
  std::tm local{};
  localtime_r(&now.tv_sec, &local);
  const auto part = [](long value) { return static_cast<uint16_t>(value); };
  return {.year = part(local.tm_year + 1900),
          .month = part(local.tm_mon + 1),
          .day_of_week = part(local.tm_wday),
          .day = part(local.tm_mday),
          .hour = part(local.tm_hour),
          .minute = part(local.tm_min),
          .second = part(local.tm_sec),
          .millisecond = part(now.tv_nsec / 1'000'000)};
}

// ---- What the application's callbacks serve ----

void FormFillEnvironment::RepaintRect(IJXQ_Page& page, const CJXQ_FloatRect& area) {
  document_.NotifyPageAreaChanged(IndexOf(page), area);
}

std::optional<CJXQ_Matrix> FormFillEnvironment::GetWindowMatrix(IJXQ_Page& page) {
  return document_.GetPageMatrix(IndexOf(page));
}

void FormFillEnvironment::GoToPage(int index) { document_.NotifyPageContentChanged(index); }

// The copies of the callbacks outlive a table that is freed during the call.

std::optional<int> FormFillEnvironment::SetTimer(int milliseconds, std::function<void()> on_tick) {
  const auto callbacks = document_.ShareHostCallbacks();
  if (!callbacks || !callbacks->start_timer) return std::nullopt;
  return callbacks->start_timer(milliseconds, std::move(on_tick));
}

void FormFillEnvironment::KillTimer(int id) {
  const auto callbacks = document_.ShareHostCallbacks();
  if (callbacks && callbacks->stop_timer) callbacks->stop_timer(id);
}

void FormFillEnvironment::OnAnnotationChanged(int page_index, int annotation_index,
                                              pdf::AnnotationEvent event) {
  const auto callbacks = document_.ShareHostCallbacks();
  if (callbacks && callbacks->on_annotation_changed)
    callbacks->on_annotation_changed(page_index, annotation_index, event);
}

void FormFillEnvironment::OnFieldValueChanged(int page_index, int annotation_index) {
  const auto callbacks = document_.ShareHostCallbacks();
  if (callbacks && callbacks->on_field_value_changed)
    callbacks->on_field_value_changed(page_index, annotation_index);
}

void FormFillEnvironment::GoToDestination(int page_index, pdf::ZoomMode mode,
                                          std::span<const float> parameters) {
  const auto callbacks = document_.ShareHostCallbacks();
  if (callbacks && callbacks->go_to_destination) callbacks->go_to_destination(page_index, mode, parameters);
}

void FormFillEnvironment::Print(const pdf::PrintJob& job) {
  const auto callbacks = document_.ShareHostCallbacks();
  if (callbacks && callbacks->print) {
    callbacks->print(job);
    LogUnserved("Doc_print");
  }
}

// ---- What nobody serves ----

// These end in the log, or with the application's own dialog. Nothing else leaves the document.
bool FormFillEnvironment::Permits(pdf::OutsideAccess access, std::u16string_view) {
  using enum pdf::OutsideAccess;
  return access == OpenUrl || access == Launch || access == Mail || access == Print;
}

int FormFillEnvironment::Alert(std::u16string_view, std::u16string_view, pdf::MessageButtons,
                               pdf::MessageIcon) {
  LogUnserved("app_alert");
  return 0;
}

void FormFillEnvironment::Beep(int) { LogUnserved("app_beep"); }

std::u16string FormFillEnvironment::Ask(const pdf::Question&) {
  LogUnserved("Doc_app_response");
  return {};
}

std::vector<std::u16string> FormFillEnvironment::ChooseFiles(const pdf::FileDialog&) {
  LogUnserved("Field_browse");
  return {};
}

void FormFillEnvironment::SendMail(const pdf::MailRequest&) { LogUnserved("Doc_mail"); }
void FormFillEnvironment::ExecuteNamedAction(std::string_view) { LogUnserved("ExecuteNamedAction"); }
void FormFillEnvironment::OpenUri(std::string_view) { LogUnserved("DoURIAction"); }
void FormFillEnvironment::LaunchFile(std::u16string_view, pdf::NewWindow) { LogUnserved("DoLaunchAction"); }
void FormFillEnvironment::SubmitForm(base::ByteSpan, std::u16string_view) { LogUnserved("Doc_submitForm"); }
