// Splits cells of a table.

#include <algorithm>
#include <numeric>

#include "editors/table/cells/merge_cells.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/model/table_axis.h"
#include "editors/table/table_change.h"

using MergeOperator = CJXQPDF_TableCellMergeOperator;
using base::Axis;
using base::Side;

bool MergeOperator::SplitCell(Table* table, Undoable undoable) {
  const Cells cells = editor_.GetSelectedCells(table);
  if (cells.empty() || !editor_.GetSelectionState(*table).all_splittable) return false;
  TableChange change(editor_, table, undoable);
  if (!change) return false;
  Cells units;
  for (const TableCellPtr& cell : cells) {
    const std::vector<int> rows(cell->row_span, 1), columns(cell->column_span, 1);
    for (const TableCellPtr& row : CutCell(*table, cell, Axis::Y, rows, undoable)) {
      const Cells of_row = CutCell(*table, row, Axis::X, columns, undoable);
      units.insert(units.end(), of_row.begin(), of_row.end());
    }
    editor_.lines().GrowRowToContent(*table, cell->row, undoable);
  }
  return change.Done(units);
}

MergeOperator::Cells MergeOperator::CutCell(Table& table, const TableCellPtr& cell, Axis axis,
                                            const std::vector<int>& spans, Undoable undoable) {
  const TableAxis along(table, axis);
  const bool are_valid = std::ranges::all_of(spans, [](int span) { return span > 0; });
  if (!cell || !are_valid || std::accumulate(spans.begin(), spans.end(), 0) != along.Span(*cell)) return {};
  if (spans.size() == 1) return {cell};

  Cells parts;
  table.RemoveCell(*cell);
  int line = along.First(*cell);
  for (const int span : spans) {
    const auto part = std::make_shared<CJXQPDF_TableDataCell>(*cell);
    if (!parts.empty()) {
      part->ClearObjects();
      part->diagonal = editors::Diagonal::None;
    }
    along.Place(*part, line, span);
    table.AddCell(part);
    parts.push_back(part);
    line += span;
    if (parts.size() == spans.size()) break;
    // The new borders have the style of the cell's borders.
    const Side far = along.Far(), near = along.Near();
    for (int i = 0; i < along.Across().Span(*cell); ++i) {
      const int across = along.Across().First(*cell) + i;
      const auto unit = [&](int at) -> base::PerSide<TableBorderSide>& {
        return (axis == Axis::X ? table.grid.At(across, at) : table.grid.At(at, across)).sides;
      };
      unit(line - 1)[far] = cell->sides[far];
      unit(line)[near] = cell->sides[near];
    }
  }
  table.RecomputeGeometry();

  const TableCellPtr& first = parts.front();
  editor_.PlaceCellContent(*first, first->GetContentRect(), undoable);
  if (axis == Axis::X) return parts;
  // A picture may not reach into the next part.
  for (const auto& content : first->GetContents()) {
    const CJXQ_FloatRect rect = content->GetBoundingRect(/*with_owner=*/false);
    CJXQ_FloatRect cut = rect;
    cut.bottom = first->GetRect().bottom;
    if (content->IsTextHandle() || cut.bottom - rect.bottom < editors::kTolerance || cut.IsEmpty()) continue;
    if (IJXQPDF_EditorBase* const editor = editor_.GetManager()->GetEditorOf(content.get()))
      editor->Resize(content.get(), rect, cut, /*bind_to_table=*/false, undoable);
  }
  return parts;
}

std::vector<int> MergeOperator::ComputeCuts(const CJXQPDF_TableDataCell& cell, Axis axis, int first,
                                            int last) {
  const int begin = axis == Axis::X ? cell.column : cell.row;
  const int end = begin + (axis == Axis::X ? cell.column_span : cell.row_span);
  if (end <= first || begin > last) return {};
  const int from = std::max(begin, first), to = std::min(end, last + 1);
  std::vector<int> spans = {from - begin, to - from, end - to};
  std::erase(spans, 0);
  if (spans.size() < 2) spans.clear();
  return spans;
}

TableCellPtr MergeOperator::PrepareCellBlock(Table& table, int row, int column, int row_span, int column_span,
                                             Undoable undoable) {
  const int last_row = row + row_span - 1, last_column = column + column_span - 1;
  const auto cells_in_block = [&] {
    Cells cells;
    table.ForEachCell([&](const TableCellPtr& cell) {
      if (cell->row <= last_row && row <= cell->LastRow() && cell->column <= last_column &&
          column <= cell->LastColumn())
        cells.push_back(cell);
    });
    return cells;
  };
  for (const Axis axis : {Axis::X, Axis::Y}) {
    const int first = axis == Axis::X ? column : row, last = axis == Axis::X ? last_column : last_row;
    for (const TableCellPtr& cell : cells_in_block()) {
      const std::vector<int> cuts = ComputeCuts(*cell, axis, first, last);
      if (cuts.empty()) continue;
      CutCell(table, cell, axis, cuts, undoable);
      // The contents may now be in a part outside of the block.
      editor_.lines().GrowRowToContent(table, cell->row, undoable);
    }
  }
  const Cells cells = cells_in_block();
  return cells.size() == 1 ? cells.front() : JoinCells(table, cells);
}
