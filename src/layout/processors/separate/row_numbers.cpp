/*
 * Counts rows and hands elements out to them by the row range that they carry.
 */
#include "layout/processors/separate/row_numbers.h"

#include <algorithm>

#include "base/limits.h"

namespace layout {

int CountRows(const StructureList& elements) {
  int count = 0;
  for (const CJXQDFLR_StructureElement* element : elements) {
    const CJXQDFLR_IntRange rows = RowsOf(*element);
    if (rows.IsValid()) count = std::max(count, rows.end);
  }
  return std::min(count, base::limits::kMaxTableRows);
}

std::vector<StructureList> TakeRows(StructureList& elements, int row_count) {
  std::vector<StructureList> rows(row_count);
  std::erase_if(elements, [&](CJXQDFLR_StructureElement* element) {
    const CJXQDFLR_IntRange range = RowsOf(*element);
    // A range from -2 to 3 counts from row 0; -2 to -1 has no row left and stays in `elements`, as
    // does one starting at or past `row_count`.
    const int first = std::max(range.begin, 0);
    if (!range.IsValid() || first >= range.end || first >= row_count) return false;
    rows[first].push_back(element);
    return true;
  });
  return rows;
}

}  // namespace layout
