// The editors and forms of a document that an application has open.

#include "officecomp/documents/office_helpers.h"

#include <gmock/gmock.h>

#include "host/session/undo_stack.h"
#include "officecomp/form_fields/field_attributes.h"
#include "pdf/api/annotation_handle.h"
#include "pdf/api/page_text_state.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/core/objects/document.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"
#include "testing/wrapped_document.h"

namespace {

// Each page has one line of text with a web address that lacks its scheme, which the link check
// below relies on.
std::string TwoPages() {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  for (int i = 0; i < 2; ++i) {
    pdf.AddPage("BT /F 12 Tf 20 150 Td (see www.example.org for more) Tj ET",
                "/Resources<</Font<</F " + font + ">>>>");
  }
  return pdf.Build();
}

// The page is loaded and searched before the watermark exists, so the later searches show whether
// text already read is brought up to date.
TEST(OfficeHelpers, OpenPagesShowAndFindNewWatermarks) {
  officecomp::OfficeHelpers helpers;
  test::WrappedDocument document(TwoPages(), helpers);
  host::UndoStack undo;
  // Has to be set before the watermark is added, or there would be nothing to undo.
  officecomp::FormOf(document).SetUndoRecorder(&undo);
  std::vector<std::vector<int>> told;
  document.SetHostCallbacks(
      {.on_object_event = [&](const pdf::ObjectEvent& event) { told.push_back(event.page_indices); }});
  const pdf::PageLoad page(document.GetPage(0));
  // Asks the page for its finder on each call and starts the search over, so an earlier search has
  // no influence.
  const auto finds = [&](const char16_t* word) {
    CJXQPDF_TextPageFind& find = dynamic_cast<TextFinderHolder*>(page->GetTextFind(true))->GetFinder();
    return find.StartSearch(word) && find.SearchForward();
  };
  EXPECT_TRUE(finds(u"more"));
  EXPECT_FALSE(finds(u"DRAFT"));
  // The link comes back with the scheme that the page text leaves out.
  EXPECT_EQ(dynamic_cast<PageTextState*>(page->GetTextPage(true))->GetLinks()->GetLinkUrl(0),
            u"http://www.example.org");

  ASSERT_TRUE(officecomp::WatermarksOf(document).AddPageElements({.text = u"DRAFT"}));
  EXPECT_TRUE(finds(u"DRAFT"));
  undo.Undo();
  EXPECT_FALSE(finds(u"DRAFT"));
  // Two events, one for adding and one for undoing, and each names both pages although only the
  // first is loaded.
  EXPECT_THAT(told, testing::ElementsAre(testing::ElementsAre(0, 1), testing::ElementsAre(0, 1)));
}

TEST(OfficeHelpers, NewWidgetsGetTheirFullNames) {
  officecomp::OfficeHelpers helpers;
  test::WrappedDocument document(TwoPages(), helpers);
  const pdf::PageLoad page(document.GetPage(0));
  // Gives back an empty handle when the page refuses the widget, so the caller can tell by its
  // missing dictionary.
  const auto insert = [&](const std::string& entries) {
    CVQZ_PDFAnnotHandle widget = CVQZ_PDFAnnotHandle::Create(
        document,
        test::ParseDictionary("<</Subtype/Widget/F 4/DA(/Helv 9 Tf)/Rect[10 10 90 30]" + entries + ">>"));
    return widget.Insert(document.GetPage(0)) >= 0 ? widget : CVQZ_PDFAnnotHandle();
  };
  // The widget brings a short name, x, and a full one. The full name must win, and its key must be
  // gone from the dictionary after insertion.
  const CVQZ_PDFAnnotHandle first = insert("/FT/Tx/T(x)/FullNameT(order.date)");
  ASSERT_TRUE(first.HasDictionary());
  EXPECT_EQ(officecomp::MakeFieldAttribute(first)->GetFieldName(), u"order.date");
  EXPECT_FALSE(first.GetDict()->KeyExist("FullNameT"));
  // A button cannot share the full name of an existing text field, so the insertion itself has to
  // fail.
  EXPECT_FALSE(insert("/FT/Btn/T(y)/FullNameT(order.date)").HasDictionary()) << "a text field has the name";
}

// Asks the host first with no callbacks and no loaded page, then with both, and at last after the
// callbacks have been freed.
TEST(FormFillEnvironment, AnswersFromTheDocumentAndTheCallbacks) {
  officecomp::OfficeHelpers helpers;
  test::WrappedDocument document(TwoPages(), helpers);
  FormFillEnvironment& form = officecomp::FormOf(document);
  const std::shared_ptr<pdf::FormEnvironment> environment = form.ShareEnvironment();
  pdf::FormHost& host = environment->GetHost();
  EXPECT_FALSE(host.SetTimer(10, [] {})) << "nobody keeps time";
  EXPECT_EQ(host.GetShownPage(1), nullptr) << "not loaded";
  EXPECT_GT(host.GetLocalTime().year, 2000);

  // From here on page 1 is loaded, which is what makes GetShownPage answer with a page.
  const pdf::PageLoad page(document.GetPage(1));
  IJXQ_Page* const shown = host.GetShownPage(1);
  ASSERT_NE(shown, nullptr);
  EXPECT_TRUE(form.EnsurePageView(*document.GetPage(1), /*create=*/true));
  // No page has the index -1, so a repaint that never arrives would be noticed.
  int repainted = -1, ticks = 0;
  document.SetHostCallbacks({.on_area_changed = [&](int index, const CJXQ_FloatRect&) { repainted = index; },
                             .start_timer =
                                 [&](int, const std::function<void()>& on_tick) {
                                   // The callback frees the set it belongs to while it is still
                                   // running. The caller therefore has to keep the function alive
                                   // until it has ticked and returned 7.
                                   document.FreeHostCallbacks();  // as an application that is closing
                                   on_tick();
                                   return std::optional(7);
                                 }});
  // Comes before SetTimer, since the timer callback frees on_area_changed along with the rest.
  host.RepaintRect(*shown, {0, 1, 0, 1});
  EXPECT_EQ(repainted, 1);
  EXPECT_EQ(host.SetTimer(10, [&] { ++ticks; }), 7);
  EXPECT_EQ(ticks, 1);
  // No callback is left to grant access, and the answer must then be no.
  EXPECT_FALSE(host.Permits(pdf::OutsideAccess::Upload, u"http://example.org"));
}

}  // namespace
