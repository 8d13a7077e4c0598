/*
 * Checks LayoutTableGrid with tables built by hand and a lambda in place of text measuring. SizeOf
 * writes wished sizes the way the layout reads them, and Places turns the grid into one string to
 * compare. One test covers places, gaps and shared sizes, the other the shrinking to the room.
 */
#include "editors/html_paste/table_grid.h"

#include <gtest/gtest.h>

namespace {

CJXQ_FloatRect SizeOf(float width, float height = 0) { return {0, width, 0, height}; }

std::string Places(const HtmlTable& table) {
  std::string text;
  for (const auto& row : table.rows) {
    for (const HtmlCell& cell : row) {
      text += std::to_string(cell.row) + "," + std::to_string(cell.column) + "+" +
              std::to_string(cell.row_span) + "x" + std::to_string(cell.col_span) + " ";
    }
    text += "/ ";
  }
  return text;
}

TEST(TableGrid, CellsGoBesideThoseThatHangDownAndGapsAreFilled) {
  HtmlTable table;
  table.rows = {{{.rect = SizeOf(30), .row = 0, .row_span = 2}, {.rect = SizeOf(50), .row = 0}},
                {{.row = 1}, {.rect = SizeOf(0), .row = 1, .col_span = 2}},
                {{.rect = SizeOf(100, 40), .row = 2, .col_span = 2}}};
  table.row_heights = {20, 0, 0};
  ASSERT_TRUE(editors::LayoutTableGrid(table, 500, [](const HtmlCell& cell) {
    return editors::CellSize{.width = cell.col_span == 2 ? 80.0f : 10.0f, .height = 15, .least_width = 0};
  }));
  EXPECT_EQ(Places(table), "0,0+2x1 0,1+1x1 0,2+1x1 0,3+1x1 / 1,1+1x1 1,2+1x2 / 2,0+1x2 2,2+1x1 2,3+1x1 / ");
  // The last row's cell makes the first two columns wider.
  EXPECT_EQ(table.rows[0][1].rect, (CJXQ_FloatRect{40, 100, -20, 0}));
  // The gaps in the first row give the last two columns the least width. This cell wishes for no
  // width, so its text of 80 adds nothing.
  EXPECT_EQ(table.rows[1][1].rect, (CJXQ_FloatRect{100, table.bounds.right, -35, -20}));
  // The rows are 20 (given), 15 (text) and 40 (wished) high, so their lower edges are at -20, -35
  // and -75.
  EXPECT_EQ(table.rows[2][0].rect, (CJXQ_FloatRect{0, 100, -75, -35}));
}

TEST(TableGrid, WideTablesAreMadeToFit) {
  HtmlTable table;
  table.rows = {{{.rect = SizeOf(300, 30), .row = 0},
                 {.rect = SizeOf(100), .row = 0},
                 {.rect = SizeOf(-50), .row = 0}}};
  ASSERT_TRUE(editors::LayoutTableGrid(table, 225, [](const HtmlCell&) {
    return editors::CellSize{.width = 400, .height = 0, .least_width = 0};
  }));
  // The text is 400 wide, but the share holds the last column at 50. 300 + 100 + 50 = 450 is twice
  // the room, so all widths are halved.
  EXPECT_EQ(table.rows[0][0].rect, (CJXQ_FloatRect{0, 150, -30, 0}));
  EXPECT_NEAR(table.bounds.right, 225, 0.01);
}

}  // namespace
