/*
 * Builds small pages with ruled, guttered and shaded tables and checks the layers that
 * BuildGridCells leaves in the recipe. BuildTable runs the steps that must come before it, and
 * CellsOf turns the cell layers into short strings that can be compared at once. DrawGrid supplies
 * the same plain grid to several tests, so their coordinates and element counts rest on its
 * measures.
 */
#include "layout/generators/tables/cells/grid_cells.h"

#include <gmock/gmock.h>

#include <sstream>

#include "layout/generators/tables/grid/drawn_segments.h"
#include "layout/generators/tables/grid/gutter_grid.h"
#include "layout/generators/tables/grid/ruled_grid.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using testing::ElementsAre;

// The lines must be extracted before the segments can be rebuilt from them, and BuildGridCells
// asserts that the two agree in number.
bool BuildTable(TableRegion& region) {
  if (!ExtractRulingLines(region)) return false;
  RebuildSegments(region);
  return BuildGridCells(region);
}

// "2+1,0 Total": two rows from the second on, the first column, and the texts there.
std::vector<std::string> CellsOf(const TableRegion& region) {
  // Other layers are skipped, so the result shows the cells in the order of the recipe. An element
  // that is not text appears as "?", and an empty cell as its position alone.
  std::vector<std::string> cells;
  const auto add_range = [](std::ostream& text, CJXQDFLR_IntRange range) {
    text << range.begin;
    // The number after the plus counts the further rows or columns: a range of two rows from 0 on
    // is written "0+1".
    if (range.Length() > 1) text << "+" << range.Length() - 1;
  };
  for (const LayerRef& layer : region.recipe().layers) {
    if (layer->type != StructureType::kTableCell) continue;
    std::ostringstream cell;
    const CellSpan span = layer->attributes.GetAttr(attr::kRowColSpan);
    add_range(cell, span.rows);
    add_range(cell << ",", span.columns);
    for (const CJXQDFLR_ContentElement* element : layer->elements) {
      cell << " " << (element->IsText() ? element->GetText().UTF8Encode() : "?");
    }
    cells.push_back(cell.str());
  }
  return cells;
}

// "Name" spans two rows and "Total of all" two columns. The empty cell "1,2" must be there too.
TEST(GridCells, HaveTheirSpansAndTexts) {
  for (const Edition edition : kEditions) {
    test::TestTable table({"+-------+------+------+",  //
                           "| Name  | 2021 | 2022 |",  //
                           "|       +------+------+",  //
                           "|       | a    |      |",  //
                           "+-------+------+------+",  //
                           "| Total of all | 17   |",  //
                           "+-------+------+------+"},
                          {.edition = edition});
    ASSERT_TRUE(BuildTable(table.region));
    EXPECT_THAT(CellsOf(table.region), ElementsAre("0+1,0 Name", "0,1 2021", "0,2 2022", "1,1 a", "1,2",
                                                   "2,0+1 Total of all", "2,2 17"));
  }
}

// Rows are 20 units high, columns 60 wide, and the first cell begins at (20, 20).
void DrawGrid(test::TestPage& page, int rows, int columns) {
  // Two rows and three columns reach to x 200 and y 60, and take 3 + 4 = 7 lines. Since y grows
  // upwards, the first row of the table is the one from 40 to 60.
  const float right = 20 + 60.f * columns, top = 20 + 20.f * rows;
  for (int row = 0; row <= rows; ++row) page.Line({20, 20 + 20.f * row}, {right, 20 + 20.f * row});
  for (int column = 0; column <= columns; ++column)
    page.Line({20 + 60.f * column, 20}, {20 + 60.f * column, top});
}

// Programs write a row of a table as one text.
TEST(GridCells, CutTextAtTheirBorders) {
  for (const Edition edition : kEditions) {
    test::TestPage page(240, 80, edition);
    DrawGrid(page, 2, 3);
    // One text object runs through all three columns of the upper row, so it has to be cut twice.
    page.Text("one       two      three", {.x = 30, .y = 45});
    test::PageTable table(page);
    ASSERT_TRUE(BuildTable(table.region));
    EXPECT_THAT(CellsOf(table.region), ElementsAre("0,0 one", "0,1 two", "0,2 three", "1,0", "1,1", "1,2"));
    // Seven lines and the three pieces of the one text.
    EXPECT_EQ(Content(table.region.section()).size(), 7 + 3u);
  }
}

// As web browsers print tables: each cell has its own frame, and the table may have one too.
TEST(GridCells, WithAGutterBetweenHaveDoubleBorders) {
  struct Case {
    float gutter;
    bool has_frame;
  };
  // The frame is tried with the narrow gutter only. The last case has a gutter wide enough to lie
  // clearly apart from the lines.
  for (const auto& [gutter, has_frame] : {Case{2, true}, Case{2, false}, Case{5, false}}) {
    SCOPED_TRACE(gutter);
    test::TestPage page(300, 180);
    // The boxes reach from 22 to 278 across and from 22 to 142 upwards, so the frame keeps the
    // same distance of 2 on each side as the gutter between cells.
    if (has_frame) page.Box({20, 280, 20, 144}, {.fill = std::nullopt, .stroke = 0});
    for (int row = 0; row < 4; ++row) {
      for (int column = 0; column < 3; ++column) {
        const float left = 22 + (84 + gutter) * column, bottom = 113.5f - (28.5f + gutter) * row;
        page.Box({left, left + 84, bottom, bottom + 28.5f}, {.fill = std::nullopt, .stroke = 0});
        page.Text(std::to_string(3 * row + column), {.x = left + 4, .y = bottom + 10});
      }
    }
    test::PageTable table(page);
    // TryGutterGrid takes the place of RebuildSegments here, as the lines come in pairs.
    ASSERT_TRUE(ExtractRulingLines(table.region) && TryGutterGrid(table.region) &&
                BuildGridCells(table.region));
    EXPECT_THAT(CellsOf(table.region), ElementsAre("0,0 0", "0,1 1", "0,2 2", "1,0 3", "1,1 4", "1,2 5",
                                                   "2,0 6", "2,1 7", "2,2 8", "3,0 9", "3,1 10", "3,2 11"));
    // Only with the frame does each side of the outer cells have a second line beside it, which
    // the check for four double borders needs.
    if (!has_frame) continue;
    constexpr BorderStyle kDouble = BorderStyle::kDouble;
    for (const LayerRef& layer : table.region.recipe().layers) {
      if (layer->type != StructureType::kTableCell) continue;
      EXPECT_EQ(layer->attributes.GetAttr(attr::kBorderStyle),
                (PerSide<BorderStyle>{kDouble, kDouble, kDouble, kDouble}));
    }
  }
}

// What lies in no cell is told apart by when it was painted.
TEST(GridCells, LieOnTheirGround) {
  test::TestPage page(240, 80);
  // Painted before the grid and 5 units larger on each side, so it fits in no cell and lies behind
  // them all.
  page.Box({15, 205, 15, 65}, {.fill = 0xDDEEFF});
  DrawGrid(page, 2, 3);
  page.Text("word", {.x = 30, .y = 45});
  test::PageTable table(page);
  ASSERT_TRUE(BuildTable(table.region));
  // Groups outside the cells are installed last, so the ground is the last layer.
  const CJXQDFLR_SectRecipeLayer& last = *table.region.recipe().layers.back();
  EXPECT_EQ(last.type, StructureType::kGroup);
  EXPECT_EQ(last.attributes.GetAttr(attr::kPlacement), Placement::kBackground);
  // The colour is stored with full opacity in its top byte.
  EXPECT_EQ(last.attributes.GetAttr(attr::kColor), 0xFFDDEEFFu);
}

// The shading of several cells may be one path.
TEST(GridCells, CutScatteredPathsAtTheirBorders) {
  test::TestPage page(240, 80);
  DrawGrid(page, 2, 3);
  // Three rectangles lie in the upper row, one in each column, and the fourth in the last column
  // of the lower row. The path must therefore be cut into four pieces, which leaves two cells
  // empty.
  page.Path("30 45 30 10 re 90 45 30 10 re 150 45 30 10 re 150 25 30 10 re");
  test::PageTable table(page, TableKind::kShaded);
  ASSERT_TRUE(BuildTable(table.region));
  EXPECT_THAT(CellsOf(table.region), ElementsAre("0,0 ?", "0,1 ?", "0,2 ?", "1,0", "1,1", "1,2 ?"));
  // The outlines of the pieces are parts as well, which nobody sees.
  const CJXQDFLR_SectRecipeLayer& first = *table.region.recipe().layers.front();
  // Elements set aside form the first layer of the recipe.
  EXPECT_EQ(first.type, StructureType::kArtifacts);
  // Seven lines, four visible pieces, and as many outlines as were set aside.
  EXPECT_EQ(Content(table.region.section()).size(), 7 + 4 + first.elements.size());
}

TEST(GridCells, KnowTheirDiagonals) {
  test::TestPage page(240, 80);
  DrawGrid(page, 2, 3);
  page.Line({20, 60}, {80, 40}, 0.5f, 0xFF0000);  // falls through the first cell
  page.Line({80, 20}, {140, 40}, 2);              // rises through the middle one below
  // It ends in the upper right corner of the last cell but starts halfway up its left side, so
  // that cell must get no diagonal.
  page.Line({140, 30}, {200, 40}, 2);             // does not begin in a corner
  test::PageTable table(page);
  ASSERT_TRUE(BuildTable(table.region));
  LayerList cells = table.region.recipe().layers;
  // Without the other layers the index runs row by row: 0 is the upper left cell, 4 the middle one
  // below.
  std::erase_if(cells, [](const LayerRef& layer) { return layer->type != StructureType::kTableCell; });
  ASSERT_EQ(cells.size(), 6u);
  EXPECT_EQ(cells[0]->attributes.GetAttr(attr::kTL2BR), 0.5f);
  EXPECT_EQ(cells[0]->attributes.GetAttr(attr::kTL2BRColor), 0xFFFF0000u);
  EXPECT_EQ(cells[4]->attributes.GetAttr(attr::kTR2BL), 2);
  // A diagonal belongs to its own cell and must not show up in a neighbour.
  for (const int other : {1, 2, 3, 5}) {
    EXPECT_FALSE(cells[other]->attributes.HasAttr(attr::kTL2BR));
    EXPECT_FALSE(cells[other]->attributes.HasAttr(attr::kTR2BL));
  }
}

}  // namespace
}  // namespace layout
