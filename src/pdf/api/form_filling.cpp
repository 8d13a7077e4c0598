/*
 * Builds a document's form-fill environment once, on construction, and afterwards passes page
 * events and annotation queries on to it. A page is registered in OnPageInUse, looked up in
 * GetSdkAnnot and taken out in OnPageUnloading under one key, GetSdkKey, so that key must stay the
 * same between these calls.
 */
#include "pdf/api/form_filling.h"

#include "pdf/api/document_loader.h"
#include "pdf/api/document_wrapper.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/sdk/form_fill.h"
#include "pdf/sdk/xfa_document.h"

namespace pdf {
namespace {

// As forms are shown to whoever fills them in.
constexpr uint32_t kFieldColor = 0x86B5FF, kRequiredFieldColor = 0x0062FF;
constexpr uint8_t kHighlightAlpha = 102;

std::shared_ptr<CPDFDoc_Environment> MakeEnvironment(CVQZ_PDFDocument& document, FormHost& host) {
  // A wrapper with no document open gets a null environment. GetEnvironment dereferences it
  // unchecked, so it must not be called on such a holder.
  if (!document.GetDocument()) return nullptr;
  const CVQZ_PDFDocLoader* const loader = CVQZ_PDFDocLoader::Of(*document.GetDocument());
  CPDFXFA_Document* const xfa = loader && document.IsXfaDocument() ? loader->GetXfaDocument() : nullptr;
  auto environment = std::make_shared<CPDFDoc_Environment>(*document.GetDocument(), xfa, host);
  FormFillSetHighlightColor(environment, kFieldColor, FieldType::Unknown);
  FormFillSetRequiredHighlightColor(environment, kRequiredFieldColor, FieldType::Unknown);
  FormFillSetHighlightAlpha(environment, kHighlightAlpha);
  FormFillEnableHighlightAll(environment);
  return environment;
}

}  // namespace

FormFilling::FormFilling(CVQZ_PDFDocument& document, FormHost& host)
    : environment_(MakeEnvironment(document, host)) {}

void FormFilling::OnPageInUse(CVQZ_PDFPage& page) {
  // The key is null for a plain PDF page that is not loaded; there is nothing to register then.
  if (IJXQ_Page* const key = page.GetSdkKey()) FormFillLoadPage(environment_, key, page.GetAnnotList());
}

void FormFilling::OnPageUnloading(CVQZ_PDFPage& page) {
  if (IJXQ_Page* const key = page.GetSdkKey()) FormFillClosePage(environment_, key);
}

CPDFSDK_Annot* FormFilling::GetSdkAnnot(CVQZ_PDFPage& page, CJXQPDF_Annot& annot) {
  return FormFillAnnotQuery(environment_, page.GetSdkKey(), page.GetAnnotList(), annot);
}

}  // namespace pdf
