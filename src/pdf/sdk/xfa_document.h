#pragma once

// Stands beside every open PDF document, whether it holds an XFA form or not: loads the form, counts and
// hands out pages in a way that holds for all three kinds, and provides what the XFA engine asks for.

#include <memory>
#include <set>
#include <vector>

#include "pdf/sdk/xfa_providers.h"

namespace pdf {

enum class XfaLoadResult { Loaded, NoEngine, LoadFailed, NoScripts, LayoutFailed };

}  // namespace pdf

class CPDFXFA_Document final : public IXFA_DocProvider {
 public:
  CPDFXFA_Document(CJXQPDF_Document& document, CPDFXFA_App& app) : document_(document), app_(app) {}
  CPDFXFA_Document(const CPDFXFA_Document&) = delete;
  CPDFXFA_Document& operator=(const CPDFXFA_Document&) = delete;
  ~CPDFXFA_Document() override;

  CJXQPDF_Document& GetPDFDocument() const { return document_; }
  CPDFXFA_App& GetApp() const { return app_; }
  pdf::XfaFormType GetDocumentType() const { return type_; }  // None until a form has been read
  bool IsDynamic() const { return type_ == pdf::XfaFormType::Dynamic; }
  IXFA_DocView* GetDocView() const { return view_; }

  // Binds document and environment to each other and to the application. The environment is only watched.
  void AttachSDKDocument(const std::shared_ptr<pdf::FormEnvironment>& environment);
  void BindScriptRuntime(pdf::ScriptRuntime* runtime);
  pdf::XfaLoadResult LoadXFA();
  void CloseXFA();

  int GetPageCount() const;
  // Returns a page that need not be loaded yet; the same page for as long as anybody holds it. Null only for
  // a negative index.
  std::shared_ptr<CPDFXFA_Page> GetPage(int index);
  // Must be called after the page tree has changed, with the pages that stay, at their new indices; null
  // elsewhere.
  void RearrangePages(const std::vector<std::shared_ptr<CPDFXFA_Page>>& pages);
  void RemovePage(const CPDFXFA_Page& page);
  bool ContainsPage(const CPDFXFA_Page* page) const;
  std::shared_ptr<CPDFXFA_Page> FindPageByView(const IXFA_PageView* view) const;

  // These are defined in xfa_document_provider.cpp.
  std::shared_ptr<void> TakeTurn() override;
  void MarkDocumentChanged() override;
  bool IsDocumentChanged() const override;
  void RepaintViewRect(const IXFA_PageView& view, const pdf::XfaRect& rect) override;
  void RepaintWidget(const IXFA_Widget& widget) override;
  void ShowCaret(const IXFA_Widget& widget, bool visible, const pdf::XfaRect& anchor) override;
  std::optional<pdf::XfaRect> PlacePopup(const IXFA_Widget& widget,
                                         const pdf::PopupRequest& request) override;
  unsigned ShowWidgetMenu(IXFA_Widget& widget, CJXQ_PointF point) override;
  pdf::UndoRecorder* GetUndoRecorder() const override;
  std::u16string GetClipboardText() const override;
  bool SetClipboardText(std::u16string_view text) override;
  std::optional<int> ShowChoices(const IXFA_Widget& widget, std::span<const CJXQ_WideString> labels) override;
  bool FocusWidget(IXFA_Widget* widget) override;
  bool FocusPdfField(std::u16string_view full_name) override;
  void SetPdfField(std::u16string_view full_name, std::u16string_view value,
                   std::u16string_view shown) override;
  void SetPdfFieldUse(std::u16string_view full_name, std::u16string_view mark, pdf::FieldUse use) override;
  void OnPageViewEvent(IXFA_PageView& view, pdf::PageViewEvent event) override;
  void OnWidgetEvent(IXFA_Widget& widget, pdf::WidgetEvent event, const IXFA_PageView* former_view) override;
  int GetProviderPageCount() const override;
  int GetCurrentPageIndex() const override;
  void GoToPage(int index) override;
  int ClampPageIndex(int index) override;
  bool AreCalculationsOn() const override;
  void SetCalculationsOn(bool calculates) override;
  bool AreValidationsOn() const override;
  void SetValidationsOn(bool validates) override;
  uint32_t GetFieldHighlightColor() const override;
  std::u16string GetDocumentTitle() const override;
  void SetDocumentTitle(std::u16string_view title) override;
  std::u16string GetDocumentURL() const override;
  // These two are in xfa_export.cpp.
  bool ExportFormData(std::u16string_view path, bool as_xdp) override;
  bool SubmitXFAData(const pdf::XfaSubmission& submission) override;
  void OpenURL(std::u16string_view url, bool append) override;
  std::shared_ptr<IJXQ_FileRead> OpenReadStream(std::u16string_view path) override;
  void PrintPages(const pdf::PrintJob& job) override;
  bool AccessGlobalProperty(std::string_view name, pdf::ScriptValue& value) override;
  bool SetGlobalProperty(std::string_view name, const pdf::ScriptValue& value) override;

 private:
  using WatchedPages = std::vector<std::weak_ptr<CPDFXFA_Page>>;

  // Both are null unless the form is dynamic and has an environment.
  struct ShownPage {
    std::shared_ptr<pdf::FormEnvironment> environment;
    std::shared_ptr<CPDFXFA_Page> page;
  };

  bool CheckBeforeSubmit(pdf::FormHost& host) const;
  bool SubmitData(const pdf::XfaSubmission& submission, pdf::FormHost& host) const;
  std::optional<std::string> ExportSubmitFile(const pdf::XfaSubmission& submission) const;

  ShownPage FindShownPage(const IXFA_PageView* view) const;
  std::shared_ptr<pdf::FormEnvironment> DynamicEnvironment() const;
  std::vector<std::shared_ptr<CPDFXFA_Page>> LivingPages() const;
  void Unlist(std::weak_ptr<CPDFXFA_Page>& slot);
  void UnlistAll();

  CJXQPDF_Document& document_;
  CPDFXFA_App& app_;
  pdf::XfaFormType type_ = pdf::XfaFormType::None;
  std::weak_ptr<pdf::FormEnvironment> environment_;
  std::unique_ptr<IXFA_Doc> form_;
  IXFA_DocView* view_ = nullptr;
  WatchedPages pages_;                                // by index
  WatchedPages unlisted_;                             // handed out, but at no index
  std::set<std::shared_ptr<CPDFXFA_Page>> laid_out_;  // held from their coming to their going
  std::u16string unsaved_title_;                      // what scripts called a file without "Info"
};

// Returns what the catalog says, whether or not the form can be run.
pdf::XfaFormType DocHasXFAForm(const CJXQPDF_Document& document);
