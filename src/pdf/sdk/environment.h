#pragma once

// The form-fill environment of one document: everything that is needed to fill its form and to work with its
// annotations. What it has is made when it is first asked for.
//
//   const auto environment = CreateFormFillEnvironment(document, host);
//   CPDFSDK_ViewPage* view = environment->EnvGetSDKDocument().FormFillEnvGetPageView(&page, /*create=*/true);
//   view->OnLButtonDown(point, 0);

#include <array>
#include <memory>
#include <mutex>
#include <span>

#include "base/geometry.h"
#include "pdf/interaction/system_handler.h"
#include "pdf/sdk/form_environment.h"
#include "pdf/sdk/fwd.h"
#include "pdf/sdk/page_editor.h"

namespace pdf {
class PageTurns;
}

class CPDFDoc_Environment final : public pdf::FormEnvironment {
 public:
  // The XFA document is null for a document without such a form, or without an engine for it.
  CPDFDoc_Environment(CJXQPDF_Document& document, CPDFXFA_Document* xfa_document, pdf::FormHost& host);
  ~CPDFDoc_Environment() override;

  CPDFSDK_FormFillDoc& EnvGetSDKDocument() const { return *document_; }
  CJXQPDF_Document& EnvGetPDFDocument() const;

  CJXQ_SystemHandler& GetSystemHandler() { return system_handler_; }
  CPDFSDK_AnnotHandlerMgr& GetAnnotHandlerMgr();
  CPDFSDK_ActionHandler& EnvGetActionHandler();
  CFFL_IFormFiller& FormFillGetOrCreateFormFiller();

  // Returns null until somebody brings one.
  pdf::PageEditor* GetPageEditor(pdf::PageEditorKind kind) const {
    return editors_[static_cast<size_t>(kind)].get();
  }
  void SetPageEditor(pdf::PageEditorKind kind, std::unique_ptr<pdf::PageEditor> editor);
  pdf::PageTurns& GetPageTurns() const { return *turns_; }
  pdf::XfaWidgetHandler* GetXfaWidgetHandler() const { return xfa_widgets_; }

  void FormFillEnvRepaintRect(IJXQ_Page* page, const CJXQ_FloatRect& rect) {
    system_handler_.RepaintRect(page, rect);
  }
  void FormFillEnvRepaintRects(IJXQ_Page* page, std::span<const CJXQ_FloatRect> rects);

  // All ways in from the host hold it.
  std::recursive_mutex& GetMutex() const { return mutex_; }

  // These serve the layers below; see FormEnvironment.
  pdf::ScriptRuntime* GetJSRuntime() override;
  pdf::XfaFormSettings* GetXfaFormSettings() override;
  void DetachDocument() override;
  void OnAnnotInserted(IJXQ_Page& page, CJXQPDF_Annot& annot, int position) override;
  void OnAnnotRemoved(IJXQ_Page& page, CJXQPDF_Annot& annot) override;
  void AddField(CJXQPDF_Dictionary& widget) override;
  void ReloadFields() override;
  bool RegenerateWidgetAppearance(CJXQPDF_Dictionary& widget, bool shows_value) override;
  void SetFieldValue(std::u16string_view full_name, std::u16string_view value,
                     std::u16string_view shown) override;
  void SetXfaWidgetHandler(pdf::XfaWidgetHandler* handler) override { xfa_widgets_ = handler; }
  void SetFieldUse(std::u16string_view full_name, std::u16string_view mark, pdf::FieldUse use) override;
  void AddXfaWidget(CPDFXFA_Page& page, IXFA_Widget& widget) override;
  void RemoveXfaWidget(CPDFXFA_Page& page, IXFA_Widget& widget) override;
  bool FocusField(std::u16string_view full_name) override;
  bool FocusXfaWidget(IXFA_Widget* widget) override;

 private:
  mutable std::recursive_mutex mutex_;
  CJXQ_SystemHandler system_handler_;
  std::array<std::unique_ptr<pdf::PageEditor>, 3> editors_;
  const std::unique_ptr<pdf::PageTurns> turns_;
  pdf::XfaWidgetHandler* xfa_widgets_ = nullptr;
  pdf::XfaFormSettings xfa_settings_;
  std::unique_ptr<pdf::ScriptRuntime> scripts_;
  bool has_asked_for_scripts_ = false;
  std::unique_ptr<CPDFSDK_ActionHandler> actions_;
  std::unique_ptr<CFFL_IFormFiller> filler_;
  std::unique_ptr<CPDFSDK_AnnotHandlerMgr> handlers_;
  std::unique_ptr<CPDFSDK_FormFillDoc> document_;
};

std::shared_ptr<CPDFDoc_Environment> CreateFormFillEnvironment(CJXQPDF_Document& document,
                                                               pdf::FormHost& host);
std::shared_ptr<CPDFDoc_Environment> CreateFormFillEnvironment(CPDFXFA_Document& document,
                                                               pdf::FormHost& host);
