// Deletes rows and columns of a table.

#include <algorithm>

#include "editors/table/lines/edge_moves.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_change.h"

using base::Axis;

namespace {

// Moves the border of a cell from a deleted line to one that remains.
void MoveBorder(const TableAxis& along, const CJXQPDF_TableDataCell& cell, base::Side side, int from,
                int to) {
  // The grid keeps a record for each place, so the side of a merged cell has to be copied in all
  // lines that it covers across.
  const TableAxis across = along.Across();
  for (int i = across.First(cell); i <= across.Last(cell); ++i)
    along.At(to, i).sides[side] = along.At(from, i).sides[side];
}

// Removes adjacent lines. Returns the cells that reached beyond them, which become smaller and keep their
// contents.
std::vector<TableCellPtr> RemoveRun(const TableAxis& along, int first, int last) {
  CJXQPDF_TableEditHandle& table = along.table();
  const int count = last - first + 1;
  std::vector<TableCellPtr> left, cut;
  table.ForEachCell([&](const TableCellPtr& cell) {
    const int begin = along.First(*cell), end = along.Last(*cell);
    // A cell that lies wholly in the run gets into neither list, and so is gone when the cells are
    // added again below.
    if (begin >= first && end <= last) return;
    left.push_back(cell);
    if (end < first || begin > last) {
      if (begin > last) along.Place(*cell, begin - count, along.Span(*cell));
      return;
    }
    // A cell that starts in the run goes on after it, and one that ends in it began before it, so
    // the line that receives the border exists. A cell that reaches beyond both ends keeps its
    // borders where they are.
    if (begin >= first) {
      MoveBorder(along, *cell, along.Near(), begin, last + 1);
    } else if (end <= last) {
      MoveBorder(along, *cell, along.Far(), end, first - 1);
    }
    const int overlap = std::min(end, last) - std::max(begin, first) + 1;
    along.Place(*cell, std::min(begin, first), along.Span(*cell) - overlap);
    cut.push_back(cell);
  });
  // From the last line down, because each removal moves the later ones. The borders must have been
  // copied by now.
  for (int line = last; line >= first; --line) along.RemoveLine(line);
  table.rows.clear();
  for (const TableCellPtr& cell : left) table.AddCell(cell);
  return cut;
}

}  // namespace

bool TableOperationContext::DeleteSelected(CJXQPDF_EditHandle* handle, Axis axis) {
  Table* const table = CJXQPDF_TableEditor::AsTableHandle(handle);
  if (!table) return false;
  TableCellSelection selected;
  for (const TableCellPtr& cell : editor_.GetSelectedCells(table)) selected.AddUnique(*cell);
  // Goes by lines and not by cells, so a merged cell in the selection need not take all its lines
  // with it.
  const TableCellSelection::Lines lines = selected.CollectLinesToChange();
  if (!DeleteLines(*table, axis, axis == Axis::X ? lines.columns : lines.rows, Undoable::Yes)) return false;
  if (!table->IsRemoved()) editor_.NotifyChanged(table);
  return true;
}

bool TableOperationContext::DeleteLines(Table& table, Axis axis, const std::set<int>& lines,
                                        Undoable undoable) {
  const TableAxis along(table, axis);
  if (lines.empty() || *lines.begin() < 0 || *lines.rbegin() >= along.Count()) return false;
  // A table without lines cannot remain, so the whole of it goes. That is why DeleteSelected looks
  // at IsRemoved before it notifies.
  if (std::ssize(lines) == along.Count()) return editor_.Delete(&table, /*mark=*/false, undoable);
  TableChange change(editor_, &table, undoable);
  if (!change) return false;
  // Both must see the old grid: the rectangles to find out how far cells move, the overflows to
  // tell new ones from those that were there before.
  const editors::CellFollower contents(table);
  const Overflows overflows = GetOverflows(table);
  std::vector<TableCellPtr> cut;
  // Joins neighbours to runs, from the back: {1, 2, 4} gives 4 to 4 and then 1 to 2, whose numbers
  // the first removal has not changed.
  for (auto line = lines.rbegin(); line != lines.rend();) {
    const int last = *line;
    int first = last;
    while (++line != lines.rend() && *line == first - 1) first = *line;
    const std::vector<TableCellPtr> cells = RemoveRun(along, first, last);
    cut.insert(cut.end(), cells.begin(), cells.end());
  }
  change.Refresh();
  contents.Follow(editor_, undoable);
  if (axis == Axis::X) GrowRowsBeyond(table, overflows, undoable);
  for (const TableCellPtr& cell : cut) {
    if (axis == Axis::Y && table.CellAt(cell->row, cell->column) == cell)
      GrowRowToContent(table, cell->LastRow(), undoable);
  }
  return change.Done({});
}
