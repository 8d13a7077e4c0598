/*
 * Takes a document from opening through its XFA check and signature search to closing. The loader
 * holds the file and parser, and whether there is one decides what the wrapper can answer.
 * Attempts to open pass through Admit, which keeps the loader if a password or certificate could
 * still help, drops it after other load failures, and sends opened documents on to the XFA check.
 * Close takes the parts down in a fixed order and leaves the wrapper ready for another file.
 */
#include "pdf/api/document_wrapper.h"

#include <algorithm>
#include <utility>

#include "base/file_stream.h"
#include "pdf/api/document_helpers.h"
#include "pdf/api/document_loader.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/core/objects/document.h"
#include "pdf/font/faces/face_manager.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/sdk/xfa_application.h"
#include "pdf/sdk/xfa_document.h"
#include "services/engine_context.h"
#include "services/host_module.h"

using pdf::OpenResult;
using pdf::XfaFormType;

namespace {

constexpr int kMaxPagesSearchedWhole = 100;
constexpr int kEdgePagesSearchedOnOpening = 5;
constexpr int kSignedAndAppendOnly = 3;  // "SigFlags"

// One static instance serves the wrappers made without helpers, so the reference they keep stays
// valid.
pdf::DocumentHelpers& NoHelpers() {
  static pdf::DocumentHelpers none;
  return none;
}

// A signature field without "V" is only a place to sign and does not count.
bool IsFilledSignatureField(const CJXQPDF_Dictionary& field) {
  return field.GetConstStringFor("FT") == "Sig" && field.GetDictFor("V");
}

bool IsFilledSignatureWidget(const CJXQPDF_Dictionary& annotation) {
  return annotation.GetConstStringFor("Subtype") == "Widget" &&
         annotation.GetConstStringFor("Type") == "Annot" && IsFilledSignatureField(annotation);
}

// A missing holder, a missing array and entries that are not dictionaries count as nothing found.
bool ListsAny(const CJXQPDF_Dictionary* holder, std::string_view key,
              bool (*counts)(const CJXQPDF_Dictionary&)) {
  const CJXQPDF_Array* list = holder ? holder->GetArrayFor(key) : nullptr;
  for (size_t i = 0; list && i < list->size(); ++i) {
    const CJXQPDF_Dictionary* entry = list->GetDictAt(i);
    if (entry && counts(*entry)) return true;
  }
  return false;
}

pdf::SignatureState SearchSignature(CJXQPDF_Document& document, int edge_page_count) {
  pdf::SignatureState state{.searched = true};
  const CJXQPDF_Dictionary* form = document.GetRoot()->GetDictFor("AcroForm");
  if (form && form->KeyExist("SigFlags")) {
    // Where the key exists it settles the matter and no page is read. The value 3 has both flags
    // set, 1 and 2, so either alone gives false.
    state.has_signature = form->GetIntegerFor("SigFlags") >= kSignedAndAppendOnly;
    return state;
  }

  const auto is_signed = [&](int page) {
    return ListsAny(document.GetPage(page), "Annots", IsFilledSignatureWidget);
  };
  const int count = document.GetPageCount();
  state.only_edge_pages = count > kMaxPagesSearchedWhole;
  // With 250 pages and 5 edge pages, the loop looks at 0 to 4 and 249 down to 245. With 40 pages
  // it looks at each from the front. The minimum keeps both indices in range when more edge pages
  // are asked for than exist.
  const int searched = state.only_edge_pages ? std::min(edge_page_count, count) : count;
  for (int i = 0; i < searched && !state.has_signature; ++i) {
    state.has_signature = is_signed(i) || (state.only_edge_pages && is_signed(count - 1 - i));
  }
  // Finds signed fields that the pages did not show, such as one on a page between the edges. Only
  // the entries of "Fields" themselves are looked at, not their children.
  state.has_signature = state.has_signature || ListsAny(form, "Fields", IsFilledSignatureField);
  return state;
}

}  // namespace

std::string_view pdf::Describe(OpenResult result) {
  switch (result) {
    case OpenResult::Opened:
      return "opened";
    case OpenResult::Malformed:
      return "damaged beyond repair";
    case OpenResult::NeedsPassword:
      return "needs a password";
    case OpenResult::NeedsCertificate:
      return "needs a certificate";
    case OpenResult::UnknownEncryption:
      return "encrypted in an unknown way";
    case OpenResult::NoHeader:
      return "not a PDF file";
    case OpenResult::RightsManaged:
      return "protected by rights management";
    case OpenResult::XfaUnavailable:
      return "an XFA form, and there is no XFA engine";
    case OpenResult::ScriptingUnavailable:
      return "an XFA form, and JavaScript cannot be started";
    case OpenResult::ScriptingRefused:
      return "an XFA form, and the JavaScript library cannot be loaded";
    case OpenResult::Failed:
      break;
  }
  return "cannot be opened";
}

CPDFXFA_App& pdf::DocumentHelpers::GetXfaApp() { return GetXFAApp(); }

void InstallRegistryHooks(EngineContextGetter engine_context_getter, HostModuleGetter module_getter) {
  SetEngineContextGetter(engine_context_getter);
  SetThreadEngineContextBGetter(module_getter);
}

CVQZ_PDFDocument::CVQZ_PDFDocument() : CVQZ_PDFDocument(NoHelpers()) {}
CVQZ_PDFDocument::CVQZ_PDFDocument(pdf::DocumentHelpers& helpers) : helpers_(helpers) {}

CVQZ_PDFDocument::~CVQZ_PDFDocument() {
  // Close does this too, but only after the editors are gone and the helpers are told. Here the
  // host must not be called even by those.
  FreeHostCallbacks();
  Close();
}

OpenResult CVQZ_PDFDocument::OpenFile(const std::string& path) {
  // One loader at a time: Close must come first, even if the present file is still waiting for its
  // password.
  if (loader_) return open_result_ = OpenResult::Failed;
  signature_state_ = {};
  form_fill_.reset();  // somebody may have asked for the form of the closed document
  loader_ = std::make_shared<CVQZ_PDFDocLoader>(helpers_.GetXfaApp());
  open_result_ = Admit(loader_->OpenFile(path));
  if (open_result_ == OpenResult::Opened) ScanForSignatures(kEdgePagesSearchedOnOpening);
  return open_result_;
}

OpenResult CVQZ_PDFDocument::OpenFile(std::u16string_view path) { return OpenFile(base::PathFromText(path)); }

OpenResult CVQZ_PDFDocument::OpenWithPassword(std::string_view password) {
  if (!loader_) return OpenResult::Failed;
  return Admit(loader_->OpenWithPassword(password));
}

OpenResult CVQZ_PDFDocument::OpenWithCertificate(const pdf::CertificateFile& certificate) {
  if (!loader_) return OpenResult::Failed;
  return Admit(loader_->OpenWithCertificate(certificate));
}

// A refused password keeps the loader with its file and credentials, so the next attempt need not
// name the path again. It also keeps an open document whose change of password was refused.
OpenResult CVQZ_PDFDocument::Admit(OpenResult loaded) {
  if (loaded == OpenResult::Opened) return CheckXfaAdmission();
  if (loaded != OpenResult::NeedsPassword && loaded != OpenResult::NeedsCertificate) loader_.reset();
  return loaded;
}

// The refusals below leave the loader in place, so the document itself stays open although the
// result is not Opened.
OpenResult CVQZ_PDFDocument::CheckXfaAdmission() {
  CPDFXFA_Document& xfa = *loader_->GetXfaDocument();
  const XfaFormType type = DocHasXFAForm(*GetDocument());
  // A form that runs already is not loaded again for another password: that would lose its values.
  if (type == XfaFormType::None || xfa.GetDocView()) return OpenResult::Opened;

  switch (xfa.GetApp().CheckXFARuntime()) {
    case pdf::XfaRuntimeState::NoEngine:
      return OpenResult::XfaUnavailable;
    case pdf::XfaRuntimeState::ScriptingUnavailable:
      return OpenResult::ScriptingUnavailable;
    case pdf::XfaRuntimeState::ScriptingRefused:
      loader_->xfa_form_type = type;
      return OpenResult::ScriptingRefused;
    case pdf::XfaRuntimeState::Ready:
      break;
  }
  // Set before loading, so that the form already counts as XFA meanwhile. If loading fails, this
  // type stays and the document still opens.
  loader_->xfa_form_type = type;
  // The environment has to be attached first, so that the form is loaded with it.
  xfa.AttachSDKDocument(ShareFormFillEnvironment());
  if (xfa.LoadXFA() == pdf::XfaLoadResult::Loaded) loader_->xfa_form_type = xfa.GetDocumentType();
  return OpenResult::Opened;
}

// From the top down: editors, pages and the form point into what follows them. If a script has shown a
// message meanwhile, it goes on with the file and the form, which end with it.
int CVQZ_PDFDocument::Close() {
  // Returns 1 if there was nothing to close and 0 after closing.
  if (!loader_) return 1;
  for (auto& editor : editors_) editor.reset();
  {
    const std::scoped_lock lock(pin_mutex_);
    // The member is emptied before the loads are given back, so whatever that sets off finds no
    // pins.
    std::exchange(pinned_pages_, {}).clear();
  }
  helpers_.OnDocumentClosing(*this);
  FreeHostCallbacks();
  if (form_fill_) ReleaseSdkDocument();
  // Needs the loader still in place, since whoever is told of a page may ask the document for
  // others.
  ReleasePages();
  // From here on GetDocument returns null, even if a running script keeps the loader itself for a
  // while.
  pdf::EventScope::Release(std::make_unique<std::shared_ptr<CVQZ_PDFDocLoader>>(std::move(loader_)));
  if (CJXQ_EngineContext* const context = GetThreadEngineContext()) {
    try {
      const std::scoped_lock lock(context->TextLock());
      context->GetFontFaceManager()->PurgeGlyphs();
    } catch (const std::exception&) {
      // Where FreeType can't be loaded, there are no glyphs.
    }
  }
  // Told last, when the document is already gone for the wrapper. The move below leaves no holder,
  // so the next file gets its own.
  if (form_fill_) form_fill_->OnDocumentClosed();
  pdf::EventScope::Release(std::move(form_fill_));
  return 0;
}

CJXQPDF_Document* CVQZ_PDFDocument::GetDocument() const { return loader_ ? loader_->GetDocument() : nullptr; }

// An XFA form counts its own pages, which may differ in number from those in the file.
int CVQZ_PDFDocument::GetPageCount() const {
  if (!GetDocument()) return 0;
  return IsXfaDocument() ? loader_->GetXfaDocument()->GetPageCount() : GetDocument()->GetPageCount();
}

XfaFormType CVQZ_PDFDocument::GetXfaFormType() const {
  return loader_ ? loader_->xfa_form_type : XfaFormType::None;
}

// Can be repeated with a larger count, and the new result replaces the old. For 250 pages a count
// of 125 covers the whole document: 0 to 124 from the front, 249 to 125 from the back. Without a
// document the state still says searched, with no signature.
bool CVQZ_PDFDocument::ScanForSignatures(int edge_page_count) {
  CJXQPDF_Document* document = GetDocument();
  signature_state_ =
      document ? SearchSignature(*document, edge_page_count) : pdf::SignatureState{.searched = true};
  return signature_state_.has_signature;
}
