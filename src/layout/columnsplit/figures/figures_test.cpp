/*
 * Tests three steps of the figure search: telling a figure band from text, cutting a region at a
 * figure, and splitting one band where its outline changes. The cases are tables that run through
 * the editions in kEditions, each on a freshly drawn page or region. A region goes through
 * Prepared before it is asked anything.
 */
#include <gtest/gtest.h>

#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/figures/band_trimming.h"
#include "layout/columnsplit/figures/figure_band.h"
#include "layout/columnsplit/figures/figure_block.h"
#include "layout/columnsplit/figures/figure_cuts.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::Prepared;
using test::TestPage;
using test::TestRegion;

// Twelve small squares in a row, and texts on or between them.
TEST(FigureBlock, LabelsOnAFigureBelongToIt) {
  struct Case {
    const char* what;
    int labels_on, labels_beside;
    bool is_figure;
  };
  for (const Case& c : {Case{"squares alone", 0, 0, true}, Case{"each has a label", 12, 0, true},
                        Case{"as many texts beside them", 0, 12, false}}) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.what);
      TestPage page(500, 200, edition);
      for (int i = 0; i < 12; ++i) {
        // Squares are 10 wide and start 40 apart, which leaves blanks of 30 between them, for
        // instance 20..50 after the first.
        const float x = 10 + 40 * i;
        page.Box({x, x + 10, 100, 110}, {.fill = 0xCC3300});
        // A size 10 M fills more than half of the square's width, as a label has to. The text in
        // the next line starts 5 to the right of the square, so it sits on none.
        if (i < c.labels_on) page.Text("M", {.x = x + 0.5f, .y = 102, .size = 10, .font = "Helvetica"});
        if (i < c.labels_beside) page.Text("MM", {.x = x + 15, .y = 102, .size = 10});
      }
      ColumnContext& region = Prepared(page);
      const ColumnBlock* band = FindSingleBlockOverlapping(region, region.box.Vertical(), Axis::Y);
      // Squares and texts must have come out as one band, or the question below would be about
      // something else.
      ASSERT_TRUE(band);
      EXPECT_EQ(IsFigureBand(region, *band), c.is_figure);
    }
  }
}

TEST(FigureBands, CutOutPicturesButNotText) {
  struct Case {
    const char* what;
    Axis axis;
    bool is_cut;
    std::vector<std::string_view> drawing;
  };
  // The empty strings keep the picture apart from the paragraphs. Without the picture the same
  // words must give no cut, which shows that a blank between paragraphs is not enough.
  const Case cases[] = {
      {"a picture between paragraphs",
       Axis::Y,
       true,
       {"The text above the picture goes on", "for a second line and a third one,", "",
        "##################################", "##################################",
        "##################################", "##################################",
        "##################################", "##################################", "",
        "and below it there is more of that", "which nobody will ever want to read"}},
      {"text alone",
       Axis::Y,
       false,
       {"The text above the picture goes on", "for a second line and a third one,", "",
        "and below it there is more of that", "which nobody will ever want to read"}},
      {"a picture beside the text",
       Axis::X,
       true,
       {"###########    The text beside it", "###########    runs on and on for",
        "###########    a few lines more,", "###########    as long as there is",
        "###########    something to say."}},
  };
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.what);
      SCOPED_TRACE(static_cast<int>(edition));
      TestRegion drawn(c.drawing, {.edition = edition});
      ColumnContext& region = Prepared(drawn.section());
      const std::optional<ColumnCut> cut = EmitFigureBandSplits(region, c.axis);
      // An assertion, because the strip is read below and exists only if there is a cut.
      ASSERT_EQ(cut.has_value(), c.is_cut);
      if (!cut) continue;
      for (const CJXQDFLR_ContentElement* element : drawn.elements()) {
        const CJXQDFLR_FloatRange extent = Along(BoxOf(region, *element), c.axis);
        // The strip has to hold the picture whole and no text element whole, so both directions
        // are tested at once.
        EXPECT_EQ(cut->strips[0].extent.Contains(extent), !element->IsText());
      }
    }
  }
}

// Drawings in one band, of which only a part is a figure of its own.
TEST(FigureBands, ADrawingComesApartWhereItsOutlineSteps) {
  struct Case {
    const char* what;
    std::vector<CJXQDFLR_Rect> boxes;
    CJXQDFLR_FloatRange full, lite;  // the part that is cut out; null for none
    bool has_text_below = false;     // then the band does not fill the region
  };
  // Boxes are given as left, right, bottom, top. In the first case the outline is 200 wide above
  // 150 and 40 wide below it, so the part at 150..180 comes out. In the third, thin rules above
  // 150 give way to a wide box, which leaves 100..150. The even box has no such step.
  const Case cases[] = {
      {"a wide box on a narrow one", {{20, 220, 150, 180}, {20, 60, 100, 150}}, {150, 180}, {150, 180}},
      {"the same with text far below",
       {{20, 220, 150, 180}, {20, 60, 100, 150}},
       {150, 180},
       {},
       /*has_text_below=*/true},
      {"a box that hangs on rules",
       {{20, 20.4f, 165, 180}, {50, 50.4f, 150, 165}, {20, 220, 100, 150}},
       {100, 150},
       {100, 150}},
      {"an even box", {{20, 220, 100, 180}}, {}, {}},
  };
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.what);
      SCOPED_TRACE(static_cast<int>(edition));
      TestPage page(300, 300, edition);
      for (const CJXQDFLR_Rect& box : c.boxes) page.Box(box, {.fill = 0x3366CC});
      if (c.has_text_below) page.Text("and some text", {.x = 20, .y = 20});
      ColumnContext& region = Prepared(page);
      // The band is set by hand to the height of the drawings, so the split is tested apart from
      // the search for bands. Text at 20 stays outside it.
      const FigureBands whole =
          MakeFigureBands(region, region.elements, CJXQDFLR_RangeList{{100, 180}}, Axis::Y);
      const std::optional<CJXQDFLR_RangeList> parts = SplitSingleBand(region, whole.items[0]);
      const CJXQDFLR_FloatRange wanted = edition == Edition::Full ? c.full : c.lite;
      // A range left empty in the table is not valid, and so stands for no split.
      ASSERT_EQ(parts.has_value(), wanted.IsValid());
      if (parts) {
        // Only the first part is compared, with some room for how the edges are measured.
        EXPECT_NEAR(parts->Front().lo, wanted.lo, 2.5);
        EXPECT_NEAR(parts->Front().hi, wanted.hi, 2.5);
      }
    }
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
