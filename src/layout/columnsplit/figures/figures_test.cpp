#include <gtest/gtest.h>

#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/preparation.h"
#include "layout/columnsplit/figures/figure_band.h"
#include "layout/columnsplit/figures/figure_block.h"
#include "layout/columnsplit/figures/figure_cuts.h"
#include "layout/elements/tree/tree_edit.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::TestPage;
using test::TestRegion;

ColumnContext& Prepared(CJXQDFLR_StructureElement& section) {
  ColumnContext& region = GetOrCreateColumnContext(section);
  ColumnContextPrepare(region);
  return region;
}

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
        const float x = 10 + 40 * i;
        page.Box({x, x + 10, 100, 110}, {.fill = 0xCC3300});
        if (i < c.labels_on) page.Text("M", {.x = x + 0.5f, .y = 102, .size = 10, .font = "Helvetica"});
        if (i < c.labels_beside) page.Text("MM", {.x = x + 15, .y = 102, .size = 10});
      }
      ColumnContext& region = Prepared(NewLeaf(page.context(), StructureType::kGroup, page.Elements()));
      ColumnBlock* band = FindSingleBlockOverlapping(region, region.box.Vertical(), Axis::Y);
      ASSERT_TRUE(band);
      EXPECT_EQ(CEFigure_TestBlock(region, *band), c.is_figure);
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
      ASSERT_EQ(cut.has_value(), c.is_cut);
      if (!cut) continue;
      for (const CJXQDFLR_ContentElement* element : drawn.elements()) {
        const CJXQDFLR_FloatRange extent = Along(BoxOf(region, *element), c.axis);
        EXPECT_EQ(cut->strips[0].extent.Contains(extent), !element->IsText());
      }
    }
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
