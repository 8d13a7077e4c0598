#pragma once

// The rows in which the lines of several columns stand:
//
//   Apples     3.20   sold out          one row, whose third cell holds two lines
//                     since May
//   Pears      2.80   fresh

#include <map>

#include "layout/processors/columns/column_facts.h"

namespace layout {

struct TableRow {
  CJXQDFLR_FloatRange band;            // from bottom to top, of the text
  std::map<int, StructureList> cells;  // by column; none of them empty
};
using TableRows = std::vector<TableRow>;  // from the top

struct RowGrid {
  int ColumnCount() const { return static_cast<int>(column_bounds.size()) - 1; }

  std::vector<float> column_bounds;  // from the left
  TableRows rows;
};

// Returns nothing when the lines don't stand in rows, or when they are those of running text.
std::optional<RowGrid> RecognizeRowGrid(CJXQDFLR_StructureElement& set, float line_height);

// ---- Its stages

// Joins rows that go on in the one above: painted cell by cell, or with few cells that fit below the others.
void MergeContinuationRows(TableRows& rows, const StructureList& columns);
void MergeSparseRows(TableRows& rows, const StructureList& columns, const std::vector<float>& column_bounds);

bool IsPlausibleTableGrid(const CJXQDFLR_StructureElement& set, const TableRows& rows, float line_height);
// Returns false if two lines that begin like the labels of a form stand one below the other.
bool CellHasNoStackedLabels(const StructureList& cell);

// Both return the range of all page objects, in a cell, and in a row.
CJXQDFLR_IntRange ContentIndexRangeOfElements(StructureSpan elements);
CJXQDFLR_IntRange ContentIndexRangeOfRow(const TableRow& row);
// Returns whether the test holds for each list and the next one. False without lists, and for an empty one.
bool CellListsFollowContentOrder(std::span<const StructureList> cells, PaintingTest& test);

// ---- The table

// Rebuilds the set of columns as a table and returns the table: the set itself, unless grounds have to stay
// beside it. Returns null and changes nothing when the grid is too large.
CJXQDFLR_StructureElement* BuildTableFromGrid(CJXQDFLR_StructureElement& set, const RowGrid& grid,
                                              float line_height);

// The narrow columns beside a wide table may be a table of their own. If so, moves them into a set beside it
// and returns that set; otherwise changes nothing.
struct SplitColumns {
  CJXQDFLR_StructureElement* set;
  RowGrid grid;
};
std::optional<SplitColumns> SplitWideTableColumnSet(CJXQDFLR_StructureElement& set,
                                                    const CJXQDFLR_StructureElement& page, float line_height);

}  // namespace layout
