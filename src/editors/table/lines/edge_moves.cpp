#include "editors/table/lines/edge_moves.h"

#include <algorithm>
#include <cmath>

#include "editors/manager/grips.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_change.h"

using base::Axis;
using base::Side;
using editors::IsNearZero;
using editors::kTolerance;
using editors::ShownLine;

namespace {

void AddGrowth(CJXQPDF_TableEditHandle& table, int row, float by) {
  for (TableGridRecord& unit : table.grid.rows[row]) unit.growth = std::max(unit.growth + by, 0.0f);
}

// Returns the way that the contents go with a cell that had the rectangle `old`.
CJXQ_PointF ShiftWithCell(const CJXQPDF_TableDataCell& cell, const CJXQ_FloatRect& old) {
  using namespace editors::cell_alignment;
  const CJXQ_FloatRect &now = cell.GetRect(), area = cell.GetContentRect(), bounds = cell.GetContentBounds();
  const auto follow = [](bool is_first, bool is_last, float first, float last) {
    return is_first ? first : is_last ? last : (first + last) / 2;
  };
  const int across = cell.GetHorizontalAlignment(), down = cell.GetVerticalAlignment();
  CJXQ_PointF by = {
      follow(across == kLeft, across == kRight, now.left - old.left, now.right - old.right),
      follow(down == kTop, down == kBottom, now.top - old.top, now.bottom - old.bottom),
  };
  if (IsNearZero(now.Height() - old.Height())) return by;
  // What a higher or lower cell would cut off moves up, but not over its top. What reached over that before
  // stays there, as its neighbours in the row do.
  const float with_top = now.top - old.top;
  float up = std::max(by.y, area.bottom - bounds.bottom) - with_top;
  if (up > 0) up = std::min(up, std::max(area.top - bounds.top - with_top, 0.0f));
  by.y = with_top + up;
  // A text that was typed into a row too low for it still stands above that.
  constexpr float kOverhang = 0.25f;  // of its height
  if (bounds.top + by.y > now.top + kOverhang * bounds.Height()) by.y = area.top - bounds.top;
  return by;
}

// The way from the edge to an indented or centred text counts as padding, too. In a narrower cell it gives
// way where the text keeps its lines with that.
void ShortenPadding(CJXQPDF_TableDataCell& cell) {
  float &left = cell.padding.left, &right = cell.padding.right;
  const float missing = cell.GetContentBounds().Width() - cell.GetContentRect().Width();
  if (missing > 0 && missing <= std::abs(left - right)) (left > right ? left : right) -= missing;
}

// Returns how far contents reach over the end of a row, as a negative number.
float OverflowOfRow(CJXQPDF_TableEditHandle& table, int row) {
  const int last = ShownLine::At({table, Axis::Y}, row).end - 1;
  float over = 0;
  table.ForEachCell([&](const TableCellPtr& cell) {
    if (cell->LastRow() != last || cell->GetContents().empty()) return;
    over = std::min(over, cell->GetContentBounds().bottom - table.grid.ys[last + 1]);
  });
  return over;
}

// Placed anew, pictures would leave the texts below them, and turned labels the middle of their cells.
bool HasPictureOrTurnedText(const CJXQPDF_TableDataCell& cell) {
  return std::ranges::any_of(cell.GetContents(), [](const auto& content) {
    return content->IsImageHandle() || (content->IsTextHandle() && !IsNearZero(content->GetRotation()));
  });
}

}  // namespace

namespace editors {

ShownLine ShownLine::At(const TableAxis& along, int line) {
  ShownLine shown = {.first = 0, .end = along.Count()};
  along.table().ForEachCell([&](const TableCellPtr& cell) {
    const int start = along.First(*cell);
    if (start > line) {
      shown.end = std::min(shown.end, start);
    } else {
      shown.first = std::max(shown.first, start);
    }
  });
  return shown;
}

void MoveGridEdge(const TableAxis& along, int line, bool is_near, float by) {
  // The remaining size of all collapsed lines together.
  constexpr float kLeastSize = 8;
  const float shrinks_by = is_near ? by : -by;
  float total = along.GetSize(line);
  if (total > shrinks_by) {
    if (is_near) {
      along.SetEdge(0, along.GetEdge(0) + by);
    } else {
      along.ShiftEdges(line + 1, by);
      if (!along.IsColumns() && by < 0) AddGrowth(along.table(), line, by);
    }
    return;
  }
  const int step = is_near ? 1 : -1;
  int last = line;
  while (total - shrinks_by < kTolerance) {
    last += step;
    if (last < 0 || last >= along.Count()) {  // the table is not large enough: only this line collapses
      last = line;
      total = shrinks_by;
      break;
    }
    total += along.GetSize(last);
  }
  const int count = std::abs(last - line) + 1;
  const float size = std::max(total - shrinks_by, kLeastSize) / static_cast<float>(count);
  if (is_near) {
    const float fixed = along.GetEdge(last + 1);
    for (int i = line; i <= last; ++i) along.SetEdge(i, fixed - size * static_cast<float>(last + 1 - i));
    return;
  }
  const float fixed = along.GetEdge(last);
  along.ShiftEdges(line + 1, fixed + size * static_cast<float>(count) - along.GetEdge(line + 1));
  for (int i = last + 1; i <= line; ++i) along.SetEdge(i, fixed + size * static_cast<float>(i - last));
}

// ---- Contents ----

CellFollower::CellFollower(CJXQPDF_TableEditHandle& table) : table_(table) {
  table.ForEachCell([&](const TableCellPtr& cell) { rects_.emplace(cell, cell->GetRect()); });
}

void CellFollower::Follow(CJXQPDF_TableEditor& editor, Undoable undoable,
                          const CJXQPDF_TableDataCell* edited) const {
  std::vector<std::pair<TableCellPtr, CJXQ_FloatRect>>
      changed;  // with their former rectangles, in reading order
  table_.ForEachCell([&](const TableCellPtr& cell) {
    const auto old = rects_.find(cell);
    if (old != rects_.end() && old->second != cell->GetRect()) changed.emplace_back(cell, old->second);
  });
  for (const auto& [cell, old] : changed) {
    const float growth = cell->GetRect().Width() - old.Width();
    const bool fits = cell->GetContentBounds().Width() <= cell->GetContentRect().Width() + kTolerance;
    if (IsNearZero(growth) || (edited && cell.get() != edited) || (fits && HasPictureOrTurnedText(*cell))) {
      // Lines, and what stands between contents, stay as they are.
      editor.MoveHandlesBy(cell->GetContents(), ShiftWithCell(*cell, old), undoable);
    } else {
      if (growth < 0) ShortenPadding(*cell);
      const CJXQ_FloatRect area = cell->GetContentRect();
      editor.PlaceCellContent(*cell, area, undoable, /*keep_order=*/false, area.Width() - growth);
    }
  }
}

}  // namespace editors

// ---- Operations ----

bool TableOperationContext::MoveEdge(Table& table, Axis axis, int line, bool is_near, float by,
                                     Undoable undoable, const Cell* edited) {
  const TableAxis along(table, axis);
  if (IsNearZero(by) || line < 0 || line >= along.Count()) return false;
  TableChange change(editor_, &table, undoable);
  if (!change) return false;
  const editors::CellFollower contents(table);
  const Overflows overflows = GetOverflows(table);
  editors::MoveGridEdge(along, line, is_near, by);
  change.Refresh();
  contents.Follow(editor_, undoable, edited);
  if (axis == Axis::X) GrowRowsBeyond(table, overflows, undoable);
  return change.Done();
}

bool TableOperationContext::ResizeColumn(Table& table, int column, Side edge, float by, Undoable undoable,
                                         const Cell* edited) {
  return MoveEdge(table, Axis::X, column, column == 0 && edge == Side::Left, by, undoable, edited);
}

bool TableOperationContext::ResizeRow(Table& table, int row, Side edge, float by, Undoable undoable) {
  return MoveEdge(table, Axis::Y, row, row == 0 && edge == Side::Top, -by, undoable);
}

bool TableOperationContext::GrowRowToContent(Table& table, int row, Undoable undoable) {
  if (row < 0 || row >= table.GetRowCount()) return false;
  const int last = ShownLine::At({table, Axis::Y}, row).end - 1;
  GrowRow(table, last, undoable, [&] { return OverflowOfRow(table, last); });
  return true;
}

TableOperationContext::Overflows TableOperationContext::GetOverflows(Table& table) {
  Overflows overflows;
  for (int row = 0; row >= 0; row = table.NextRowStart(row)) overflows[row] = OverflowOfRow(table, row);
  return overflows;
}

void TableOperationContext::GrowRowsBeyond(Table& table, const Overflows& usual, Undoable undoable) {
  for (const auto& [row, overflow] : usual) {
    if (OverflowOfRow(table, row) < overflow - kTolerance) GrowRowToContent(table, row, undoable);
  }
}

float TableOperationContext::GetOverflow(const Cell& cell) {
  return std::min(cell.GetContentBounds().bottom - cell.GetContentRect().bottom, 0.0f);
}

void TableOperationContext::GrowCellToContent(Table& table, const Cell& cell, Undoable undoable,
                                              float usual) {
  const int row = cell.row, column = cell.column;
  const auto overflow = [&] {
    const TableCellPtr now = table.CellAt(row, column);
    return now ? GetOverflow(*now) - usual : 0;
  };
  if (overflow() >= -kTolerance) return;
  TableChange change(editor_, &table, undoable);
  if (!change) return;
  const TableAxis along(table, Axis::Y);
  const float old_height = along.GetSize(row);
  GrowRow(table, row, undoable, overflow);
  AddGrowth(table, row, along.GetSize(row) - old_height);
  change.Done();
}

void TableOperationContext::ShrinkGrownRow(Table& table, int row, Undoable undoable) {
  if (!table.grid.Has(row, 0)) return;
  constexpr float kLeastHeight = 1;  // where merged cells reach further than the row, others would shrink too
  const float by = std::min({table.grid.At(row, 0).growth, GetRowShrinkLimit(table, row),
                             TableAxis(table, Axis::Y).GetSize(row) - kLeastHeight});
  if (by >= kTolerance) ResizeRow(table, row, Side::Bottom, by, undoable);
}

void TableOperationContext::GrowRow(Table& table, int row, Undoable undoable,
                                    base::FunctionRef<float()> overflow) {
  // A cell that was too low for its paddings has them again after it has grown, and may need a second step.
  for (int i = 0; i < 2; ++i) {
    if (const float over = overflow(); over < -kTolerance)
      ResizeRow(table, row, Side::Bottom, over, undoable);
  }
}

bool TableOperationContext::ResizeByEdge(Table& table, const editors::TableBorderHit& edge, CJXQ_PointF by) {
  const TableCellPtr cell = table.CellAt(edge.first, edge.second);
  if (!cell || edge.direction < 0 || edge.direction >= std::ssize(base::kSides)) return false;
  const Side side = base::kSides[edge.direction];
  const Axis axis = base::AxisOf(side);
  const TableAxis along(table, axis);
  int line = side == along.Far() ? along.Last(*cell) : along.First(*cell);
  const bool is_near = line == 0 && side == along.Near();
  if (side == along.Near() && !is_near) --line;
  float move = axis == Axis::X ? by.x : -by.y;
  if (is_near ? move > 0 : move < 0) {
    const float limit = std::min(std::abs(move), GetShrinkLimit(table, axis, line));
    move = is_near ? limit : -limit;
  }
  if (IsNearZero(move)) return true;
  const bool moved = MoveEdge(table, axis, line, is_near, move, Undoable::Yes);
  editor_.ReportScriptResult(axis == Axis::X ? "SetColWidth" : "SetRowHeight", moved);
  return moved;
}
