#pragma once

// What documents need whose users fill in forms, search text, and put watermarks and headers on pages. The
// application's clipboard, cursor and menus serve them once it has handed over pdf::HostCallbacks:
//
//   editors::OfficeHelpers helpers;
//   CVQZ_PDFDocument document(helpers);
//   document.OpenFile(path);
//   document.SetHostCallbacks({.get_clipboard_text = …, .set_clipboard_text = …});
//   editors::WatermarksOf(document).AddPageElements({.text = u"DRAFT"});

#include "editors/page_elements/background_editor.h"
#include "editors/page_elements/header_footer_editor.h"
#include "editors/page_elements/watermark_editor.h"
#include "pdf/api/document_helpers.h"
#include "pdf/api/form_fill_environment.h"

class CVQZ_PDFFormBaseAttribute;

namespace editors {

class OfficeHelpers : public pdf::DocumentHelpers {
 public:
  // Forms run their scripts as far as this computer can. Empty: they are filled without.
  pdf::ScriptMaker make_scripts;

  OfficeHelpers();
  std::unique_ptr<pdf::FormFillHolder> MakeFormFillHolder(CVQZ_PDFDocument& document) override;
  std::unique_ptr<pdf::PageElementEditor> MakeEditor(pdf::PageElement element,
                                                     CVQZ_PDFDocument& document) override;
  std::unique_ptr<pdf::PageText> MakePageText(CVQZ_PDFDocument& document) override;
  bool SetFieldFullName(const CVQZ_PDFAnnotHandle& widget, std::u16string_view name) override;
};

// All of a document that is open with these helpers. FormOf is not for helpers that override
// MakeFormFillHolder: there, use CVQZ_PDFDocument::ShareFormFillEnvironment. The form of a closed document
// has no environment; one that was asked for before lasts until the document is closed.
CVQZ_PdfPageWatermarkEditor& WatermarksOf(CVQZ_PDFDocument& document);
CVQZ_PdfPageBackgroundEditor& BackgroundsOf(CVQZ_PDFDocument& document);
CVQZ_PdfPageHeaderFooterEditor& HeadersOf(CVQZ_PDFDocument& document);
FormFillEnvironment& FormOf(CVQZ_PDFDocument& document);
// Takes a widget on a loaded page; returns null for what has no such properties.
std::unique_ptr<CVQZ_PDFFormBaseAttribute> MakeFieldAttribute(const CVQZ_PDFAnnotHandle& widget);

}  // namespace editors
