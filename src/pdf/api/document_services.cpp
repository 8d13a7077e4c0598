// What the document wrapper keeps for editors and forms, and passes on to the host.

#include "pdf/api/document_helpers.h"
#include "pdf/api/document_wrapper.h"
#include "pdf/sdk/form_environment.h"
#include "pdf/sdk/xfa_application.h"

using pdf::PageElement;

// The document owns the editor until Close. If the helpers make none, the slot stays empty and
// they are asked again next time.
pdf::PageElementEditor* CVQZ_PDFDocument::GetEditor(PageElement element) {
  const std::scoped_lock lock(helper_mutex_);
  std::unique_ptr<pdf::PageElementEditor>& editor = editors_[static_cast<size_t>(element)];
  if (!editor) editor = helpers_.MakeEditor(element, *this);
  return editor.get();
}

pdf::PageElementEditor* CVQZ_PDFDocument::GetWatermarkEditor() { return GetEditor(PageElement::Watermark); }

void CVQZ_PDFDocument::OnPageLoaded(CVQZ_PDFPage& page) {
  for (const PageElement element :
       {PageElement::Watermark, PageElement::Background, PageElement::HeaderFooter}) {
    if (pdf::PageElementEditor* editor = GetEditor(element)) editor->OnPageLoaded(page);
  }
}

// The holder is dereferenced at once, so MakeFormFillHolder must not return null.
pdf::FormFillHolder& CVQZ_PDFDocument::GetFormFillEnvironment() {
  const std::scoped_lock lock(helper_mutex_);
  if (!form_fill_) form_fill_ = helpers_.MakeFormFillHolder(*this);
  return *form_fill_;
}

std::shared_ptr<pdf::FormEnvironment> CVQZ_PDFDocument::ShareFormFillEnvironment() {
  // GetFormFillEnvironment takes the same mutex again, so it has to be one that a thread can lock
  // twice.
  const std::scoped_lock lock(helper_mutex_);
  return GetFormFillEnvironment().ShareEnvironment();
}

void CVQZ_PDFDocument::ReleaseSdkDocument() {
  // Makes the holder if there is none yet, which is why Close asks for form_fill_ first. The local
  // share keeps the environment alive through both steps below.
  const std::shared_ptr<pdf::FormEnvironment> environment = ShareFormFillEnvironment();
  if (!environment) return;
  helpers_.GetXfaApp().RemoveEnvironment(environment.get());
  environment->DetachDocument();
}

void CVQZ_PDFDocument::SetHostCallbacks(pdf::HostCallbacks callbacks) {
  const std::scoped_lock lock(callback_mutex_);
  callbacks_ = std::make_shared<const pdf::HostCallbacks>(std::move(callbacks));
}

void CVQZ_PDFDocument::FreeHostCallbacks() {
  // Timers go first, while stop_timer can still be reached through the table.
  if (form_fill_) form_fill_->StopTimers();
  const std::scoped_lock lock(callback_mutex_);
  callbacks_.reset();
}

std::shared_ptr<const pdf::HostCallbacks> CVQZ_PDFDocument::ShareHostCallbacks() {
  const std::scoped_lock lock(callback_mutex_);
  return callbacks_;
}

// Returns false if there is no table or the entry is empty, so callers can tell whether the host
// was asked. Arguments go by reference, which lets an entry write its answer into them. The mutex
// is held during the call, so other threads wait to replace the table.
template <class Callback, class... Arguments>
bool CVQZ_PDFDocument::CallHost(Callback pdf::HostCallbacks::*entry, Arguments&... arguments) {
  const std::scoped_lock lock(callback_mutex_);
  const auto callbacks = callbacks_;  // the call may free the table
  if (!callbacks || !(*callbacks.*entry)) return false;
  (*callbacks.*entry)(arguments...);
  return true;
}

std::optional<CJXQ_Matrix> CVQZ_PDFDocument::GetPageMatrix(int page_index) {
  CJXQ_Matrix matrix;
  // The host changes the local matrix in place. No value means that nobody was asked, not that the
  // matrix is the identity.
  if (page_index < 0 || !CallHost(&pdf::HostCallbacks::get_page_matrix, page_index, matrix))
    return std::nullopt;
  return matrix;
}

bool CVQZ_PDFDocument::NotifyPageAreaChanged(int page_index, const CJXQ_FloatRect& area) {
  return page_index >= 0 && CallHost(&pdf::HostCallbacks::on_area_changed, page_index, area);
}

bool CVQZ_PDFDocument::NotifyPageContentChanged(int page_index) {
  if (page_index < 0 || !CallHost(&pdf::HostCallbacks::on_content_changed, page_index)) return false;
  // Pinned only if the host took the notice. Should the host have closed the document in the call,
  // GetPage returns null and PinPage ignores it.
  PinPage(GetPage(page_index));
  return true;
}

bool CVQZ_PDFDocument::NotifyObjectEvent(const pdf::ObjectEvent& event) {
  return !event.page_indices.empty() && CallHost(&pdf::HostCallbacks::on_object_event, event);
}
