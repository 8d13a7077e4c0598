#pragma once

// Text that makes a grid: columns with clear gaps between them, rows that are read one after the other, and
// every line in one cell. One block may hold all of it, or several that stand on each other.

#include "layout/processors/column_tables/grid_table.h"
#include "layout/processors/columns/column_passes.h"

namespace layout {

struct TextBlock {
  CJXQDFLR_StructureElement* outer;  // a child of the parent that all blocks have
  CJXQDFLR_StructureElement* inner;  // the table or the columns in it
  CJXQDFLR_Rect region{};
};
using TextBlocks = std::vector<TextBlock>;

struct BlockGrid {
  GridEdges edges;
  std::vector<CJXQDFLR_CPGridCell> cells;
  std::vector<CJXQDFLR_CPRule> rules;
};

// Makes a block a table if its text is one. Returns false and changes nothing if not.
bool BuildTableOfBlock(CJXQDFLR_StructureElement& block, ColumnWork& work);

// ---- The stages, in their order. Each fails when there is no such table.

// Lines between columns, from the left.
std::optional<CJXQDFLR_RangeList> FindColumnSeparators(const TextBlocks& blocks);
// Makes lines between rows, and a cell for the text in each row of a column, or of several.
bool FindRowsOfText(const TextBlocks& blocks, BlockGrid& grid);
// Finds each cell its place, and fills what is left of the grid with empty ones.
bool CompleteGrid(BlockGrid& grid);
// Rebuilds the blocks as one table. What else they held stays beside it.
bool BuildTableOfBlocks(const TextBlocks& blocks, BlockGrid grid, ColumnWork& work);

// ---- Lists of lines (CJXQDFLR_CPGridLineList)

// How far beside a line another one may lie to be the same.
inline constexpr float kLineMargin = 2.625f;  // points

// Lines that match become one. Both are sorted, columns from the left and rows from the top. False, and
// `lines` stays, when two that match can't be one.
bool MergeGridLines(CJXQDFLR_CPGridLineList& lines, CJXQDFLR_CPGridLineList other);
// The line itself if it is visible, else the middle of where it may be.
CJXQDFLR_FloatRange EdgeOfLine(const CJXQDFLR_CPGridLine& line);
// A line that nobody drew.
CJXQDFLR_CPGridLine HiddenLine(Axis axis, const CJXQDFLR_FloatRange& position);
// One that `separator` draws, at `position`.
CJXQDFLR_CPGridLine SeparatorLine(Axis axis, const CJXQDFLR_FloatRange& position,
                                  CJXQDFLR_StructureElement& separator);

}  // namespace layout
