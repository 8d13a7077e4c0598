#include "editors/table/cells/merge_cells.h"

#include <algorithm>

#include "editors/table/cells/cell_format.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_change.h"
#include "editors/text/text_editor.h"
#include "editors/text/text_undo.h"

using MergeOperator = CJXQPDF_TableCellMergeOperator;
using base::Side;

bool MergeOperator::MergeCell(Table* table, Undoable undoable) {
  const Cells cells = editor_.GetSelectedCells(table);
  if (cells.size() < 2 || !table->IsSelectionRectangular()) return false;
  TableChange change(editor_, table, undoable);
  if (!change) return false;
  const TableCellPtr merged = MergeCells(*table, cells, undoable);
  return merged && change.Done({merged});
}

TableCellPtr MergeOperator::JoinCells(Table& table, const Cells& cells) {
  if (cells.size() < 2) return nullptr;
  int row = cells[0]->row, column = cells[0]->column, last_row = row, last_column = column, units = 0;
  for (const TableCellPtr& cell : cells) {
    row = std::min(row, cell->row);
    column = std::min(column, cell->column);
    last_row = std::max(last_row, cell->LastRow());
    last_column = std::max(last_column, cell->LastColumn());
    units += cell->row_span * cell->column_span;
  }
  const TableCellPtr first = table.CellAt(row, column);
  if (!first || units != (last_row - row + 1) * (last_column - column + 1)) return nullptr;

  const auto joined = std::make_shared<CJXQPDF_TableDataCell>(*first);
  joined->ClearObjects();
  joined->row_span = last_row - row + 1;
  joined->column_span = last_column - column + 1;
  for (const TableCellPtr& cell : cells) {
    joined->contents.insert(joined->contents.end(), cell->contents.begin(), cell->contents.end());
    table.RemoveCell(*cell);
  }
  table.AddCell(joined);
  // There are no borders within a cell.
  for (int i = row; i <= last_row; ++i) {
    for (int j = column; j <= last_column && table.grid.Has(i, j); ++j) {
      base::PerSide<TableBorderSide>& sides = table.grid.At(i, j).sides;
      if (i > row) sides.top.shown = false;
      if (i < last_row) sides.bottom.shown = false;
      if (j > column) sides.left.shown = false;
      if (j < last_column) sides.right.shown = false;
    }
  }
  table.RecomputeGeometry();
  return joined;
}

TableCellPtr MergeOperator::MergeCells(Table& table, const Cells& cells, Undoable undoable) {
  const TableCellPtr merged = JoinCells(table, cells);
  if (!merged) return nullptr;
  // Texts can only be merged after they have been arranged below each other.
  editor_.PlaceCellContent(*merged, merged->GetContentRect(), undoable, /*keep_order=*/true);
  JoinCellTexts(table, *merged, undoable);
  editor_.format().AlignCellHorizontally(*merged, merged->GetHorizontalAlignment(), undoable);
  editor_.PlaceCellContent(*merged, merged->GetContentRect(), undoable, /*keep_order=*/true);
  editor_.lines().GrowCellToContent(table, *merged, undoable);
  return merged;
}

void MergeOperator::JoinCellTexts(Table& table, CJXQPDF_TableDataCell& cell, Undoable undoable) {
  std::vector<CJXQPDF_TableDataCell::Handles> runs(1);
  for (const auto& content : cell.GetContents()) {
    if (content->IsTextHandle()) {
      runs.back().push_back(content);
    } else if (!runs.back().empty()) {
      runs.emplace_back();
    }
  }
  for (const CJXQPDF_TableDataCell::Handles& run : runs) {
    std::shared_ptr<CJXQPDF_EditHandle> whole;
    CJXQPDF_TextEditor* const text_editor = run.empty() ? nullptr : editor_.GetTextEditor(run.front().get());
    if (run.size() < 2 || !text_editor ||
        text_editor->MergeTextBlocks(run, /*keep_order=*/true, whole) !=
            CJXQPDF_TextEditor::MergeResult::Merged)
      continue;
    editor_.AddContent(table, cell, *whole);
    // The merged text takes the place of the first one.
    const auto place = std::ranges::find_if(
        cell.contents, [&](const auto& content) { return content.lock() == run.front(); });
    std::rotate(place, cell.contents.end() - 1, cell.contents.end());
    if (undoable == Undoable::No) continue;
    editor_.RecordUndo(
        table.page,
        std::make_unique<CJXQPDF_TextMergeSplitRedoUndo>(
            *text_editor, *whole, std::vector<std::weak_ptr<CJXQPDF_EditHandle>>(run.begin(), run.end()),
            /*merged=*/true),
        whole->kind);
  }
}
