#pragma once

// Every change of a table is made within a TableChange, which updates the page and records the undo item:
//
//   bool CJXQPDF_TableCellMergeOperator::MergeCell(CJXQPDF_TableEditHandle* table, Undoable undoable) {
//     if (!table || !table->IsSelectionRectangular()) return false;
//     TableChange change(editor_, table, undoable);
//     if (!change) return false;       // the page is turned, and the host has been told
//     ... cells, table->grid ...       // Done updates the objects of the page
//     return change.Done({merged});    // selects the new cell
//   }
//
// Nested changes are one undo step. Without a call of Done the table is restored.

#include <memory>
#include <vector>

#include "editors/table/table_undo.h"

class TableChange {
 public:
  using Cells = std::vector<TableCellPtr>;
  using Undoable = editors::Undoable;

  // The table may be null.
  TableChange(CJXQPDF_TableEditor& editor, CJXQPDF_TableEditHandle* table, Undoable undoable = Undoable::Yes);
  TableChange(const TableChange&) = delete;
  TableChange& operator=(const TableChange&) = delete;
  ~TableChange();

  explicit operator bool() const { return table_ != nullptr; }
  // Operations on the contents of cells are given this, since they record their own undo items.
  Undoable GetUndoable() const { return undoable_; }

  // Updates the rectangles of cells after a change of the grid, if the next step needs them.
  void Refresh();
  // Lets the table leave the page, where somebody drags it.
  void KeepSize() { keeps_size_ = true; }
  // Ends the change. Contents that are in no cell any more are removed from the page. Returns false if a
  // command was taken back: it would have pushed rows or texts off the page.
  bool Done();
  // Selects these cells as well.
  bool Done(const Cells& selected);

 private:
  using Contents = CJXQPDF_TableChangeRedoUndo::Contents;
  bool PushesTableOffPage() const;
  bool Close();  // returns what Done does

  CJXQPDF_TableEditor& editor_;
  CJXQPDF_TableEditHandle* table_ = nullptr;
  const Undoable undoable_;
  bool is_outermost_ = false, is_done_ = false, has_pushed_ = false, keeps_size_ = false;
  editors::TableState before_;
  editors::CellPlaces old_places_;
  CJXQ_FloatRect old_rect_;
  float old_right_ = 0;  // of the contents
};
