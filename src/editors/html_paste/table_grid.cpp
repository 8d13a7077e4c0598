/*
 * Lays a table out as a grid: finds each cell's column, fills holes with empty cells, settles
 * column widths and row heights, and turns them into rectangles. PlaceCells records in Units what
 * is covered, and FillGaps reads the holes from it. Until the last step a cell's rect holds
 * wishes, the width in rect.right and the height in rect.top; after it, the cell's place. Widths
 * and heights start from the table's own lists and grow through Widen, before a table that is too
 * wide is shrunk. Each entry of table.rows must hold a cell, as front() is read from it.
 */
#include "editors/html_paste/table_grid.h"

#include <algorithm>
#include <numeric>
#include <set>

#include "editors/html_paste/table_reader.h"

namespace editors {
namespace {

constexpr float kLeastWidth = 20.96f, kLeastHeight = 12;

float SumOf(const std::vector<float>& sizes, int first, int count) {
  return std::accumulate(sizes.begin() + first, sizes.begin() + first + count, 0.0f);
}

// Several lines share what a cell over them needs.
void Widen(std::vector<float>& sizes, int first, int count, float needed) {
  const float missing = needed - SumOf(sizes, first, count);
  if (missing <= 0) return;
  // Columns of 30 and 50 under a cell that needs 100 lack 20, so each gets 10: 40 and 60.
  for (int i = first; i < first + count; ++i)
    sizes[static_cast<size_t>(i)] += missing / static_cast<float>(count);
}

// Each unit of the grid by its row; true where a cell covers it.
class Units {
 public:
  bool IsTaken(int row, int column) const {
    const auto found = static_cast<size_t>(row) < rows_.size() ? &rows_[static_cast<size_t>(row)] : nullptr;
    return found && static_cast<size_t>(column) < found->size() && (*found)[static_cast<size_t>(column)];
  }
  // False if there are too many.
  bool Take(const HtmlCell& cell) {
    // Counted before anything is resized, so that a huge span is turned down without taking memory
    // for it.
    count_ += cell.row_span * cell.col_span;
    if (count_ > kMaxTableCells || cell.column + cell.col_span > kMaxTableCells) return false;
    const auto rows = static_cast<size_t>(cell.row + cell.row_span);
    if (rows_.size() < rows) rows_.resize(rows);
    for (size_t row = static_cast<size_t>(cell.row); row < rows; ++row) {
      const auto end = static_cast<size_t>(cell.column + cell.col_span);
      if (rows_[row].size() < end) rows_[row].resize(end);
      std::fill(rows_[row].begin() + cell.column, rows_[row].begin() + static_cast<std::ptrdiff_t>(end),
                true);
    }
    columns_ = std::max(columns_, cell.column + cell.col_span);
    // FillGaps fills the whole rectangle, so its area counts, not just the cells: 300 rows, one of
    // them with 300 columns, make 90,000 units and are too many. The product is taken in 64 bits,
    // as an int could overflow.
    return static_cast<int64_t>(rows_.size()) * columns_ <= kMaxTableCells;
  }
  int CountRows() const { return static_cast<int>(rows_.size()); }
  int CountColumns() const { return columns_; }

 private:
  std::vector<std::vector<bool>> rows_;
  int columns_ = 0;
  int count_ = 0;
};

// Cells take the first free unit of their row. A cell that meets one from above ends before it.
bool PlaceCells(HtmlTable& table, Units& units) {
  for (std::vector<HtmlCell>& row : table.rows) {
    int column = 0;
    for (HtmlCell& cell : row) {
      while (units.IsTaken(cell.row, column)) ++column;
      cell.column = column;
      // Looking at the cell's first row is enough. Rows come in ascending order, so an earlier
      // cell that hangs further down covers this row as well.
      int free = 1;
      while (free < cell.col_span && !units.IsTaken(cell.row, column + free)) ++free;
      cell.col_span = free;
      if (!units.Take(cell)) return false;
      column += free;
    }
  }
  return units.CountRows() > 0;
}

void FillGaps(HtmlTable& table, Units& units) {
  const HtmlCell& first = table.rows.front().front();
  // The borders are copied here because inserting rows below may leave `first` dangling.
  HtmlCell empty{.rect = {0, 0, 0, kLeastHeight}, .borders = first.borders};
  for (int row = 0; row < units.CountRows(); ++row) {
    auto cells =
        std::ranges::find_if(table.rows, [&](const auto& other) { return other.front().row >= row; });
    // A row that is covered only from above has no entry in table.rows, and gets one only if it
    // has gaps.
    const bool is_new = cells == table.rows.end() || cells->front().row != row;
    std::vector<HtmlCell> added;
    for (int column = 0; column < units.CountColumns(); ++column) {
      if (units.IsTaken(row, column)) continue;
      empty.row = row;
      empty.column = column;
      added.push_back(empty);
    }
    if (added.empty()) continue;
    // The result can be ignored: these cells lie within the rectangle that Take has already
    // allowed.
    for (const HtmlCell& cell : added) units.Take(cell);
    if (is_new) cells = table.rows.insert(cells, std::vector<HtmlCell>());
    cells->insert(cells->end(), added.begin(), added.end());
    std::ranges::stable_sort(*cells, {}, &HtmlCell::column);
  }
}

}  // namespace

bool LayoutTableGrid(HtmlTable& source, float room, base::FunctionRef<CellSize(const HtmlCell&)> measure) {
  // All work is done on a copy, so that a failure leaves the source alone.
  HtmlTable table = source;
  Units units;
  if (table.rows.empty() || !PlaceCells(table, units)) return false;
  FillGaps(table, units);

  std::vector<float> widths = table.column_widths, heights = table.row_heights;
  // Columns without a width from the HTML begin at 0, and widths beyond the last column are cut
  // off.
  widths.resize(static_cast<size_t>(units.CountColumns()));
  heights.resize(static_cast<size_t>(units.CountRows()));
  // Cells over several columns only widen what the others leave too narrow.
  std::vector<HtmlCell*> cells;
  // Pointers are taken only now, since FillGaps moves cells when it inserts. Sorting the pointers
  // leaves the order in the table as it is.
  for (std::vector<HtmlCell>& row : table.rows) {
    for (HtmlCell& cell : row) cells.push_back(&cell);
  }
  std::ranges::stable_sort(cells, {}, &HtmlCell::col_span);
  for (const HtmlCell* const cell : cells) {
    const CellSize text = measure(*cell);
    float width = cell->rect.right;
    // Columns that already have a width, from the HTML or an earlier cell, are not widened to the
    // text's full width, only to its longest word.
    const bool is_known = width > 0 || SumOf(widths, cell->column, cell->col_span) > 0;
    if (!is_known) {
      // A share of the page is the most that the text may take.
      const float needed = std::max(text.width, kLeastWidth);
      width = width < 0 ? std::min(needed, -width) : needed;
    }
    Widen(widths, cell->column, cell->col_span, std::max(width, text.least_width));
  }
  for (float& width : widths) width = std::max(width, kLeastWidth);
  const float total = SumOf(widths, 0, units.CountColumns());
  // Widths of 300, 100 and 50 in a room of 225 are halved. This comes after the least width, so
  // columns may end up narrower than that.
  if (total > room) {
    for (float& width : widths) width *= room / total;
  }
  std::ranges::stable_sort(cells, {}, &HtmlCell::row_span);
  for (const HtmlCell* const cell : cells)
    Widen(heights, cell->row, cell->row_span, std::max(cell->rect.top, measure(*cell).height));
  for (float& height : heights) height = std::max(height, kLeastHeight);

  // Edges are running sums, one more than there are lines, so neighbours share exactly the same
  // edge. Rows go down from 0, which makes the lower edges negative.
  std::vector<float> xs{0}, ys{0};
  for (const float width : widths) xs.push_back(xs.back() + width);
  for (const float height : heights) ys.push_back(ys.back() - height);
  for (HtmlCell* const cell : cells) {
    const auto row = static_cast<size_t>(cell->row), column = static_cast<size_t>(cell->column);
    cell->rect = {xs[column], xs[column + static_cast<size_t>(cell->col_span)],
                  ys[row + static_cast<size_t>(cell->row_span)], ys[row]};
  }
  table.bounds = {0, xs.back(), ys.back(), 0};
  source = std::move(table);
  return true;
}

}  // namespace editors
