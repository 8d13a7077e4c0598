// Scales all rows or columns of a table, as far as their contents allow.

#include <algorithm>

#include "editors/manager/grips.h"
#include "editors/table/lines/edge_moves.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_change.h"

using base::Axis;
using editors::IsNearZero;
using editors::kTolerance;
using editors::ShownLine;

namespace {

// Collects how much each line shrinks, and by how much more it could.
class Reduction {
 public:
  // Asked for 15 with a limit of 10, a line gives 10 and passes on an excess of 5; asked for 4, it
  // gives 4 and keeps 6 to spare. A negative amount stays negative, and so makes the line larger.
  void Ask(int line, float amount, float limit) {
    taken_[line] = std::min(amount, limit);
    spare_[line] = std::max(limit - amount, 0.0f);
    excess_ += std::max(amount - limit, 0.0f);
  }
  // Empties `taken_`, so that a later TakeExcess returns only what comes on top. Called the other
  // way round, the first call would return both together.
  std::map<int, float> TakeAsked() { return std::exchange(taken_, {}); }
  // Distributes what some lines could not shrink over the others.
  std::map<int, float> TakeExcess() {
    float total = 0;
    for (const auto& [line, room] : spare_) total += room;
    // Limited to the spare room of all lines; if that is too little, the table shrinks less than
    // asked.
    editors::DistributeReduction(std::min(excess_, total), spare_, taken_);
    return TakeAsked();
  }

 private:
  std::map<int, float> taken_, spare_;
  float excess_ = 0;
};

std::vector<ShownLine> ShownLines(const TableAxis& along) {
  std::vector<ShownLine> lines;
  for (int line = 0; line < along.Count(); line = lines.back().end)
    lines.push_back(ShownLine::At(along, line));
  return lines;
}

}  // namespace

// The keys are the first grid lines of shown lines, and a positive amount makes a line larger.
// Edges move first, then contents, and last come the rows that have become too low.
bool TableOperationContext::ChangeSizes(const TableAxis& along, std::map<int, float> changes,
                                        Undoable undoable) {
  std::erase_if(changes, [](const auto& change) { return IsNearZero(change.second); });
  if (changes.empty()) return false;
  Table& table = along.table();
  TableChange change(editor_, &table, undoable);
  if (!change) return false;
  // Both have to be taken before an edge moves, since they record where the contents stood and how
  // far they reached below their rows.
  const editors::CellFollower contents(table);
  const Overflows overflows = GetOverflows(table);
  std::set<int> low_rows;  // that may be too low for their contents now
  for (const auto& [line, by] : changes) {
    // A shown line may consist of several grid lines; its far edge is that of the last one.
    editors::MoveGridEdge(along, ShownLine::At(along, line).end - 1, /*is_near=*/false, by);
    if (by > 0 || along.IsColumns()) continue;
    // A merged cell may reach further down.
    table.ForEachCell([&, row = line](const TableCellPtr& cell) {
      if (along.Covers(*cell, row)) low_rows.insert(cell->LastRow());
    });
  }
  change.Refresh();
  contents.Follow(editor_, undoable);
  for (const int row : low_rows) GrowRowToContent(table, row, undoable);
  // Texts may have more lines in columns of another width. What reached below its row before may
  // go on doing so.
  if (along.IsColumns()) GrowRowsBeyond(table, overflows, undoable);
  return change.Done();
}

// Growing needs no limits, but shrinking does. At a factor of 0.8, two columns of 100 are asked
// for 20 each; if the first can give only 10, the second gives 30, as far as its limit allows.
bool TableOperationContext::ScaleColumnWidths(Table& table, float factor, Undoable undoable) {
  const TableAxis along(table, Axis::X);
  std::map<int, float> changes;
  Reduction reduction;
  for (const ShownLine& column : ShownLines(along)) {
    const float by = column.SizeIn(along) * (factor - 1);
    if (factor - 1 >= kTolerance) {
      changes[column.first] = by;
    } else {
      reduction.Ask(column.first, -by, GetColumnShrinkLimit(table, column.first));
    }
  }
  // Both parts are added up per column, so that the edges move only once.
  for (const auto& [column, by] : reduction.TakeAsked()) changes[column] -= by;
  for (const auto& [column, by] : reduction.TakeExcess()) changes[column] -= by;
  return ChangeSizes(along, changes, undoable);
}

// Unlike columns, rows shrink in two steps, because the first one may change how much room the
// contents need.
bool TableOperationContext::ScaleRowHeights(Table& table, const std::map<int, float>& old_heights,
                                            float factor, Undoable undoable) {
  const TableAxis along(table, Axis::Y);
  // Negative if the contents reach below the row.
  const auto room_below = [&](const ShownLine& row) {
    return table.RowContentBottom(row.first) - table.grid.ys[row.end];
  };
  std::map<int, float> changes;
  Reduction reduction;
  for (const ShownLine& row : ShownLines(along)) {
    const float height = row.SizeIn(along), room = room_below(row);
    if (factor - 1 >= kTolerance) {
      const auto old = old_heights.find(row.first);
      // Scales the height from before the columns changed, but adds at least what the contents
      // lack: 20 at a factor of 1.5 grows by 10, or by 14 if they reach 14 below the row.
      changes[row.first] = std::max((old == old_heights.end() ? height : old->second) * (factor - 1), -room);
    } else {
      // With contents below the row the room is negative, and the row grows by that much instead
      // of shrinking.
      reduction.Ask(row.first, std::min(height * (1 - factor), room), GetRowShrinkLimit(table, row.first));
    }
  }
  if (factor - 1 >= kTolerance) return ChangeSizes(along, changes, undoable);

  // Encloses both calls of ChangeSizes below, each of which makes a change of its own.
  TableChange change(editor_, &table, undoable);
  if (!change) return false;
  for (const auto& [row, by] : reduction.TakeAsked()) changes[row] = -by;
  ChangeSizes(along, changes, undoable);
  // The contents have been arranged again, and may need more space now.
  changes.clear();
  // The spare room was measured before the first step, so each share is checked against a new
  // limit.
  for (const auto& [row, by] : reduction.TakeExcess())
    changes[row] = -std::min(by, GetRowShrinkLimit(table, row));
  ChangeSizes(along, changes, undoable);
  return change.Done();
}
