#pragma once

#include "editors/table/table_editor.h"

// Cells become one, or several.
class CJXQPDF_TableCellMergeOperator {
 public:
  using Table = CJXQPDF_TableEditHandle;
  using Cells = CJXQPDF_TableEditor::Cells;
  explicit CJXQPDF_TableCellMergeOperator(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  // The working cells, which must fill a rectangle. Their contents follow each other, and texts that then do
  // so become one.
  bool MergeCell(Table* table, bool record);
  // Each of the working cells into the units that it covers. False if one of them covers a single unit.
  bool SplitCell(Table* table, bool record);

  // ---- For those who insert and delete lines, and paste; within a TableChange ----

  // These cells, which fill a rectangle, become one that looks like the upper left one. It has all contents;
  // they are not set anew. Null for fewer than two.
  TableCellPtr JoinCells(Table& table, const Cells& cells);
  // Cuts a cell into parts that lie side by side (X) or below each other (Y) and span so many lines. The
  // first one has the contents, set into it. Empty if the spans don't add up.
  Cells CutCell(Table& table, const TableCellPtr& cell, base::Axis axis, const std::vector<int>& spans,
                bool record);
  // Where to cut it so that no part lies across the ends of these lines. Empty if nothing does.
  static std::vector<int> ComputeCuts(const CJXQPDF_TableDataCell& cell, base::Axis axis, int first,
                                      int last);
  // Makes one cell of a block of the grid. Null if no cell lies in it, or if they can't be joined.
  TableCellPtr PrepareCellBlock(Table& table, int row, int column, int row_span, int column_span,
                                bool record);

 private:
  TableCellPtr MergeCells(Table& table, const Cells& cells, bool record);
  void JoinCellTexts(Table& table, CJXQPDF_TableDataCell& cell, bool record);

  CJXQPDF_TableEditor& editor_;
};
