/*
 * Draws small tables on a test page, once per edition, and checks which lines the fill stage ends
 * up with and what it counts as content. DrawStripedTable gives the common page. The first test
 * goes through FillRuledTable and reads the lines from the region; the others build a Fill
 * themselves and look at it after a single pass.
 */
#include "layout/generators/tables/fill/fill_kinds.h"

#include <gmock/gmock.h>

#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/ruled_fill.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using testing::ElementsAre;

// A frame with a column line in the middle but no row lines, and text in four rows, some of them shaded.
void DrawStripedTable(test::TestPage& page, const std::vector<int>& shaded_rows) {
  // Four columns of 60 units and four rows of 40, from (50.5, 90.5) at the bottom left to (290.5,
  // 250.5) at the top right; y grows upwards.
  constexpr float kLeft = 50.5f, kTop = 250.5f, kWidth = 60, kHeight = 40;
  constexpr int kColumns = 4;
  for (const int row : shaded_rows) {
    const float top = kTop - kHeight * static_cast<float>(row);
    page.Box({kLeft, kLeft + kColumns * kWidth, top - kHeight, top}, {.fill = 0xDDDDDD});
  }
  const float right = kLeft + kColumns * kWidth, bottom = kTop - 4 * kHeight;
  for (const float y : {kTop, bottom}) page.Line({kLeft - 0.5f, y}, {right + 0.5f, y});
  for (const float x : {kLeft, right}) page.Line({x, bottom - 0.5f}, {x, kTop + 0.5f});
  for (int column = 0; column < kColumns; ++column) {
    const float x = kLeft + kWidth * static_cast<float>(column);
    // Of the three inner column lines only the one at 170.5 is drawn, though text stands in four
    // columns.
    if (column == 2) page.Line({x, kTop - 4 * kHeight}, {x, kTop});
    for (int row = 0; row < 4; ++row)
      page.Text("cell", {.x = x + 15, .y = kTop - kHeight * static_cast<float>(row) - 25});
  }
}

TEST(RuledFill, ShadedRowsGetLinesAtTheirEdges) {
  struct Case {
    const char* what;
    std::vector<int> shaded;
    size_t rows;
  };
  // Shading rows 0 and 2 puts edges at the first four row boundaries, and the frame gives the
  // fifth. Shading row 1 alone gives two lines, four with the frame; the fifth, between the plain
  // rows below, has to come from other steps of the fill.
  const Case cases[] = {{"plain", {}, 2}, {"every second row", {0, 2}, 5}, {"one in the middle", {1}, 5}};
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(400, 300, edition);
      DrawStripedTable(page, c.shaded);
      test::PageTable table(page);
      ASSERT_TRUE(ExtractRulingLines(table.region));
      // Copied before the fill, which writes its lines back to the region.
      const std::vector<int> columns = table.region.rulings.columns();
      EXPECT_TRUE(FillRuledTable(table.region));
      EXPECT_EQ(table.region.rulings.rows().size(), c.rows);
      EXPECT_TRUE(std::ranges::includes(table.region.rulings.columns(), columns)) << "drawn lines stay";
    }
  }
}

// Below a shaded header the cells of two columns are shaded in turn. Their edges are rows.
TEST(RuledFill, CellsShadedInTurnGetLinesAtTheirEdges) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 300, edition);
    for (int row = 1; row < 4; ++row) {
      // Rows 1 and 3 are shaded from 50.5 to 170.5, row 2 from 170.5 to 290.5.
      const float top = 250.5f - 40 * static_cast<float>(row), left = row == 2 ? 170.5f : 50.5f;
      page.Box({left, left + 120, top - 40, top}, {.fill = 0xDDDDDD});
    }
    DrawStripedTable(page, {0});
    test::PageTable table(page);
    ASSERT_TRUE(ExtractRulingLines(table.region));
    Fill fill(table.region);
    EXPECT_TRUE(RunGridPass(fill));
    // A pixel covers 5 units here: row edges 40 units apart are 8 pixels apart, and the middle
    // line, 120 units in, is at 24.
    EXPECT_THAT(fill.lines.Separators(kRowLines), ElementsAre(0, 8, 16, 24, 32));
    EXPECT_THAT(fill.lines.Separators(kColumnLines), ElementsAre(0, 24, 48));
  }
}

// Strokes, grounds and frames draw the table. A symbol in a cell and text are content, once each.
TEST(RegionContent, IsToldFromWhatDrawsTheTable) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 300, edition);
    DrawStripedTable(page, {1});
    page.Box({60, 80, 95, 115}, {.fill = 0xFFFFFF});
    test::PageTable table(page);
    ASSERT_TRUE(ExtractRulingLines(table.region));
    Fill fill(table.region);
    ASSERT_TRUE(BuildElementRowMap(fill));
    const ElementList content = fill.content.ElementsIn({0, table.region.height()});
    // Four rows of four texts; the white box in the bottom left cell is not counted.
    EXPECT_EQ(content.size(), 16u);
    EXPECT_TRUE(std::ranges::all_of(content, &CJXQDFLR_ContentElement::IsText));
    EXPECT_EQ(fill.shaded_areas.size(), 1u);
    // The strokes have told where their lines are.
    ASSERT_TRUE(fill.lines.PagePosition(kColumnLines, fill.lines.Separators(kColumnLines)[1]));
    // Index 1 is the middle line, drawn at 50.5 + 2 * 60.
    EXPECT_NEAR(*fill.lines.PagePosition(kColumnLines, fill.lines.Separators(kColumnLines)[1]), 170.5f,
                0.01f);
  }
}

}  // namespace
}  // namespace layout
