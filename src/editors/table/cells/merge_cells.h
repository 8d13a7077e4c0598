#pragma once

#include "editors/table/table_editor.h"

// Merges and splits cells.
class CJXQPDF_TableCellMergeOperator {
 public:
  using Table = CJXQPDF_TableEditHandle;
  using Undoable = editors::Undoable;
  using Cells = CJXQPDF_TableEditor::Cells;
  explicit CJXQPDF_TableCellMergeOperator(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  // Merges the selected cells, which must form a rectangle. Adjacent texts in the new cell become one.
  bool MergeCell(Table* table, Undoable undoable);
  // Splits each selected cell into the units that it covers. Returns false if one of them covers only one.
  bool SplitCell(Table* table, Undoable undoable);

  // ---- For inserting, deleting and pasting. These must be called within a TableChange. ----

  // Merges cells that form a rectangle into one with the format of the upper left cell. It has all contents,
  // which are not arranged again. Returns null for fewer than two cells.
  TableCellPtr JoinCells(Table& table, const Cells& cells);
  // Splits a cell into parts that lie side by side (X) or below each other (Y) and have these spans. The
  // first part gets the contents. Returns nothing if the spans don't add up to that of the cell.
  Cells CutCell(Table& table, const TableCellPtr& cell, base::Axis axis, const std::vector<int>& spans,
                Undoable undoable);
  // Returns the spans of the parts into which a cell must be split so that none crosses the first or last of
  // these lines. Empty if the cell crosses neither.
  static std::vector<int> ComputeCuts(const CJXQPDF_TableDataCell& cell, base::Axis axis, int first,
                                      int last);
  // Makes one cell of a block of the grid, whose contents are about to be replaced: they are not arranged
  // again. Returns null if no cell lies in it, or if the cells can't be merged.
  TableCellPtr PrepareCellBlock(Table& table, int row, int column, int row_span, int column_span,
                                Undoable undoable);

 private:
  TableCellPtr MergeCells(Table& table, const Cells& cells, Undoable undoable);
  void JoinCellTexts(Table& table, CJXQPDF_TableDataCell& cell, Undoable undoable);

  CJXQPDF_TableEditor& editor_;
};
