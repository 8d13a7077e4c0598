/*
 * Draws small tables on a page, runs one generator directly on the attempt made for them, and
 * compares both its verdict and the number of layers that hold text with what is expected. The
 * shaded and the striped cases share DrawTable and differ in which rows, cells or rulings are
 * coloured; the borderless ones place words by a pattern of letters. One test recognizes a whole
 * page instead and expects no table in the tree.
 */
#include "layout/generators/tables/shaded/filled_tables.h"

#include <gmock/gmock.h>

#include <set>

#include "layout/elements/tree/tree_walk.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using test::PageTable;
using test::TestPage;

// Lines fill whole pixels: blurred ones differ in colour.
constexpr float kLeft = 50.5f, kBottom = 50.5f, kWidth = 100, kHeight = 30;

// Rows count from the bottom, as y grows upwards. With three columns, cell 4 is the middle one of
// the second row from below, and row 3 of four is the top one.
struct Drawing {
  const char* what;
  int rows = 4, columns = 3;
  std::set<int> shaded_rows = {};   // each from side to side
  std::set<int> shaded_cells = {};  // row by row, each with a margin
  std::set<int> odd_rulings = {};   // of the lines between rows: in another colour
};

// Texts in cells, with thin lines between these but none around them.
void DrawTable(TestPage& page, const Drawing& drawing) {
  const float right = kLeft + kWidth * drawing.columns, top = kBottom + kHeight * drawing.rows;
  for (const int row : drawing.shaded_rows)
    page.Box({kLeft, right, kBottom + kHeight * row, kBottom + kHeight * (row + 1)}, {.fill = 0xCCDDFF});
  // The margin of 1 leaves a fill of 98 by 28 and keeps it clear of the rulings, which reach half
  // a unit to either side of the cell's edge.
  for (const int cell : drawing.shaded_cells) {
    const float x = kLeft + kWidth * (cell % drawing.columns),
                y = kBottom + kHeight * (cell / drawing.columns);
    page.Box({x + 1, x + kWidth - 1, y + 1, y + kHeight - 1}, {.fill = 0xCCDDFF});
  }
  for (int row = 1; row < drawing.rows; ++row) {
    const float y = kBottom + kHeight * row;
    page.Line({kLeft, y}, {right, y}, 1, drawing.odd_rulings.contains(row) ? 0xFF0000 : 0);
  }
  for (int column = 1; column < drawing.columns; ++column)
    page.Line({kLeft + kWidth * column, kBottom}, {kLeft + kWidth * column, top});
  for (int row = 0; row < drawing.rows; ++row) {
    for (int column = 0; column < drawing.columns; ++column) {
      page.Text("number " + std::to_string(row * drawing.columns + column),
                {.x = kLeft + kWidth * column + 15, .y = kBottom + kHeight * row + 10});
    }
  }
}

// Each cell with text is expected to become one layer, so a cell without text is not counted, and
// a refused table must give 0.
int CountTextLayers(const PageTable& table) {
  return static_cast<int>(std::ranges::count_if(table.recipe->layers, [](const LayerRef& layer) {
    return std::ranges::any_of(layer->elements, &CJXQDFLR_ContentElement::IsText);
  }));
}

TEST(ShadedTables, NeedSeveralFillsAndColumns) {
  // With three columns these are the bottom row and the left column. With two columns and six rows
  // the same numbers are the two lowest rows and two single cells; that drawing is refused, for
  // two columns have one gap between them where CheckFillLayout asks for two.
  const std::set<int> head = {0, 1, 2, 3, 6, 9};
  const std::pair<Drawing, int> cases[] = {
      {{.what = "head and first column", .shaded_cells = head}, 12},
      {{.what = "one cell", .shaded_cells = {4}}, 0},
      {{.what = "two columns", .rows = 6, .columns = 2, .shaded_cells = head}, 0},
      // The rule of another colour is none of the table's, but its text shows that a line is missing there.
      {{.what = "most rulings of one colour", .shaded_cells = head, .odd_rulings = {2}}, 12},
  };
  for (const auto& [drawing, cells] : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(drawing.what);
      TestPage page(500, 400, edition);
      DrawTable(page, drawing);
      PageTable table(page, TableKind::kShaded);
      // An expected count of 0 also means that the generator must refuse the drawing.
      EXPECT_EQ(CJXQDFLR_BackgroundTableGenerator::Run(table.attempt), cells > 0);
      EXPECT_EQ(CountTextLayers(table), cells);
    }
  }
}

// The head of a slide: its sections stand above the title.
TEST(ShadedTables, HaveColumnsInSeveralRows) {
  TestPage page(363, 272);
  // Two sections stand side by side above a bar that spans both, so just one row of grounds has
  // columns.
  page.Box({0, 181, 247, 272}, {.fill = 0x000000});
  page.Box({181, 363, 247, 272}, {.fill = 0x191959});
  page.Box({0, 363, 220, 247}, {.fill = 0x3333B3});
  const auto write = [&](const char* text, float x, float y, float size, uint32_t color = 0xFFFFFF) {
    page.Text(text, {.x = x, .y = y, .size = size, .font = "Helvetica", .color = color});
  };
  write("Introduction", 130, 257, 6);
  for (const float y : {264.0f, 257.0f, 250.0f}) write("How the samples were made", 190, y, 6);
  write("Results of the simulation", 10, 229, 14);
  for (int line = 0; line < 8; ++line)
    write("some words that the speaker says about it", 30, 180 - 16 * static_cast<float>(line), 11, 0);
  // Recognition runs as a whole here, so a table from any generator would fail the test.
  EXPECT_TRUE(CollectDescendants(*page.Recognize().root, StructureType::kTable).empty());
}

TEST(StripedTables, HaveBandsFromSideToSide) {
  // Two of four rows make a shaded share of 0.5, within the 0.3 to 0.7 that HasStripesWithColumns
  // accepts, while three make 0.75. A lone band at the top needs a rule at the bottom, which
  // DrawTable never draws. The single cell spans neither the width nor the height, which makes
  // FindFillBands give up.
  const std::pair<Drawing, int> cases[] = {
      {{.what = "every other row", .shaded_rows = {0, 2}}, 12},
      {{.what = "too many rows", .shaded_rows = {0, 1, 3}}, 0},
      {{.what = "a low head without a bottom rule", .shaded_rows = {3}}, 0},
      {{.what = "one cell besides", .shaded_rows = {0, 2}, .shaded_cells = {4}}, 0},
  };
  for (const auto& [drawing, cells] : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(drawing.what);
      TestPage page(500, 400, edition);
      DrawTable(page, drawing);
      PageTable table(page, TableKind::kHalfShaded);
      EXPECT_EQ(CJXQDFLR_BackgroundHalfTableGenerator::Run(table.attempt), cells > 0);
      EXPECT_EQ(CountTextLayers(table), cells);
    }
  }
}

// Cells by the text in them, row by row; one letter for each column of words and a blank for none.
struct TypedTable {
  const char* what;
  std::vector<const char*> rows;                // from the top
  std::vector<std::pair<int, int>> underlined;  // columns below the first row, from one to another
  int cells;
};

TEST(BorderlessTables, FollowFromTheirText) {
  // The counts are those of the letters: two titles above three rows of five make 17, and a blank
  // draws nothing, which leaves 15 of 16.
  const TypedTable cases[] = {
      {"no lines at all", {"abcd", "efgh", "ijkl", "mnop"}, {}, 16},
      {"an empty cell", {"abcd", "e gh", "ijkl", "mnop"}, {}, 15},
      {"titles over two columns each", {" a c ", "ebfgh", "ijklm", "nopqr"}, {{1, 2}, {3, 4}}, 17},
  };
  for (const TypedTable& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(600, 400);
    for (int row = 0; row < std::ssize(c.rows); ++row) {
      const float y = 300 - 22 * static_cast<float>(row);
      // The loop stops at the null that ends the string, so rows may differ in length.
      for (int column = 0; c.rows[row][column]; ++column) {
        if (c.rows[row][column] != ' ')
          page.Text(std::string(5, c.rows[row][column]), {.x = 50 + 90 * static_cast<float>(column), .y = y});
      }
    }
    for (const auto& [from, to] : c.underlined) {
      const float left = 50 + 90 * static_cast<float>(from), right = 80 + 90 * static_cast<float>(to);
      // The line lies between the baselines of the first row at 300 and the second at 278. For
      // columns 1 to 2 it runs from 140 to 260.
      page.Line({left, 295}, {right, 295}, 0.5f);
    }
    PageTable table(page, TableKind::kBorderless);
    EXPECT_TRUE(CJXQDFLR_BorderlessTableGenerator::Run(table.attempt));
    EXPECT_EQ(CountTextLayers(table), c.cells);
  }
}

}  // namespace
}  // namespace layout
