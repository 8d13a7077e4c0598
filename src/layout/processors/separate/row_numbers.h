#pragma once

// The rows that cells of a table, and pieces of a line, say they stand in.

#include "layout/elements/tree/structure_element.h"

namespace layout {

// Returns null where the element does not say.
inline CJXQDFLR_IntRange RowsOf(const CJXQDFLR_StructureElement& element) {
  const CellSpan* span = element.FindAttr(attr::kRowColSpan);
  return span && span->rows.IsValid() ? span->rows : CJXQDFLR_IntRange{};
}

// Returns how many rows there are, the first being 0. A number out of all proportion counts no more than the
// most there may be.
int CountRows(const StructureList& elements);

// Sorts the elements into rows, each into the first that it lies in. Those that lie in none stay in
// `elements`.
std::vector<StructureList> TakeRows(StructureList& elements, int row_count);

}  // namespace layout
