/*
 * Checks how meshes become cells and how neighbours are found, on grids drawn as text. DrawnGrid
 * turns a drawing into segments, BuildTableCells makes cells from them, and CellMap writes the
 * cell numbers back as text, so that drawing and result can be compared by eye.
 */
#include "layout/generators/tables/cells/table_cells.h"

#include <gmock/gmock.h>

#include <string>

namespace layout {
namespace {

// Crossings are '+', rulings '-' and '|'.
SegmentGrid DrawnGrid(const std::vector<std::string>& drawing) {
  // Crossings stand at even places with a ruling or a blank between them, so five lines of text
  // give (5 + 1) / 2 = 3 lines of the grid.
  const int rows = static_cast<int>(drawing.size() + 1) / 2,
            columns = static_cast<int>(drawing[0].size() + 1) / 2;
  SegmentGrid grid(rows, columns);
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      // The last crossing has nothing to its right; the check on the column keeps the index inside
      // the text.
      grid.SetDrawn(Axis::X, row, column, column + 1 < columns && drawing[2 * row][2 * column + 1] == '-');
      grid.SetDrawn(Axis::Y, row, column, row + 1 < rows && drawing[2 * row + 1][2 * column] == '|');
    }
  }
  return grid;
}

// The number of the cell that covers each mesh.
std::vector<std::string> CellMap(const TableCells& cells, const SegmentGrid& grid) {
  const CellFinder finder(cells);
  std::vector<std::string> map(grid.rows() - 1);
  for (int row = 0; row < grid.rows() - 1; ++row) {
    for (int column = 0; column < grid.columns() - 1; ++column) {
      // A mesh takes one character only while the cell numbers stay below ten.
      map[row] += std::to_string(finder.FindCellAt(row, column));
    }
  }
  return map;
}

TEST(TableCells, AreMeshesWithoutARulingBetween) {
  struct Case {
    const char* what;
    std::vector<std::string> drawing;
    bool is_table;
    std::vector<std::string> cells;
  };
  // Numbers follow the order in which the cells begin. In the third case cell 1 grows down and
  // cell 2 grows right into the last mesh, which then shows 2.
  const Case cases[] = {
      {"every ruling is there", {"+-+-+", "| | |", "+-+-+", "| | |", "+-+-+"}, true, {"01", "23"}},
      {"a heading over two columns, a title over two rows",
       {"+-+-+-+", "|   | |", "+-+-+ +", "| | | |", "+-+-+-+"},
       true,
       {"001", "231"}},
      {"where an L is left of a square, the square's mesh has two cells, and the later one holds",
       {"+-+-+", "| | |", "+-+ +", "|   |", "+-+-+"},
       true,
       {"01", "22"}},
      {"no cell begins in the second row",
       {"+-+-+", "| | |", "+ + +", "| | |", "+-+-+"},
       false,
       {"01", "01"}},
      {"one cell is no table", {"+-+-+", "|   |", "+-+-+"}, false, {"00"}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const SegmentGrid grid = DrawnGrid(c.drawing);
    TableCells cells;
    EXPECT_EQ(BuildTableCells(grid, cells), c.is_table);
    EXPECT_EQ(CellMap(cells, grid), c.cells);
  }
}

TEST(TableCells, FindsTheFirstNeighbourOnEachSide) {
  TableCells cells;
  ASSERT_TRUE(BuildTableCells(DrawnGrid({"+-+-+-+", "| | | |", "+-+-+-+", "| |   |", "+-+ + +", "| |   |",
                                         "+-+-+-+", "| | | |", "+-+-+-+"}),
                              cells));
  const CellFinder finder(cells);
  // Cell 4 covers two rows and two columns. It touches 3 and 5 on the left, 7 and 8 below, and 1
  // and 2 above, so the lower number is expected each time. On the right the grid ends.
  const CJXQDFLR_TableCell& large = cells[4];
  EXPECT_EQ(large.rows, (CJXQDFLR_IntRange{1, 3}));
  EXPECT_EQ(large.columns, (CJXQDFLR_IntRange{1, 3}));
  EXPECT_EQ(finder.FindNeighbour(large, Side::Left), 3);
  EXPECT_EQ(finder.FindNeighbour(large, Side::Bottom), 7);
  EXPECT_EQ(finder.FindNeighbour(large, Side::Right), -1);
  EXPECT_EQ(finder.FindNeighbour(large, Side::Top), 1);
}

}  // namespace
}  // namespace layout
