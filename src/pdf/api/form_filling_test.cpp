#include "pdf/api/form_filling.h"

#include <gtest/gtest.h>

#include "pdf/api/annotation_handle.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"
#include "testing/wrapped_document.h"

namespace {

// A field that an editor puts on an open page can be filled in there, also after it was taken off and put
// back.
TEST(FormFilling, FollowsWhatIsPutOnPages) {
  struct Helpers : pdf::DocumentHelpers {
    std::unique_ptr<pdf::FormFillHolder> MakeFormFillHolder(CVQZ_PDFDocument& document) override {
      return std::make_unique<pdf::FormFilling>(document, host);
    }
    pdf::FormHost host;
  } helpers;
  test::PdfBuilder pdf;
  pdf.AddPage("", "/Annots[<</Subtype/Square/Rect[0 0 9 9]>>]");
  test::WrappedDocument document(pdf.Build(), helpers);
  const pdf::PagePtr page = document.GetPage(0);
  const pdf::PageLoad load(page);

  CVQZ_PDFAnnotHandle widget = CVQZ_PDFAnnotHandle::Create(
      document, test::ParseDictionary("<</Subtype/Widget/FT/Tx/T(name)/V(Ann)/Rect[10 10 90 30]>>"));
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(widget.Insert(page), 1);
    const CPDFSDK_Annot* const on_view = page->GetSdkAnnot(*widget.GetAnnot());
    ASSERT_NE(on_view, nullptr);
    EXPECT_EQ(on_view->GetPDFAnnot(), widget.GetAnnot().get());
    EXPECT_TRUE(widget.RegenerateWidgetAppearance());
    EXPECT_TRUE(widget.HasNormalAppearance());
    EXPECT_TRUE(widget.Detach());
  }
  const CJXQPDF_Array* const fields =
      document.GetDocument()->GetRoot()->GetDictFor("AcroForm")->GetArrayFor("Fields");
  EXPECT_EQ(fields->size(), 1);
}

}  // namespace
