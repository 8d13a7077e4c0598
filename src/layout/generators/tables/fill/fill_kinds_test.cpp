#include "layout/generators/tables/fill/fill_kinds.h"

#include <gmock/gmock.h>

#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/fill/ruled_fill.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using testing::ElementsAre;

struct Fills {
  std::vector<int> rows = {};  // of four, from the top
  std::optional<int> column = std::nullopt;
};

// A frame with column lines but no row lines, and text in four rows.
void DrawStripedTable(test::TestPage& page, const Fills& fills) {
  constexpr float kLeft = 50.5f, kTop = 250.5f, kWidth = 80, kHeight = 40;
  for (const int row : fills.rows) {
    const float top = kTop - kHeight * static_cast<float>(row);
    page.Box({kLeft, kLeft + 3 * kWidth, top - kHeight, top}, {.fill = 0xDDDDDD});
  }
  if (fills.column) {
    const float left = kLeft + kWidth * static_cast<float>(*fills.column);
    page.Box({left, left + kWidth, kTop - 4 * kHeight, kTop}, {.fill = 0xDDDDDD});
  }
  page.Box({kLeft, kLeft + 3 * kWidth, kTop - 4 * kHeight, kTop}, {.fill = std::nullopt, .stroke = 0});
  for (int column = 0; column < 3; ++column) {
    const float x = kLeft + kWidth * static_cast<float>(column);
    if (column > 0 && !fills.column) page.Line({x, kTop - 4 * kHeight}, {x, kTop});
    for (int row = 0; row < 4; ++row)
      page.Text("cell", {.x = x + 20, .y = kTop - kHeight * static_cast<float>(row) - 25});
  }
}

TEST(RuledFill, ShadedRowsGetLinesAtTheirEdges) {
  struct Case {
    const char* what;
    Fills fills;
    size_t rows;
  };
  const Case cases[] = {
      {"plain", {}, 2}, {"every second row", {.rows = {0, 2}}, 5}, {"one in the middle", {.rows = {1}}, 4}};
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(400, 300, edition);
      DrawStripedTable(page, c.fills);
      test::PageTable table(page);
      ASSERT_TRUE(ExtractRulingLines(table.region));
      const std::vector<int> columns = table.region.rulings.columns();
      EXPECT_TRUE(FillRuledTable(table.region));
      EXPECT_EQ(table.region.rulings.rows().size(), c.rows);
      EXPECT_EQ(table.region.rulings.columns(), columns) << "drawn lines stay as they are";
    }
  }
}

// Strokes, grounds and frames draw the table. A symbol in a cell and text are content, once each.
TEST(RegionContent, IsToldFromWhatDrawsTheTable) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 300, edition);
    DrawStripedTable(page, {.rows = {1}});
    page.Box({60, 80, 95, 115}, {.fill = 0xFFFFFF});
    test::PageTable table(page);
    ASSERT_TRUE(ExtractRulingLines(table.region));
    Fill fill(table.region);
    ASSERT_TRUE(BuildElementRowMap(fill));
    const ElementList content = fill.content.ElementsIn({0, table.region.height()});
    EXPECT_EQ(content.size(), 12u);
    EXPECT_TRUE(std::ranges::all_of(content, &CJXQDFLR_ContentElement::IsText));
    EXPECT_EQ(fill.shaded_areas.size(), 1u);
    // The strokes have told where their lines are.
    ASSERT_TRUE(fill.lines.PagePosition(kColumnLines, fill.lines.Separators(kColumnLines)[1]));
    EXPECT_NEAR(*fill.lines.PagePosition(kColumnLines, fill.lines.Separators(kColumnLines)[1]), 130.5f,
                0.01f);
  }
}

}  // namespace
}  // namespace layout
