#pragma once

// A table while its rows are fitted to what it holds. Its columns stay as they are.

#include <algorithm>
#include <vector>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/tables/detected/row_joins.h"
#include "layout/columnsplit/tables/text_table.h"

namespace layout::ColumnSplit {

struct RowFit {
  RowFit(const ColumnContext& context, TextTable& table)
      : context(context),
        table(table),
        rows(GetContextCommonANAData(context).rows),
        unit(GetContextMinUnit(context)) {}

  const ColumnContext& context;
  TextTable& table;
  const std::vector<TextTableRow>& rows;  // all lines of the region
  const float unit;                       // its font size

  const CJXQDFLR_RangeList& columns() const { return table.columns; }
  CJXQDFLR_FloatRange width() const { return table.columns.Extent(); }

  int EdgeIndex(TableEdge edge) const { return edge == TableEdge::kTop ? table.first_row : table.last_row; }
  // Returns the row so many rows farther out than the outermost one, or farther in; null where the region
  // ends.
  const TextTableRow* RowFromEdge(TableEdge edge, int outwards) const {
    const int index = EdgeIndex(edge) + (edge == TableEdge::kTop ? -outwards : outwards);
    return index >= 0 && index < std::ssize(rows) ? &rows[index] : nullptr;
  }

  void SetRows(int first, int last) {
    table.first_row = first;
    table.last_row = last;
    table.extent = rows[first].extent.United(rows[last].extent);
  }
  // Returns false when that would leave no row.
  bool MoveEdge(TableEdge edge, int outwards) {
    const int first = table.first_row - (edge == TableEdge::kTop ? outwards : 0);
    const int last = table.last_row + (edge == TableEdge::kBottom ? outwards : 0);
    if (outwards == 0 || first > last) return false;
    SetRows(first, last);
    return true;
  }
};

// A change of the rows; false when it finds nothing to do.
using FitStep = bool(RowFit& fit, TableEdge edge);

// ---- Rows that are none: titles above, notes below

bool DropKeyValueBlock(RowFit& fit, TableEdge);
bool DropTitles(RowFit& fit, TableEdge);
FitStep DropSinglePhrases;
FitStep DropStrayRows;

// ---- Rows that were left out

// Takes in the farthest line that is a row for certain, with all up to it.
bool StretchToLikeRows(RowFit& fit);
// Follows shading where that shows how far the table goes. Then no other rule is asked.
bool FollowShading(RowFit& fit);

FitStep AddRowsOfPhrases;
FitStep AddSinglePhrases;
FitStep AddWrappedRows;
FitStep AddHeadings;
FitStep AddCentredHeading;
// Adds a few rows below a blank that is no wider than others in the table.
bool AddShortTail(RowFit& fit);

// Rules and shading around the table belong to it. The rows stay.
void WidenOverContent(RowFit& fit);
// The same for rules next to the first and the last row.
void ExtendExtentOverBlocks(RowFit& fit);

// ---- Blocks of rows

// Returns what the rows cover, joined wherever the blank between them is not markedly wide. It walks
// downwards.
CJXQDFLR_RangeList FindRowBlocks(const ColumnContext& context, std::span<const TextTableRow> rows);

}  // namespace layout::ColumnSplit
