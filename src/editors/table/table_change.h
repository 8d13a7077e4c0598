#pragma once

// A change of a table, from preparing it to its undo item:
//
//   bool CJXQPDF_TableCellMergeOperator::MergeCell(CJXQPDF_TableEditHandle* table, bool record) {
//     if (!table || !table->IsSelectionRectangular()) return false;
//     TableChange change(editor_, table, record);
//     if (!change) return false;       // a turned page: the host has been told
//     ... cells, table->grid ...       // no objects of the page: the drawing follows
//     return change.Done({merged});    // selects the new cell
//   }
//
// Changes may lie within each other: all are one step. Without Done the table is as it was.

#include <memory>
#include <vector>

#include "editors/table/table_undo.h"

class TableChange {
 public:
  using Cells = std::vector<TableCellPtr>;

  // The table may be null.
  TableChange(CJXQPDF_TableEditor& editor, CJXQPDF_TableEditHandle* table, bool record = true);
  TableChange(const TableChange&) = delete;
  TableChange& operator=(const TableChange&) = delete;
  ~TableChange();

  explicit operator bool() const { return table_ != nullptr; }
  // What moves or sets contents must be told: those record their own steps.
  bool IsRecorded() const { return record_; }

  // After a change of the grid or of cells, when the next step needs to know where they lie.
  void Refresh();
  // Contents that are in no cell any more leave the page; those that the table has taken in stay with it.
  // Always true.
  bool Done();
  // The same, and selects these cells.
  bool Done(const Cells& selected);

 private:
  using Contents = CJXQPDF_TableChangeRedoUndo::Contents;
  void Close();

  CJXQPDF_TableEditor& editor_;
  CJXQPDF_TableEditHandle* table_ = nullptr;
  const bool record_;
  bool is_outermost_ = false, is_done_ = false;
  editors::TableState before_;
  CJXQ_FloatRect old_rect_;
};
