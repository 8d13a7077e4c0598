/*
 * Checks form filling on real documents, from the wrappers down to the entries of the fields. One
 * test puts the same widget on a page twice; the other replaces a field by another of the same
 * name and sees which of them receives a value. Both hold the page loaded with a PageLoad, without
 * which it would have no annotations.
 */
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

// The host lives here and is handed to the document's FormFilling by reference, so a test must
// declare its helpers before its document.
struct FormHelpers : pdf::DocumentHelpers {
  std::unique_ptr<pdf::FormFillHolder> MakeFormFillHolder(CVQZ_PDFDocument& document) override {
    return std::make_unique<pdf::FormFilling>(document, host);
  }
  pdf::FormHost host;
};

// Needs an AcroForm with a Fields array, since neither is checked for null. Fields inside a group
// are not counted, only the group.
size_t CountTopFields(const test::WrappedDocument& document) {
  return document.GetDocument()->GetRoot()->GetDictFor("AcroForm")->GetArrayFor("Fields")->size();
}

// A field that an editor puts on an open page can be filled in there, also after it was taken off and put
// back.
TEST(FormFilling, FollowsWhatIsPutOnPages) {
  FormHelpers helpers;
  test::PdfBuilder pdf;
  pdf.AddPage("", "/Annots[<</Subtype/Square/Rect[0 0 9 9]>>]");
  test::WrappedDocument document(pdf.Build(), helpers);
  const pdf::PagePtr page = document.GetPage(0);
  const pdf::PageLoad load(page);

  CVQZ_PDFAnnotHandle widget = CVQZ_PDFAnnotHandle::Create(
      document, test::ParseDictionary("<</Subtype/Widget/FT/Tx/T(name)/V(Ann)/Rect[10 10 90 30]>>"));
  for (int round = 0; round < 2; ++round) {
    // The square has index 0, so the widget comes in at 1, in the second round as well.
    EXPECT_EQ(widget.Insert(page), 1);
    const CPDFSDK_Annot* const on_view = page->GetSdkAnnot(*widget.GetAnnot());
    ASSERT_NE(on_view, nullptr);
    EXPECT_EQ(on_view->GetPDFAnnot(), widget.GetAnnot().get());
    EXPECT_TRUE(widget.RegenerateWidgetAppearance());
    EXPECT_TRUE(widget.HasNormalAppearance());
    // The file has no AcroForm, so inserting the widget has to bring one about. A count of 1 in
    // the second round shows that the field was not entered twice.
    EXPECT_EQ(CountTopFields(document), 1);
    EXPECT_TRUE(widget.Detach());
  }
}

// What is typed would go to the old one, which nobody sees.
TEST(FormFilling, ANewFieldMayTakeTheNameOfOneThatIsGone) {
  for (const bool is_in_group : {false, true}) {
    for (const bool may_come_back : {false, true}) {
      SCOPED_TRACE(std::string(is_in_group ? "in a group" : "alone") + (may_come_back ? ", undone" : ""));
      FormHelpers helpers;
      test::PdfBuilder pdf;
      const std::string group = pdf.Add("<</T(home)/Kids[]>>");
      pdf.AddPage("");
      pdf.AddToCatalog("/AcroForm<</Fields[" + std::string(is_in_group ? group : "") + "]>>");
      test::WrappedDocument document(pdf.Build(), helpers);
      const pdf::PagePtr page = document.GetPage(0);
      const pdf::PageLoad load(page);
      const auto fill = [&](std::u16string_view value) {
        // A field is addressed by its full name, with the name of its parent in front: "home" and
        // "town" give "home.town".
        document.ShareFormFillEnvironment()->SetFieldValue(is_in_group ? u"home.town" : u"town", value,
                                                           value);
      };
      const std::string entries = "<</Subtype/Widget/FT/Tx/T(town)/Rect[10 10 90 30]" +
                                  (is_in_group ? "/Parent " + group : std::string()) + ">>";
      const auto make = [&] {
        return CVQZ_PDFAnnotHandle::Create(document, test::ParseDictionary(entries, document.GetDocument()));
      };

      CVQZ_PDFAnnotHandle old_field = make(), new_field = make();
      old_field.Insert(page);
      fill(u"old");
      // Taken while the field is on the page, so that its value can still be read after the
      // removal.
      const CJXQPDF_Dictionary& old_entries = *old_field.GetDict();
      EXPECT_TRUE(may_come_back ? old_field.Detach() : old_field.Delete());
      new_field.Insert(page);
      fill(u"new");
      EXPECT_EQ(new_field.GetDict()->GetUnicodeTextFor("V"), u"new");
      EXPECT_EQ(old_entries.GetUnicodeTextFor("V"), u"old");
      // In a group this counts "home", and otherwise the new "town"; a second entry would mean
      // that the old field is still listed.
      EXPECT_EQ(CountTopFields(document), 1);
      if (!may_come_back) continue;
      // The new field has to leave first, or two fields would answer to the name when the old one
      // returns.
      EXPECT_TRUE(new_field.Detach());
      // The page is empty again, so the old field gets index 0.
      EXPECT_EQ(old_field.Insert(page), 0);
      fill(u"again");
      EXPECT_EQ(old_entries.GetUnicodeTextFor("V"), u"again");
    }
  }
}

}  // namespace
