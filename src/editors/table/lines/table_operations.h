#pragma once

// Resizes, inserts and deletes the rows and columns of a table.
//
// The algorithms work on "lines", which are either rows or columns; see TableAxis. The far edge of a line is
// the right edge of a column or the lower edge of a row.

#include <map>
#include <optional>
#include <set>
#include <vector>

#include "editors/table/model/table_axis.h"
#include "editors/table/table_editor.h"

namespace editors {

// Distributes a reduction evenly over lines that can each shrink by `room`. Adds to `taken` what is taken
// from a line, and subtracts it from its room.
void DistributeReduction(float amount, std::map<int, float>& room, std::map<int, float>& taken);

}  // namespace editors

class TableOperationContext {
 public:
  using Table = CJXQPDF_TableEditHandle;
  using Cell = CJXQPDF_TableDataCell;
  using Undoable = editors::Undoable;
  explicit TableOperationContext(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  // ---- Edges; edge_moves.cpp ----
  // Both move an edge of a row or column and all that lies beyond it: to the right or up if `by` is positive,
  // else to the left or down. Each edge belongs to the line before it, except for the left and the top edge
  // of the table. Lines that the edge would pass share the remaining space. Contents move with their cells.
  bool ResizeRow(Table& table, int row, base::Side edge, float by, Undoable undoable);
  // Where only `edited` needs the room, the lines of texts in other cells stay as they are.
  bool ResizeColumn(Table& table, int column, base::Side edge, float by, Undoable undoable,
                    const Cell* edited = nullptr);
  // Moves the border of a cell that the user has dragged, as far as the contents of cells allow.
  bool ResizeByEdge(Table& table, const editors::TableBorderHit& edge, CJXQ_PointF by);
  // Makes a row higher if the contents of its cells reach below it.
  bool GrowRowToContent(Table& table, int row, Undoable undoable);
  // How far contents reach below each row, as negative numbers.
  using Overflows = std::map<int, float>;
  static Overflows GetOverflows(Table& table);
  // Makes rows higher for texts that have more lines in a narrower column, or begin below their padding now.
  // What has always reached below its row, by `usual`, may go on doing so.
  void GrowRowsBeyond(Table& table, const Overflows& usual, Undoable undoable);
  // Returns how far the contents of a cell reach below their place, as a negative number.
  static float GetOverflow(const Cell& cell);
  // Makes the first row of a cell higher if its contents do not fit into it. What they have always reached
  // below their place, `usual`, they may go on to.
  void GrowCellToContent(Table& table, const Cell& cell, Undoable undoable, float usual = 0);
  // Takes back what that has added to a row, as far as the contents no longer need it.
  void ShrinkGrownRow(Table& table, int row, Undoable undoable);

  // ---- By how much rows and columns can shrink before contents no longer fit; size_limits.cpp ----
  float GetColumnShrinkLimit(const Table& table, int column) const;
  float GetRowShrinkLimit(const Table& table, int row) const;
  float GetTotalColumnSlack(Table& table) const;
  // Returns the width of the contents, without breaking lines of text again.
  static float GetCellContentWidth(const Cell& cell);

  // ---- The selected rows and columns, or those of the edited text; line_sizes.cpp ----
  bool SetSelectedRowHeight(Table* table, float height) { return SetSize(table, base::Axis::Y, height); }
  bool SetSelectedColumnWidth(Table* table, float width) { return SetSize(table, base::Axis::X, width); }
  // Make the selected rows or columns equally large, as far as their contents allow.
  bool DistributeRowHeights(Table* table) { return Distribute(table, base::Axis::Y); }
  bool DistributeColumnWidths(Table* table) { return Distribute(table, base::Axis::X); }
  // Return the smallest selected row or column; -1 if none is selected.
  std::optional<float> GetSelectedRowHeight(CJXQPDF_EditHandle* handle) const {
    return GetSize(handle, base::Axis::Y);
  }
  std::optional<float> GetSelectedColumnWidth(CJXQPDF_EditHandle* handle) const {
    return GetSize(handle, base::Axis::X);
  }

  // ---- All lines of a table; table_scaling.cpp ----
  // Shrinks the table less than asked if the contents need the space.
  bool ScaleColumnWidths(Table& table, float factor, Undoable undoable);
  // `old_heights` are the heights before the columns were scaled, which may have changed them.
  bool ScaleRowHeights(Table& table, const std::map<int, float>& old_heights, float factor,
                       Undoable undoable);

  // ---- Inserting; insert_lines.cpp. New rows and columns have the format of the one beside them. ----
  bool AddRow(Table& table, int row, bool before) { return AddLine(table, base::Axis::Y, row, before); }
  // The columns become narrower if the table would leave its page or cover what stands beside it, unless
  // their contents need the space.
  bool AddColumn(Table& table, int column, bool before) {
    return AddLine(table, base::Axis::X, column, before);
  }

  // ---- The room on the page, of a table that had `old_rect` before; room_on_page.cpp ----
  // Returns how far it can reach to the right before it leaves the page or covers what stood beside it.
  float FindRightLimit(const Table& table, const CJXQ_FloatRect& old_rect) const;
  // Returns by how much it reaches too far to the right or down, or would if it grew by so much.
  float FindExcess(const Table& table, base::Axis axis, const CJXQ_FloatRect& old_rect, float by = 0) const;
  // Returns by how much it has to be higher, or can be lower, with columns that are wider by so much.
  float FindGrowth(Table& table, const std::map<int, float>& widenings);
  // Returns by how much the lines give way so that the table gets smaller by so much, as far as their
  // contents leave free space. Some keep their sizes.
  std::map<int, float> DrawCloser(const TableAxis& along, float by, const std::set<int>& kept = {}) const;
  // Does that with a table that has grown too far.
  void KeepOnPage(const TableAxis& along, const CJXQ_FloatRect& old_rect, Undoable undoable) {
    ChangeSizes(along, DrawCloser(along, FindExcess(along.table(), along.axis(), old_rect)), undoable);
  }

  // ---- Deleting; delete_lines.cpp. The table is deleted with its last row or column. ----
  bool DeleteSelectedRows(CJXQPDF_EditHandle* handle) { return DeleteSelected(handle, base::Axis::Y); }
  bool DeleteSelectedColumns(CJXQPDF_EditHandle* handle) { return DeleteSelected(handle, base::Axis::X); }
  bool DeleteLines(Table& table, base::Axis axis, const std::set<int>& lines, Undoable undoable);

 private:
  // `overflow` returns how far something reaches below the row, as a negative number.
  void GrowRow(Table& table, int row, Undoable undoable, base::FunctionRef<float()> overflow);
  bool MoveEdge(Table& table, base::Axis axis, int line, bool is_near, float by, Undoable undoable,
                const Cell* edited = nullptr);
  // Moves the far edges of lines by these amounts. Returns false if there is nothing to change.
  bool ChangeSizes(const TableAxis& along, std::map<int, float> changes, Undoable undoable);
  float GetShrinkLimit(const Table& table, base::Axis axis, int line) const {
    return axis == base::Axis::X ? GetColumnShrinkLimit(table, line) : GetRowShrinkLimit(table, line);
  }

  struct SizeTarget {
    Table* table = nullptr;
    std::set<int> lines;  // the first of each group that the user sees as one line
    bool is_text = false;
  };
  std::optional<SizeTarget> FindSizeTarget(CJXQPDF_EditHandle* handle, base::Axis axis) const;
  bool SetSize(Table* table, base::Axis axis, float size);
  bool Distribute(Table* table, base::Axis axis);
  std::optional<float> GetSize(CJXQPDF_EditHandle* handle, base::Axis axis) const;

  bool AddLine(Table& table, base::Axis axis, int line, bool before);
  void KeepInItsRoom(Table& table, int new_column, const CJXQ_FloatRect& old_rect, Undoable undoable);

  bool DeleteSelected(CJXQPDF_EditHandle* handle, base::Axis axis);

  CJXQPDF_TableEditor& editor_;
};
