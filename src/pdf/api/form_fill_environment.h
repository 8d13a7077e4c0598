#pragma once

// The form of a document that is open in a wrapper, for applications that have given the wrapper their
// callbacks. It is the application that the form sees: what it can tell from the document it answers itself,
// what the callbacks serve goes there, and what nobody serves leaves a line on the standard error. Among the
// latter are messages and questions of scripts: applications that answer them override MakeFormFillHolder
// with a pdf::FormHost of their own.

#include <functional>
#include <memory>
#include <set>

#include "pdf/api/document_helpers.h"
#include "pdf/api/form_filling.h"
#include "pdf/interaction/change.h"
#include "pdf/sdk/environment.h"

class CPWL_FontMap;

class FormFillEnvironment final : public pdf::FormFillHolder,
                                  private pdf::FormHost,
                                  private pdf::UndoRecorder {
 public:
  explicit FormFillEnvironment(CVQZ_PDFDocument& document, pdf::ScriptMaker make_scripts = {});

  CPWL_FontMap& GetWidgetFontMap() const;
  // Returns whether the page has a view afterwards. It must be loaded.
  bool EnsurePageView(CVQZ_PDFPage& page, bool create) const;
  // Returns null if the annotation takes no part in forms and editing.
  CPDFSDK_Annot* PageViewQuery(CVQZ_PDFPage& page, CJXQPDF_Annot& annot) { return GetSdkAnnot(page, annot); }
  void ForgetPage(CVQZ_PDFPage& page) { OnPageUnloading(page); }

  // The recorder is borrowed. Null must be set before it goes. Undo items of a page end when it is unloaded,
  // so pages that are loaded when something changes stay so until the document closes.
  void SetUndoRecorder(pdf::UndoRecorder* recorder) { recorder_ = recorder; }
  // Returns false without a recorder. Then nothing has happened.
  bool RecordUndoItem(std::unique_ptr<IJXQPDF_EditUndoRedo> item);

  void OnDocumentClosed() override { document_ = nullptr; }
  std::shared_ptr<pdf::FormEnvironment> ShareEnvironment() override { return filling_.ShareEnvironment(); }
  void OnPageInUse(CVQZ_PDFPage& page) override { filling_.OnPageInUse(page); }
  void OnPageUnloading(CVQZ_PDFPage& page) override;
  void StopTimers() override;
  CPDFSDK_Annot* GetSdkAnnot(CVQZ_PDFPage& page, CJXQPDF_Annot& annot) override {
    return filling_.GetSdkAnnot(page, annot);
  }

 private:
  CPDFDoc_Environment& GetEnvironment() const;
  int IndexOf(IJXQ_Page& page) const;
  std::shared_ptr<const pdf::HostCallbacks> ShareCallbacks() const;

  // ---- What the form asks ----
  void RepaintRect(IJXQ_Page& page, const CJXQ_FloatRect& area) override;
  void Repaint(CPDFXFA_Page& page, const CJXQ_FloatRect& area) override;
  std::optional<int> SetTimer(int milliseconds, std::function<void()> on_tick) override;
  void KillTimer(int id) override;
  pdf::LocalTime GetLocalTime() override;
  pdf::UndoRecorder* GetUndoRecorder() override { return recorder_ ? this : nullptr; }
  bool Record(std::unique_ptr<IJXQPDF_EditUndoRedo> item) override { return RecordUndoItem(std::move(item)); }
  void OnEditingEnded() override {
    if (recorder_) recorder_->OnEditingEnded();
  }
  IJXQ_Page* GetShownPage(int index) override;
  IJXQ_Page* GetCurrentPage() override { return current_page_; }
  void SetCurrentPage(IJXQ_Page* page) override { current_page_ = page; }
  void OnAnnotationChanged(int page_index, int annotation_index, pdf::AnnotationEvent event) override;
  void OnFieldValueChanged(int page_index, int annotation_index) override;
  void GoToDestination(int page_index, pdf::ZoomMode mode, std::span<const float> parameters) override;
  void GoToPage(int index) override;
  void SetCursor(int cursor) override;
  void OnCaretMoved(IJXQ_Page& page, const CJXQ_FloatRect& caret) override;
  void ShowCaret(CPDFXFA_Page& page, bool visible, const CJXQ_FloatRect& caret) override;
  void OnFieldFocusLost() override;
  std::u16string GetClipboardText() override;
  bool SetClipboardText(std::u16string_view text) override;
  int ShowPopupMenu(const std::vector<pdf::MenuItem>& items, IJXQ_Page& page, CJXQ_PointF at) override;
  std::u16string GetMenuLabel(int index) override;
  bool UndoLastStep() override;
  bool RedoLastStep() override;
  std::u16string GetUserName() override;
  void OnEditModeChosen(int mode) override;
  void OnMediaAnnotation(int page_index, int annotation_index, std::string_view subtype) override;
  void OnPageViewEvent(int page_index, pdf::PageViewEvent event) override;
  int GetCurrentPageIndex() override;
  CJXQ_FloatRect GetPageViewRect(CPDFXFA_Page& page) override;
  void SetCurrentPageIndex(int index) override;
  void OpenUrl(std::u16string_view url, bool append) override;
  void HostEditNotify(const pdf::EditNotifyEvent& event) override;
  void HostSelectionChanged(pdf::SelectionKind kind) override;
  void HostNotifyUnsupported(pdf::UnsupportedEdit reason) override;
  void HostPageModified(int page_index) override;
  void HostPageChanged(int page_index) override;
  void HostShowRect(int page_index, const CJXQ_FloatRect& area) override;
  bool HasContextMenu() const override;
  unsigned HostShowContextMenu(unsigned commands, IJXQ_Page& page, CJXQ_PointF at) override;
  float GetViewZoom() override;
  std::shared_ptr<const CJXQ_DIBitmap> HostFetchHtmlImage(std::string_view address) override;
  std::optional<pdf::SuppliedFont> RequestFont(const pdf::FontRequest& request) override;
  bool HasFontSurveys() const override;
  std::shared_ptr<const pdf::FontSurvey> SurveyFonts(CJXQPDF_Page& page,
                                                     const pdf::SurveyedFonts& fonts) override;
  int GetDrawMode() override;
  std::string GetClipboardFormat(std::string_view name) override;
  bool SetClipboardData(std::u16string_view text, const std::map<std::string, std::string>& formats) override;
  std::string GetPngAsBase64(const CJXQ_DIBitmap& picture) override;
  void OnTablesCopied(IJXQ_Page& page, const CJXQ_FloatRect& area,
                      const std::set<CJXQPDF_PageObject*>& objects) override;
  void OnScriptReport(const std::map<std::string, std::string>& report) override;
  std::unique_ptr<pdf::ScriptRuntime> MakeScriptRuntime(pdf::FormEnvironment& environment) override {
    return make_scripts_ ? make_scripts_(environment) : nullptr;
  }

  bool Permits(pdf::OutsideAccess access, std::u16string_view target) override;
  int Alert(std::u16string_view message, std::u16string_view title, pdf::MessageButtons buttons,
            pdf::MessageIcon icon) override;
  void Beep(int type) override;
  void OnValueRefused(const pdf::RefusedValue& why) override;
  std::u16string GetDocumentPath() override;
  std::u16string Ask(const pdf::Question& question) override;
  std::vector<std::u16string> ChooseFiles(const pdf::FileDialog& dialog) override;
  void Print(const pdf::PrintJob& job) override;
  void SendMail(const pdf::MailRequest& mail) override;
  void ExecuteNamedAction(std::string_view name) override;
  void OpenUri(std::string_view uri) override;
  void LaunchFile(std::u16string_view path, pdf::NewWindow window) override;
  void SubmitForm(base::ByteSpan data, std::u16string_view url) override;

  template <class Entry>
  bool HasCallback(Entry pdf::HostCallbacks::*entry) const;
  // Returns what the application's callback does, or a default without one.
  template <class Result, class... Parameters, class... Arguments>
  Result CallHost(std::function<Result(Parameters...)> pdf::HostCallbacks::*entry, Arguments&&... arguments);

  CVQZ_PDFDocument* document_;  // null once it has closed
  const pdf::ScriptMaker make_scripts_;
  pdf::UndoRecorder* recorder_ = nullptr;
  IJXQ_Page* current_page_ = nullptr;
  std::set<int> timers_;      // that the application runs
  pdf::FormFilling filling_;  // it asks this host, so it goes first
};
