/*
 * Turns what a form asks of its host into calls of the application's callbacks. Requests arrive
 * through the overrides of pdf::FormHost; most pass through CallHost, which fetches the callback
 * table from the document, calls the entry if it is set and otherwise returns a default value.
 * Pages are told to the application by index, which IndexOf works out. Once the document has
 * closed, document_ is null, no table can be reached and the same calls fall back to their
 * defaults. Requests that have no callback at all leave a line on the standard error.
 */
#include "pdf/api/form_fill_environment.h"

#include <cstdio>
#include <ctime>

#include "pdf/api/document_wrapper.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/interaction/edit_overlay.h"
#include "pdf/interaction/font_request.h"
#include "pdf/page/page.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/sdk/xfa_engine.h"
#include "pdf/sdk/xfa_page.h"

namespace {

// Standard output belongs to the application.
void LogUnserved(const char* what) { std::fprintf(stderr, "FVQZ_FormFill_FFI_%s called\n", what); }

}  // namespace

// filling_ receives this object as its host while the constructor still runs. It is the last
// field, so the document, the script maker and the rest are already set should it ask for them.
FormFillEnvironment::FormFillEnvironment(CVQZ_PDFDocument& document, pdf::ScriptMaker make_scripts)
    : document_(&document), make_scripts_(std::move(make_scripts)), filling_(document, *this) {}

CPDFDoc_Environment& FormFillEnvironment::GetEnvironment() const { return filling_.GetEnvironment(); }

// The map belongs to the SDK document, which makes it on first use; nothing is kept here.
CPWL_FontMap& FormFillEnvironment::GetWidgetFontMap() const {
  return GetEnvironment().EnvGetSDKDocument().FormFillGetOrCreateFontMap();
}

// The SDK key identifies the page, the same pointer that current_page_ holds. With create false
// this only asks whether there is a view.
bool FormFillEnvironment::EnsurePageView(CVQZ_PDFPage& page, bool create) const {
  return GetEnvironment().EnvGetSDKDocument().FormFillEnvGetPageView(page.GetSdkKey(), create,
                                                                     page.GetAnnotList());
}

// current_page_ is a plain pointer, and GetCurrentPageIndex would follow it after the page has
// gone. It is cleared before filling_ is told, so that questions asked during the unloading no
// longer get this page.
void FormFillEnvironment::OnPageUnloading(CVQZ_PDFPage& page) {
  if (current_page_ && current_page_ == page.GetSdkKey()) current_page_ = nullptr;
  filling_.OnPageUnloading(page);
}

// Pages are pinned only after the recorder has accepted the item; a refused one costs no memory
// for pages. The item is consumed either way. After the document has closed, an item can still be
// recorded, but there is nothing left to pin.
bool FormFillEnvironment::RecordUndoItem(std::unique_ptr<IJXQPDF_EditUndoRedo> item) {
  if (!recorder_ || !recorder_->Record(std::move(item))) return false;
  if (document_) document_->PinLoadedPages();
  return true;
}

// ---- What the document tells ----

std::shared_ptr<const pdf::HostCallbacks> FormFillEnvironment::ShareCallbacks() const {
  return document_ ? document_->ShareHostCallbacks() : nullptr;
}

// Returns -1 if the document has closed or the page cannot be placed. In a full XFA form the
// layout decides, since its pages need not match those of the PDF: one PDF page may become three.
// A static form shows the PDF's own pages, so it goes the other way, by the object number of the
// page's dictionary, which finds the page even after it has moved.
int FormFillEnvironment::IndexOf(IJXQ_Page& page) const {
  if (!document_ || !document_->GetDocument()) return -1;
  if (IJXQ_Page* const laid_out = document_->IsFullXfa() ? page.GetXFAPage() : nullptr)
    return static_cast<CPDFXFA_Page*>(laid_out)->GetPageIndex();
  const CJXQPDF_Page* const shown = page.GetPDFPage();
  const CJXQPDF_Dictionary* const dictionary = shown ? shown->GetDict() : nullptr;
  return dictionary ? document_->GetDocument()->GetPageIndex(dictionary->GetObjNum()) : -1;
}

// The result owns nothing. The local PagePtr ends on return, and it is the document's own list
// that keeps the wrapper, so the pointer holds no longer than the page stays in the document.
IJXQ_Page* FormFillEnvironment::GetShownPage(int index) {
  const pdf::PagePtr page = document_ ? document_->GetPage(index) : nullptr;
  return page ? page->GetSdkKey() : nullptr;
}

// A single reading of the clock gives both the seconds and the milliseconds, so they belong to the
// same moment. The C library counts years from 1900 and months from 0: a tm_year of 124 and a
// tm_mon of 0 become 2024 and 1. Days of the week stay as they are, with Sunday as 0. Of 987654321
// nanoseconds, 987 milliseconds remain.
pdf::LocalTime FormFillEnvironment::GetLocalTime() {
  timespec now{};
  clock_gettime(CLOCK_REALTIME, &now);
  std::tm local{};
  localtime_r(&now.tv_sec, &local);
  // Braces refuse a silent narrowing to 16 bits, so each value is cast first.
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
  // Goes through the document and not through CallHost, so the document's own handling of a
  // changed area applies.
  if (document_) document_->NotifyPageAreaChanged(IndexOf(page), area);
}

void FormFillEnvironment::Repaint(CPDFXFA_Page& page, const CJXQ_FloatRect& area) { RepaintRect(page, area); }

// For callers that must tell a missing callback from one that returns a default value. The answer
// holds for this moment only: if the table is freed before the CallHost that follows, that call
// gives the default.
template <class Entry>
bool FormFillEnvironment::HasCallback(Entry pdf::HostCallbacks::*entry) const {
  const auto callbacks = ShareCallbacks();
  return callbacks && (*callbacks).*entry;
}

// The default is a value-initialized Result: 0, false, null, an empty text or an empty optional,
// and plain nothing for void. Callers therefore need no check of their own unless such a value has
// a meaning, as 0 has for a page index. The arguments are deduced apart from the entry's
// parameters, so they may still convert at the call.
template <class Result, class... Parameters, class... Arguments>
Result FormFillEnvironment::CallHost(std::function<Result(Parameters...)> pdf::HostCallbacks::*entry,
                                     Arguments&&... arguments) {
  const auto callbacks = ShareCallbacks();  // outlives a table that is freed during the call
  if (!callbacks || !((*callbacks).*entry)) return Result();
  return ((*callbacks).*entry)(std::forward<Arguments>(arguments)...);
}

std::optional<int> FormFillEnvironment::SetTimer(int milliseconds, std::function<void()> on_tick) {
  const std::optional<int> timer =
      CallHost(&pdf::HostCallbacks::start_timer, milliseconds, std::move(on_tick));
  // Only timers that were really started are noted, for StopTimers to end later.
  if (timer) timers_.insert(*timer);
  return timer;
}

// The id is taken out before the application hears of it, so a StopTimers during that call does
// not stop the same timer again. An id that is not in the set is passed on all the same.
void FormFillEnvironment::KillTimer(int id) {
  timers_.erase(id);
  CallHost(&pdf::HostCallbacks::stop_timer, id);
}

// The set is emptied before the first call. A callback that starts or stops a timer meanwhile
// changes the new set and not the one being walked. This must run before OnDocumentClosed:
// afterwards there is no table, and the ids would be dropped without the application being told.
void FormFillEnvironment::StopTimers() {
  for (const int id : std::exchange(timers_, {})) CallHost(&pdf::HostCallbacks::stop_timer, id);
}

void FormFillEnvironment::OnAnnotationChanged(int page_index, int annotation_index,
                                              pdf::AnnotationEvent event) {
  CallHost(&pdf::HostCallbacks::on_annotation_changed, page_index, annotation_index, event);
}

void FormFillEnvironment::OnFieldValueChanged(int page_index, int annotation_index) {
  CallHost(&pdf::HostCallbacks::on_field_value_changed, page_index, annotation_index);
}

void FormFillEnvironment::GoToDestination(int page_index, pdf::ZoomMode mode,
                                          std::span<const float> parameters) {
  CallHost(&pdf::HostCallbacks::go_to_destination, page_index, mode, parameters);
}

// A negative index, which IndexOf gives for an unknown page, goes nowhere. kTop lives on the
// stack, so the span that the callback receives ends with the call.
void FormFillEnvironment::GoToPage(int index) {
  constexpr float kTop[] = {0};
  if (index >= 0) GoToDestination(index, pdf::ZoomMode::Unknown, kTop);
}

// The application's answer goes first. Without the check, a missing callback would give 0, which
// is the first page. The fallback is the page that the form last made current, or -1 if there is
// none.
int FormFillEnvironment::GetCurrentPageIndex() {
  if (HasCallback(&pdf::HostCallbacks::get_current_page))
    return CallHost(&pdf::HostCallbacks::get_current_page);
  return current_page_ ? IndexOf(*current_page_) : -1;
}

// Only asks the application to move; current_page_ stays until the form sets it.
void FormFillEnvironment::SetCurrentPageIndex(int index) {
  CallHost(&pdf::HostCallbacks::set_current_page, index);
}

void FormFillEnvironment::OpenUrl(std::u16string_view url, bool append) {
  CallHost(&pdf::HostCallbacks::open_url, url, append);
}

void FormFillEnvironment::SetCursor(int cursor) { CallHost(&pdf::HostCallbacks::set_cursor, cursor); }

// The caret has one callback for moving, showing and hiding. An index of -1 means that no caret is
// to be seen, which is how ShowCaret and OnFieldFocusLost hide it.
void FormFillEnvironment::OnCaretMoved(IJXQ_Page& page, const CJXQ_FloatRect& caret) {
  CallHost(&pdf::HostCallbacks::on_caret_moved, IndexOf(page), caret);
}

void FormFillEnvironment::ShowCaret(CPDFXFA_Page& page, bool visible, const CJXQ_FloatRect& caret) {
  CallHost(&pdf::HostCallbacks::on_caret_moved, visible ? IndexOf(page) : -1, caret);
}

void FormFillEnvironment::OnFieldFocusLost() {
  CallHost(&pdf::HostCallbacks::on_caret_moved, -1, CJXQ_FloatRect());
}

std::u16string FormFillEnvironment::GetClipboardText() {
  return CallHost(&pdf::HostCallbacks::get_clipboard_text);
}

// False means that the text was not taken, be it by the callback or for want of one.
bool FormFillEnvironment::SetClipboardText(std::u16string_view text) {
  return CallHost(&pdf::HostCallbacks::set_clipboard_text, text);
}

int FormFillEnvironment::ShowPopupMenu(const std::vector<pdf::MenuItem>& items, IJXQ_Page& page,
                                       CJXQ_PointF at) {
  return CallHost(&pdf::HostCallbacks::show_menu, items, IndexOf(page), at);
}

std::u16string FormFillEnvironment::GetMenuLabel(int index) {
  return CallHost(&pdf::HostCallbacks::get_menu_label, index);
}

// Both steps are left to the application. The recorder is not asked, as it only receives items and
// the end of editing.
bool FormFillEnvironment::UndoLastStep() { return CallHost(&pdf::HostCallbacks::undo); }
bool FormFillEnvironment::RedoLastStep() { return CallHost(&pdf::HostCallbacks::redo); }

std::u16string FormFillEnvironment::GetUserName() { return CallHost(&pdf::HostCallbacks::get_user_name); }

void FormFillEnvironment::OnEditModeChosen(int mode) {
  CallHost(&pdf::HostCallbacks::on_edit_mode_chosen, mode);
}

void FormFillEnvironment::OnMediaAnnotation(int page_index, int annotation_index, std::string_view subtype) {
  CallHost(&pdf::HostCallbacks::on_media, page_index, annotation_index, subtype);
}

void FormFillEnvironment::OnPageViewEvent(int page_index, pdf::PageViewEvent event) {
  CallHost(&pdf::HostCallbacks::on_page_view_event, page_index, event);
}

// The form's rectangle has y growing downwards, a CJXQ_FloatRect has its top above its bottom.
// Nothing is flipped; the smaller value simply goes to bottom. A view from y 0 to Bottom() 800
// gives bottom 0 and top 800. A page without a view gives an empty rectangle.
CJXQ_FloatRect FormFillEnvironment::GetPageViewRect(CPDFXFA_Page& page) {
  if (!page.GetPageView()) return {};
  const pdf::XfaRect rect = page.GetPageView()->GetViewPageRect();
  return {.left = rect.x, .right = rect.Right(), .bottom = rect.y, .top = rect.Bottom()};
}

// ---- Editing of page content ----

void FormFillEnvironment::HostEditNotify(const pdf::EditNotifyEvent& event) {
  CallHost(&pdf::HostCallbacks::on_edit_notify, event);
}

void FormFillEnvironment::HostSelectionChanged(pdf::SelectionKind kind) {
  CallHost(&pdf::HostCallbacks::on_selection_changed, kind);
  OnFieldFocusLost();  // a text that has the caret tells so when it is drawn
}

void FormFillEnvironment::HostNotifyUnsupported(pdf::UnsupportedEdit reason) {
  CallHost(&pdf::HostCallbacks::on_edit_refused, reason);
}

// As with RepaintRect, the document passes this on. HostPageChanged below uses a table entry of
// its own.
void FormFillEnvironment::HostPageModified(int page_index) {
  if (document_) document_->NotifyPageContentChanged(page_index);
}

void FormFillEnvironment::HostPageChanged(int page_index) {
  CallHost(&pdf::HostCallbacks::on_page_changed, page_index);
}

void FormFillEnvironment::HostShowRect(int page_index, const CJXQ_FloatRect& area) {
  CallHost(&pdf::HostCallbacks::show_area, page_index, area);
}

// Lets the form find out beforehand, since HostShowContextMenu returns 0 both without a callback
// and when the callback itself returns 0.
bool FormFillEnvironment::HasContextMenu() const { return HasCallback(&pdf::HostCallbacks::show_edit_menu); }

unsigned FormFillEnvironment::HostShowContextMenu(unsigned commands, IJXQ_Page& page, CJXQ_PointF at) {
  return CallHost(&pdf::HostCallbacks::show_edit_menu, commands, IndexOf(page), at);
}

// A missing callback gives 0, which would be of no use as a scale, so anything not above 0 counts
// as 1. A zoom of 1.5 is passed on as it is.
float FormFillEnvironment::GetViewZoom() {
  const float zoom = CallHost(&pdf::HostCallbacks::get_zoom);
  return zoom > 0 ? zoom : 1;
}

std::optional<pdf::SuppliedFont> FormFillEnvironment::RequestFont(const pdf::FontRequest& request) {
  return CallHost(&pdf::HostCallbacks::request_font, request);
}

// Null without a callback, so whoever asks must be able to go on without the picture.
std::shared_ptr<const CJXQ_DIBitmap> FormFillEnvironment::HostFetchHtmlImage(std::string_view address) {
  return CallHost(&pdf::HostCallbacks::fetch_html_image, address);
}

bool FormFillEnvironment::HasFontSurveys() const { return HasCallback(&pdf::HostCallbacks::survey_fonts); }

std::shared_ptr<const pdf::FontSurvey> FormFillEnvironment::SurveyFonts(CJXQPDF_Page& page,
                                                                        const pdf::SurveyedFonts& fonts) {
  return CallHost(&pdf::HostCallbacks::survey_fonts, page, fonts);
}

int FormFillEnvironment::GetDrawMode() { return CallHost(&pdf::HostCallbacks::get_draw_mode); }

std::string FormFillEnvironment::GetClipboardFormat(std::string_view name) {
  return CallHost(&pdf::HostCallbacks::get_clipboard_format, name);
}

// An application with only the plain text callback still gets the text, but the other formats are
// dropped. With set_clipboard_data, both arrive in one call and set_clipboard_text is not used.
bool FormFillEnvironment::SetClipboardData(std::u16string_view text,
                                           const std::map<std::string, std::string>& formats) {
  return HasCallback(&pdf::HostCallbacks::set_clipboard_data)
             ? CallHost(&pdf::HostCallbacks::set_clipboard_data, text, formats)
             : SetClipboardText(text);
}

std::string FormFillEnvironment::GetPngAsBase64(const CJXQ_DIBitmap& picture) {
  return CallHost(&pdf::HostCallbacks::get_png_as_base64, picture);
}

// The objects are plain pointers into the page, lent to the callback for the call.
void FormFillEnvironment::OnTablesCopied(IJXQ_Page& page, const CJXQ_FloatRect& area,
                                         const std::set<CJXQPDF_PageObject*>& objects) {
  CallHost(&pdf::HostCallbacks::on_tables_copied, IndexOf(page), area, objects);
}

void FormFillEnvironment::OnScriptReport(const std::map<std::string, std::string>& report) {
  CallHost(&pdf::HostCallbacks::on_script_report, report);
}

// ---- Printing ----

void FormFillEnvironment::Print(const pdf::PrintJob& job) {
  // Holding the table here keeps the callback alive until the job is done, even if the application
  // frees its callbacks meanwhile.
  const auto callbacks = ShareCallbacks();
  if (callbacks && callbacks->print) {
    callbacks->print(job);
    LogUnserved("Doc_print");
  }
}

// ---- What nobody serves ----

// These end on the standard error, or with the application's own dialog. Nothing else leaves the document.
// Files are neither opened nor created, since a path may be a script's own; that of a chosen file is only
// told.
bool FormFillEnvironment::Permits(pdf::OutsideAccess access, std::u16string_view) {
  using enum pdf::OutsideAccess;
  // The kind of access alone decides; the target is not looked at. Any kind that is not named here
  // is refused, including one that is added to the enumeration later.
  return access == OpenUrl || access == Launch || access == Mail || access == Print;
}

// Returns at once with 0, without waiting for anybody, so a script that shows a message simply
// goes on.
int FormFillEnvironment::Alert(std::u16string_view, std::u16string_view, pdf::MessageButtons,
                               pdf::MessageIcon) {
  LogUnserved("app_alert");
  return 0;
}

void FormFillEnvironment::Beep(int) { LogUnserved("app_beep"); }
void FormFillEnvironment::OnValueRefused(const pdf::RefusedValue&) { LogUnserved("app_alertInfo"); }

// The path stays empty, so the form does not learn where the document lies.
std::u16string FormFillEnvironment::GetDocumentPath() {
  LogUnserved("Doc_getFilePath");
  return {};
}

std::u16string FormFillEnvironment::Ask(const pdf::Question&) {
  LogUnserved("Doc_app_response");
  return {};
}

// An empty list stands both for a missing callback and for a dialog in which nothing was chosen;
// only the former leaves a line.
std::vector<std::u16string> FormFillEnvironment::ChooseFiles(const pdf::FileDialog& dialog) {
  const auto callbacks = ShareCallbacks();
  if (callbacks && callbacks->choose_files) return callbacks->choose_files(dialog);
  LogUnserved("Field_browse");
  return {};
}

// From here on only the name of the request is written. Recipients, addresses, paths and form data
// are dropped, so they do not reach the log either, and the form hears of no failure.
void FormFillEnvironment::SendMail(const pdf::MailRequest&) { LogUnserved("Doc_mail"); }
void FormFillEnvironment::ExecuteNamedAction(std::string_view) { LogUnserved("ExecuteNamedAction"); }
void FormFillEnvironment::OpenUri(std::string_view) { LogUnserved("DoURIAction"); }
void FormFillEnvironment::LaunchFile(std::u16string_view, pdf::NewWindow) { LogUnserved("DoLaunchAction"); }
void FormFillEnvironment::SubmitForm(base::ByteSpan, std::u16string_view) { LogUnserved("Doc_submitForm"); }
