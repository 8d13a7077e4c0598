/*
 * Connects a document with the form environment, the page element editors and the page text that
 * it asks its helpers for. The form comes first: editors and field attributes get their
 * environment from the document's form and are null when it has none. Changes made by an element
 * editor return through its page source, which refreshes the text of the pages and then tells the
 * application. The free functions at the end give typed access to what a document already holds.
 */
#include "editors/documents/office_helpers.h"

#include "editors/form_fields/field_attributes.h"
#include "editors/free_text/free_text_handler.h"
#include "editors/page_objects/page_object_editor.h"
#include "pdf/api/annotation_handle.h"
#include "pdf/api/document_wrapper.h"
#include "pdf/api/page_text_state.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/handlers/handler_registry.h"
#include "pdf/sdk/environment.h"
#include "scripting/forms/form_scripts.h"

namespace editors {
namespace {

// Also tells the document's application, and brings the text of changed pages up to date.
class DocumentPages final : public PageSource {
 public:
  DocumentPages(CVQZ_PDFDocument& document, CPDFDoc_Environment& environment)
      : PageSource(environment), document_(document) {}

  CJXQPDF_Page* GetPageInUse(int index) const override {
    const pdf::PagePtr page = document_.GetPage(index);
    return page ? page->GetEnginePage() : nullptr;
  }
  // The text is refreshed before the event goes out, so an application that searches from its
  // callback finds the new text. A page for which the document returns null is skipped here, but
  // its index is still reported.
  void OnPagesChanged(const std::vector<int>& indices) override {
    for (const int index : indices) {
      if (const pdf::PagePtr page = document_.GetPage(index)) page->RefreshPageText();
    }
    PageSource::OnPagesChanged(indices);
    document_.NotifyObjectEvent({.page_indices = indices});
  }

 private:
  // Not owned: the editor that holds this source must not outlive the document.
  CVQZ_PDFDocument& document_;
};

template <class Editor>
Editor& EditorOf(CVQZ_PDFDocument& document, pdf::PageElement element) {
  // A cast to a reference throws std::bad_cast if the document's helpers made an editor of another
  // class.
  return dynamic_cast<Editor&>(*document.GetEditor(element));
}

}  // namespace

OfficeHelpers::OfficeHelpers()
    : make_scripts(
          [](pdf::FormEnvironment& environment) { return scripting::MakeFormScripts(environment); }) {}

std::unique_ptr<pdf::FormFillHolder> OfficeHelpers::MakeFormFillHolder(CVQZ_PDFDocument& document) {
  auto form = std::make_unique<FormFillEnvironment>(document, make_scripts);
  // A form without environment is returned as it is, since there is nothing to register handlers
  // with.
  if (!form->ShareEnvironment()) return form;
  auto& environment = dynamic_cast<CPDFDoc_Environment&>(*form->ShareEnvironment());
  environment.GetAnnotHandlerMgr().RegisterHandler(
      std::make_unique<CJXQPDF_FreeTextAnnotHandler>(environment));
  pdf::PageObjectEditor::Of(environment);  // the first call registers the editor
  return form;
}

std::unique_ptr<pdf::PageElementEditor> OfficeHelpers::MakeEditor(pdf::PageElement element,
                                                                  CVQZ_PDFDocument& document) {
  // The cast passes null through, so a document without environment and one whose environment is
  // of another class both get no editor.
  const auto environment =
      std::dynamic_pointer_cast<CPDFDoc_Environment>(document.ShareFormFillEnvironment());
  if (!environment) return nullptr;
  auto pages = std::make_shared<DocumentPages>(document, *environment);
  switch (element) {
    case pdf::PageElement::Watermark:
      return std::make_unique<CVQZ_PdfPageWatermarkEditor>(std::move(pages));
    case pdf::PageElement::Background:
      return std::make_unique<CVQZ_PdfPageBackgroundEditor>(std::move(pages));
    case pdf::PageElement::HeaderFooter:
      return std::make_unique<CVQZ_PdfPageHeaderFooterEditor>(std::move(pages));
  }
  // Reached only by a value outside the cases above.
  return nullptr;
}

std::unique_ptr<pdf::PageText> OfficeHelpers::MakePageText(CVQZ_PDFDocument& document) {
  return std::make_unique<PageTextState>(document.GetDocument()->GetDocumentFlag());
}

bool OfficeHelpers::SetFieldFullName(const CVQZ_PDFAnnotHandle& widget, std::u16string_view name) {
  const std::unique_ptr<CVQZ_PDFFormBaseAttribute> attribute = MakeFieldAttribute(widget);
  bool conflict = false;
  // A widget without field attributes counts as a success, as there is no name to set. The
  // conflict flag is dropped; callers learn of a refused name from the result alone.
  return !attribute || attribute->SetFieldName(name, conflict);
}

CVQZ_PdfPageWatermarkEditor& WatermarksOf(CVQZ_PDFDocument& document) {
  return EditorOf<CVQZ_PdfPageWatermarkEditor>(document, pdf::PageElement::Watermark);
}

CVQZ_PdfPageBackgroundEditor& BackgroundsOf(CVQZ_PDFDocument& document) {
  return EditorOf<CVQZ_PdfPageBackgroundEditor>(document, pdf::PageElement::Background);
}

CVQZ_PdfPageHeaderFooterEditor& HeadersOf(CVQZ_PDFDocument& document) {
  return EditorOf<CVQZ_PdfPageHeaderFooterEditor>(document, pdf::PageElement::HeaderFooter);
}

FormFillEnvironment& FormOf(CVQZ_PDFDocument& document) {
  return dynamic_cast<FormFillEnvironment&>(document.GetFormFillEnvironment());
}

std::unique_ptr<CVQZ_PDFFormBaseAttribute> MakeFieldAttribute(const CVQZ_PDFAnnotHandle& widget) {
  CVQZ_PDFPage* const page = widget.GetPage();
  // The page comes first because the environment is found through its owner: a widget that is on
  // no page has no way to it.
  if (!page || !widget.IsWidget()) return nullptr;
  const auto environment =
      std::dynamic_pointer_cast<CPDFDoc_Environment>(page->GetOwner()->ShareFormFillEnvironment());
  if (!environment) return nullptr;
  return MakeFieldAttribute(FieldWidget(environment, *widget.GetDict(), page->GetRotation()));
}

}  // namespace editors
