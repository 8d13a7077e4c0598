#pragma once

// A document as the host, the editors and the orientation job hold it.
//
//   CVQZ_PDFDocument document;
//   pdf::OpenResult result = document.OpenFile(path);
//   if (result == pdf::OpenResult::NeedsPassword) result = document.OpenWithPassword(password);
//   if (result == pdf::OpenResult::Opened) Use(*document.GetDocument(), document.GetPageCount());

#include <array>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "pdf/api/fwd.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/sdk/fwd.h"

class CJXQ_EngineContext;
class IJXQ_HostModule;

namespace pdf {

struct CertificateFile;

enum class OpenResult {
  Opened = 0,
  Failed = -1,  // the file cannot be read, or the wrapper is in use
  Malformed = -2,
  NeedsPassword = -3,     // may be tried again
  NeedsCertificate = -4,  // may be tried again
  UnknownEncryption = -5,
  NoHeader = -6,
  RightsManaged = -8,
  // An XFA form that cannot be run. Its PDF pages are open all the same, until Close.
  XfaUnavailable = -9,
  ScriptingUnavailable = -10,
  ScriptingRefused = -12,
};

// Returns whether the PDF pages can be used.
constexpr bool HasOpenPages(OpenResult result) {
  return result == OpenResult::Opened || result == OpenResult::XfaUnavailable ||
         result == OpenResult::ScriptingUnavailable || result == OpenResult::ScriptingRefused;
}

// A few words for a person, such as "needs a password"; a null character follows them.
std::string_view Describe(OpenResult result);

// What the last search for a signature found. No signature is ever verified.
struct SignatureState {
  bool searched = false;
  bool has_signature = false;
  bool only_edge_pages = false;
};

}  // namespace pdf

class CVQZ_PDFDocument {
 public:
  // Such a document has no editors, forms or XFA.
  CVQZ_PDFDocument();
  // The helpers must outlive the wrapper.
  explicit CVQZ_PDFDocument(pdf::DocumentHelpers& helpers);
  CVQZ_PDFDocument(const CVQZ_PDFDocument&) = delete;
  CVQZ_PDFDocument& operator=(const CVQZ_PDFDocument&) = delete;
  ~CVQZ_PDFDocument();

  pdf::OpenResult OpenFile(const std::string& path);
  pdf::OpenResult OpenFile(std::u16string_view path);
  // On a document that is open already, this changes between the user's and the owner's rights.
  pdf::OpenResult OpenWithPassword(std::string_view password);
  pdf::OpenResult OpenWithCertificate(const pdf::CertificateFile& certificate);
  // Returns 0, or 1 if nothing was open. Pages and annotation handles that others still hold become invalid.
  // Not every host callback may call this; see pdf::HostCallbacks.
  int Close();

  bool IsOpen() const { return loader_ != nullptr; }              // also while a password is awaited
  pdf::OpenResult GetOpenResult() const { return open_result_; }  // of the last OpenFile
  CJXQPDF_Document* GetDocument() const;
  int GetPageCount() const;

  pdf::XfaFormType GetXfaFormType() const;
  bool IsXfaDocument() const { return GetXfaFormType() != pdf::XfaFormType::None; }
  bool IsFullXfa() const { return GetXfaFormType() == pdf::XfaFormType::Dynamic; }
  bool IsForegroundXfa() const { return GetXfaFormType() == pdf::XfaFormType::Static; }

  // Searches only so many pages at either end of a long document.
  bool ScanForSignatures(int edge_page_count);
  const pdf::SignatureState& GetSignatureState() const { return signature_state_; }

  // A page keeps its wrapper for as long as it is in the document, wherever it moves. Null if there is none.
  pdf::PagePtr GetPage(int index);
  // Must be called after changing the page tree, or after turning or cropping pages. Wrappers of pages that
  // are gone become invalid.
  void ReloadPages();
  // Keeps the page completely loaded until Close.
  void PinPage(const pdf::PagePtr& page);
  void PinLoadedPages();  // what can be undone on a page ends when it is unloaded

  // These serve the editors and forms, and are defined in document_services.cpp. What the helpers cannot make
  // is null.
  pdf::DocumentHelpers& GetHelpers() const { return helpers_; }
  pdf::PageElementEditor* GetEditor(pdf::PageElement element);
  pdf::PageElementEditor* GetWatermarkEditor();
  void OnPageLoaded(CVQZ_PDFPage& page);
  pdf::FormFillHolder& GetFormFillEnvironment();
  std::shared_ptr<pdf::FormEnvironment> ShareFormFillEnvironment();
  void ReleaseSdkDocument();

  // Each returns false or nothing if the host has no such callback.
  void SetHostCallbacks(pdf::HostCallbacks callbacks);
  void FreeHostCallbacks();
  // Returns null without any.
  std::shared_ptr<const pdf::HostCallbacks> ShareHostCallbacks();
  std::optional<CJXQ_Matrix> GetPageMatrix(int page_index);
  bool NotifyPageAreaChanged(int page_index, const CJXQ_FloatRect& area);
  bool NotifyPageContentChanged(int page_index);
  bool NotifyObjectEvent(const pdf::ObjectEvent& event);

 private:
  friend class CVQZ_PDFAnnotHandle;
  friend class CVQZ_PDFPage;

  pdf::OpenResult Admit(pdf::OpenResult loaded);
  pdf::OpenResult CheckXfaAdmission();

  bool HasLaidOutPages() const;
  bool IsOutOfDate(int index);
  void RearrangePages();
  void MoveToTheirPages(std::vector<pdf::PagePtr>& wrappers);
  void ReleasePage(CVQZ_PDFPage& page);
  void ReleasePages();

  template <class Callback, class... Arguments>
  bool CallHost(Callback pdf::HostCallbacks::*entry, Arguments&... arguments);

  pdf::DocumentHelpers& helpers_;
  std::shared_ptr<CVQZ_PDFDocLoader> loader_;  // others only watch it
  pdf::OpenResult open_result_ = pdf::OpenResult::Opened;
  pdf::SignatureState signature_state_;

  std::recursive_mutex callback_mutex_;
  std::shared_ptr<const pdf::HostCallbacks> callbacks_;

  std::recursive_mutex pin_mutex_;
  std::map<const CVQZ_PDFPage*, std::unique_ptr<pdf::PageLoad>> pinned_pages_;

  std::recursive_mutex page_mutex_;
  std::vector<pdf::PagePtr> pages_;  // null until asked for

  std::recursive_mutex helper_mutex_;
  std::unique_ptr<pdf::FormFillHolder> form_fill_;
  std::array<std::unique_ptr<pdf::PageElementEditor>, 3> editors_;
};

// Tells the engine how to reach the host's objects of the calling thread. Null takes a getter away.
void InstallRegistryHooks(CJXQ_EngineContext* (*engine_context_getter)(),
                          IJXQ_HostModule* (*module_getter)());
