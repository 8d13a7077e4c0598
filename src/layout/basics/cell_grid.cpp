/*
 * Completes and orders the cells of a table and measures its rows. The separators set the size of
 * the grid: CellGridFillUncovered marks the places that cells take and makes new cells, with
 * extents from the separators, for the others. The remaining functions work on single rows,
 * without the grid.
 */
#include "layout/basics/cell_grid.h"

#include "layout/basics/range_checks.h"

namespace layout {
namespace {

constexpr int64_t kMaxPlaces = 1 << 16;

// Four separators enclose three rows. None at all gives 0, not -1.
int CountBetween(const std::vector<CJXQDFLR_FloatRange>& separators) {
  return std::max(static_cast<int>(separators.size()) - 1, 0);
}

bool LiesWithin(const CJXQDFLR_IntRange& range, int count) { return range.begin >= 0 && range.end <= count; }

}  // namespace

bool CellGridFillUncovered(CellGrid& grid) {
  const int rows = CountBetween(grid.row_separators), columns = CountBetween(grid.column_separators);
  // This comes before the places are allocated, and makes grid.rows[r] valid below. The product is
  // taken in 64 bits so that it cannot overflow before it is compared.
  if (std::ssize(grid.rows) < rows || int64_t{rows} * columns > kMaxPlaces) return false;

  std::vector<bool> covered(rows * columns);
  for (const std::vector<GridCellRecord>& row : grid.rows) {
    for (const GridCellRecord& cell : row) {
      if (!LiesWithin(cell.rows, rows) || !LiesWithin(cell.columns, columns)) return false;
      for (int r = cell.rows.begin; r < cell.rows.end; ++r) {
        for (int c = cell.columns.begin; c < cell.columns.end; ++c) covered[r * columns + c] = true;
      }
    }
  }

  for (int r = 0; r < rows; ++r) {
    for (int c = 0; c < columns; ++c) {
      if (covered[r * columns + c]) continue;
      // New cells go behind those already there: a row with only column 2 of three ends up as 2,
      // 0, 1.
      grid.rows[r].push_back(
          {.rows = CJXQDFLR_IntRange::At(r),
           .columns = CJXQDFLR_IntRange::At(c),
           .across_columns = FloatRangeGapBetween(grid.column_separators[c], grid.column_separators[c + 1]),
           .across_rows = FloatRangeGapBetween(grid.row_separators[r], grid.row_separators[r + 1])});
    }
  }
  return true;
}

bool GridRowInsertCell(std::vector<GridCellRecord>& row, const GridCellRecord& cell) {
  if (!row.empty() && cell.rows.begin != row.front().rows.begin) return false;
  // As the row is in column order, a cell that overlaps any other also overlaps the first one
  // found here, so one comparison is enough.
  const auto next = std::ranges::find_if(
      row, [&cell](const GridCellRecord& other) { return other.columns.end > cell.columns.begin; });
  if (next != row.end()) {
    const CJXQDFLR_IntRange common = next->columns.Intersection(cell.columns);
    // Neighbours such as 0 to 2 and 2 to 4 share an empty range and are accepted. If one of the
    // two is itself empty, such a touch already counts as an overlap.
    const bool is_empty_place = !next->columns.HasLength() || !cell.columns.HasLength();
    if (common.HasLength() || (common.IsValid() && is_empty_place)) return false;
  }
  row.insert(next, cell);
  return true;
}

CJXQDFLR_FloatRange GridCellEnvelope(std::span<const GridCellRecord> cells) {
  CJXQDFLR_FloatRange all;
  for (const GridCellRecord& cell : cells) {
    if (!cell.IsInvalid()) all.Union(cell.across_rows);
  }
  return all;
}

CJXQDFLR_FloatRange GridCellEnvelopeGap(std::span<const GridCellRecord> a,
                                        std::span<const GridCellRecord> b) {
  const CJXQDFLR_FloatRange first = GridCellEnvelope(a), second = GridCellEnvelope(b);
  if (first.IsEmpty() || second.IsEmpty()) return {};
  return FloatRangeGapBetween(first, second);
}

}  // namespace layout
