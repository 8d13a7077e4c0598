#include "pdf/form/handlers/tab_order.h"

#include <gmock/gmock.h>

#include "pdf/form/handlers/annotation_iterator.h"
#include "pdf/form/handlers/markup_shapes.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"

namespace {

using pdf::TabOrder;
using testing::ElementsAre;

TEST(TabOrder, RowsGoLeftToRightAndColumnsDown) {
  struct Case {
    const char* what;
    TabOrder order;
    std::vector<CJXQ_FloatRect> rects;
    std::vector<size_t> expected;
  };
  const Case cases[] = {
      {"four in a row",
       TabOrder::Rows,
       {{30, 40, 0, 9}, {10, 20, 0, 9}, {50, 60, 0, 9}, {0, 9, 0, 9}},
       {3, 1, 0, 2}},
      {"the highest heads its row",
       TabOrder::Rows,
       {{10, 60, 680, 700}, {300, 350, 682, 702}, {100, 150, 380, 400}},
       {1, 0, 2}},
      {"all but level",
       TabOrder::Rows,
       {{10, 60, 680, 700}, {70, 120, 680, 700}, {130, 180, 680.01f, 700.01f}, {190, 240, 680, 700}},
       {0, 1, 2, 3}},
      {"four in a column",
       TabOrder::Columns,
       {{0, 9, 30, 39}, {0, 9, 10, 19}, {0, 9, 50, 59}, {0, 9, 0, 9}},
       {2, 0, 1, 3}},
      {"the leftmost heads its column",
       TabOrder::Columns,
       {{10, 60, 680, 700}, {12, 62, 380, 400}, {300, 350, 680, 700}},
       {0, 1, 2}},
      {"below the page's edge", TabOrder::Rows, {{0, 9, -20, -10}, {0, 9, -40, -30}}, {0, 1}},
      {"as listed", TabOrder::AsListed, {{5, 6, 0, 1}, {0, 1, 0, 1}}, {0, 1}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(pdf::SortForTab(c.rects, c.order), c.expected);
  }
}

// A link, two fields, a signature, one that is read-only, one that is hidden.
std::string PageOfAnnots(const std::string& more = "") {
  test::PdfBuilder pdf;
  const std::string annots = pdf.Add("<</Subtype/Link/Rect[0 0 99 99]>>") + " " +
                             pdf.Add("<</T(a)/FT/Tx/Subtype/Widget/Rect[50 10 60 20]>>") + " " +
                             pdf.Add("<</T(seal)/FT/Sig/Subtype/Widget/Rect[40 10 45 20]>>") + " " +
                             pdf.Add("<</T(fixed)/FT/Tx/Ff 1/Subtype/Widget/Rect[30 10 40 20]>>") + " " +
                             pdf.Add("<</T(b)/FT/Tx/Subtype/Widget/Rect[10 10 20 20]>>") + " " +
                             pdf.Add("<</T(hidden)/FT/Tx/F 2/Subtype/Widget/Rect[70 10 80 20]>>");
  pdf.AddPage("", "/Annots[" + annots + "]" + more);
  pdf.AddToCatalog("/AcroForm<</Fields[" + annots + "]>>");
  return pdf.Build();
}

TEST(TabOrder, VisitsOnlyWhatCanBeTypedInto) {
  for (const auto& [tabs, first] : {std::pair("", u"a"), std::pair("/Tabs/R", u"b")}) {
    SCOPED_TRACE(tabs);
    test::FormSession session(PageOfAnnots(tabs));
    const CPDFSDK_ViewPage& view = session.Open(0);
    const CBA_AnnotIterator order(view, "Widget  FreeText");
    EXPECT_EQ(order.GetFirstAnnot(), session.Widget(first));
    EXPECT_EQ(order.GetNextAnnot(order.GetLastAnnot()), order.GetFirstAnnot());
    EXPECT_EQ(order.GetNextAnnot(session.Widget(u"a")), session.Widget(u"b"));
    EXPECT_EQ(order.GetPrevAnnot(session.Widget(u"fixed")), nullptr);

    // A script may have led there.
    session.sdk().FormFillEnvSetFocusAnnot(session.Widget(u"seal"));
    EXPECT_EQ(CBA_AnnotIterator(view, "Widget").GetNextAnnot(session.Widget(u"seal")),
              session.Widget(*tabs ? u"a" : u"b"));
  }
}

// The page lists "a" before "b". A part of the structure may stand directly in the one around it, and one
// that holds itself must not keep anybody waiting.
TEST(TabOrder, FollowsTheStructureIfThePageSaysSo) {
  for (const auto& [tabs, first] : {std::pair("/Tabs/S", u"b"), std::pair("", u"a")}) {
    test::PdfBuilder pdf;
    std::string fields, parts;
    for (const std::string name : {"other", "a", "b"}) {
      const std::string field = pdf.Add("<</T(" + name + ")/FT/Tx/Subtype/Widget/Rect[10 10 60 20]>>") + " ";
      fields += field;
      if (name != "other") parts = "<</S/Form/K[7<</Type/OBJR/Obj " + field + ">>]>>" + parts;
    }
    const std::string root = pdf.NextReference();
    pdf.Add("<</Type/StructTreeRoot/K<</S/Document/K[" + root + parts + "]>>>>");
    pdf.AddPage("", "/Annots[" + fields + "]" + tabs);
    pdf.AddToCatalog("/AcroForm<</Fields[" + fields + "]>>/StructTreeRoot " + root);
    test::FormSession session(pdf.Build());
    const CBA_AnnotIterator order(session.Open(0), "Widget");
    const CPDFSDK_Annot* const other = session.Widget(u"other");
    EXPECT_EQ(order.GetNextAnnot(other), session.Widget(first)) << tabs;
    EXPECT_EQ(order.GetLastAnnot() == other, *tabs != 0);
  }
}

TEST(AnnotIterator, FieldsLieOverLinksAndTheFocusOverAll) {
  test::FormSession session(PageOfAnnots());
  CPDFSDK_ViewPage& view = session.Open(0);
  CPDFSDK_Annot* const link = view.PageViewGetAnnotByIndex(0);
  CPDFSDK_Annot* const a = session.Widget(u"a");
  EXPECT_EQ(CPDFSDK_AnnotIterator(view).GetAnnots().back(), link);
  EXPECT_EQ(CPDFSDK_AnnotIterator(view).GetAnnots()[4], a);
  session.sdk().FormFillEnvSetFocusAnnot(a);
  EXPECT_EQ(CPDFSDK_AnnotIterator(view).GetAnnots()[0], a);

  const CPDFSDK_AnnotIterator iterator(view);
  int position = -1, steps = 0;
  while (iterator.Next(position)) ++steps;
  EXPECT_EQ(steps, 6);
  EXPECT_EQ(position, -1);
  EXPECT_EQ(iterator.PreviousBefore(a), nullptr);
}

TEST(MarkupShapes, AreDrawnFromTheEntries) {
  struct Case {
    const char* annotation;
    size_t points;
    CJXQ_FloatRect box;
    uint32_t fill, stroke;
  };
  const Case cases[] = {
      {"<</Subtype/Highlight/C[1 1 0]/QuadPoints[0 9 9 9 0 0 9 0 7 7]>>", 4, {0, 9, 0, 9}, 0x66FFFF00, 0},
      {"<</Subtype/Highlight/C[1 1]/QuadPoints[0 9 9 9 0 0 9 0]>>", 0, {}, 0, 0},
      {"<</Subtype/Underline/C[0]/CA .5/QuadPoints[0 9 9 9 0 0 9 0]>>", 2, {0, 9, 0, 0}, 0, 0x7F000000},
      {"<</Subtype/Circle/IC[1]/Rect[0 0 100 50]>>", 25, {0, 100, 0, 50}, 0xFFFFFFFF, 0},
      {"<</Subtype/Ink/C[0]/InkList[[0 0 10 10 20 0][30 30 40 40]]>>", 5, {0, 40, 0, 40}, 0, 0xFF000000},
      // Adding 2 to such numbers changes nothing: only what can be seen is drawn.
      {"<</Subtype/Squiggly/C[0]/QuadPoints[0 9 2000000000 9 0 0 2000000000 0]>>",
       100,
       {0, 198, -1, 1},
       0,
       0xFF000000},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.annotation);
    const auto shape = pdf::MarkupShapeOf(*test::ParseDictionary(c.annotation), {-5, 200, 0, 200});
    ASSERT_EQ(shape.has_value(), c.points > 0);
    if (!shape) continue;
    EXPECT_EQ(shape->path.size(), c.points);
    EXPECT_EQ(shape->path.GetBoundingBox(), c.box);
    EXPECT_EQ(shape->fill, c.fill);
    EXPECT_EQ(shape->line ? shape->stroke : 0, c.stroke);
  }
}

}  // namespace
