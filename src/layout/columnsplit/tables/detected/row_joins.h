#pragma once

// May the next line join a table as another row? Each rule knows one way in which rows go on.

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/tables/text_table.h"

namespace layout::ColumnSplit {

// The font sizes of rows of one table differ by no more than that, in points.
inline constexpr float kLikeFontSize = 1.25f;

enum class TableEdge : uint8_t { kTop, kBottom };

// The outermost row of a table, and the line beyond it.
struct RowPair {
  const ColumnContext& context;
  const CJXQDFLR_RangeList& columns;
  const TextTableRow& edge;
  const TextTableRow& next;
  TableEdge side;

  float Distance() const;
  // Returns whether it stands as near as rows do. A strict answer allows less than a loose one.
  bool IsNear(bool strict) const;
};

// ---- A row of several phrases

// Returns whether its phrases stand in line with those of the row, or are centred over them.
bool IsRowContinuation(const RowPair& pair);
// Returns whether both begin with a long text of the same kind: "Loans to banks:", "Loans to others:".
bool HaveMatchingLeadPhrases(const RowPair& pair);
// Returns whether both are one text of the same width, written in one go.
bool AreSingleBlockLinesJoined(const RowPair& pair);
bool IsSubtotalRow(const RowPair& pair);

// ---- A single phrase

// Returns whether it is the second line of a cell, or a cell that stands alone in its row.
bool IsOnePhraseRowContinuation(const RowPair& pair);
// Returns whether "指" stands between a term and what it means, which goes on in the next line.
bool IsPointerCellContinuation(const RowPair& pair);
// Returns whether a cell on shading goes on there.
bool IsBackgroundRowContinuation(const RowPair& pair);

// ---- A heading above

// Returns whether it is centred over the rules under it, and these over columns.
bool IsHeaderCentredOnBlockColumns(const RowPair& pair);
// Returns whether it is centred over all columns but those with the names of the rows.
bool IsHeaderCentredOnPhrasesOrColumns(const RowPair& pair);
// Returns whether it is centred over two neighbours in the list.
bool IsPhraseCentredOnListPair(const TextTableRow& heading, const CJXQDFLR_RangeList& list);
// Returns whether there are several headings, each over two neighbours.
bool PhrasesSpanColumnPairs(const TextTableRow& headings, const CJXQDFLR_RangeList& list);
// Returns whether one heading stands over the names of the rows, and one over the last two columns.
bool IsTwoPhraseHeaderOverColumns(const RowPair& pair);

}  // namespace layout::ColumnSplit
