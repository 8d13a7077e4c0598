#pragma once

// Rows and columns of a table: how large they are, new ones, and those that go.
//
// What holds for both is written once, along an axis; see TableAxis. There the far edge of a line is its
// right or its lower one, and sizes are positive.

#include <map>
#include <optional>
#include <set>
#include <vector>

#include "editors/table/model/table_axis.h"
#include "editors/table/table_editor.h"

namespace editors {

// Takes an amount away from lines that have so much room each: evenly, and where there is little room first.
// What a line gives is added to `taken`, and leaves its room.
void DistributeReduction(float amount, std::map<int, float>& room, std::map<int, float>& taken);

}  // namespace editors

class TableOperationContext {
 public:
  using Table = CJXQPDF_TableEditHandle;
  using Cell = CJXQPDF_TableDataCell;
  explicit TableOperationContext(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  // ---- Edges; edge_moves.cpp ----
  // Moves an edge of a row or column, and with it what lies beyond: to the right or up for positive, to the
  // left or down for negative amounts. All but the table's own left and top edge belong to the line before
  // them. Lines that the edge would pass share what is left. Contents follow their cells.
  bool ResizeRow(Table& table, int row, base::Side edge, float by, bool record);
  bool ResizeColumn(Table& table, int column, base::Side edge, float by, bool record);
  // The user has dragged the border of a cell, which moves as far as its contents let it.
  bool ResizeByEdge(Table& table, const editors::TableBorderHit& edge, CJXQ_PointF by);
  // If the contents of its cells reach below it.
  bool GrowRowToContent(Table& table, int row, bool record);
  // So that the contents of this cell keep their distance from its border. Its first row grows.
  void GrowCellToContent(Table& table, const Cell& cell, bool record);

  // ---- By how much a line can shrink before something no longer fits; size_limits.cpp ----
  float GetColumnShrinkLimit(const Table& table, int column) const;
  float GetRowShrinkLimit(const Table& table, int row) const;
  float GetTotalColumnSlack(Table& table) const;
  // With its lines as they are now.
  static float GetCellContentWidth(const Cell& cell);

  // ---- The selected lines, or that of the edited text; line_sizes.cpp ----
  bool SetSelectedRowHeight(Table* table, float height) { return SetSize(table, base::Axis::Y, height); }
  bool SetSelectedColumnWidth(Table* table, float width) { return SetSize(table, base::Axis::X, width); }
  // They become equally large, as far as their contents let them.
  bool DistributeRowHeights(Table* table) { return Distribute(table, base::Axis::Y); }
  bool DistributeColumnWidths(Table* table) { return Distribute(table, base::Axis::X); }
  // The smallest; -1 if none is selected.
  std::optional<float> GetSelectedRowHeight(CJXQPDF_EditHandle* handle) const {
    return GetSize(handle, base::Axis::Y);
  }
  std::optional<float> GetSelectedColumnWidth(CJXQPDF_EditHandle* handle) const {
    return GetSize(handle, base::Axis::X);
  }

  // ---- All lines of a table; table_scaling.cpp ----
  // Less than asked if the contents leave no room.
  bool ScaleColumnWidths(Table& table, float factor, bool record);
  // The heights are those from which the rows start: their widths may have changed in the meantime.
  bool ScaleRowHeights(Table& table, const std::map<int, float>& old_heights, float factor, bool record);

  // ---- New lines look like the one beside them; insert_lines.cpp ----
  bool AddRow(Table& table, int row, bool before) { return AddLine(table, base::Axis::Y, row, before); }
  // The table stays on its page if its columns have room to give.
  bool AddColumn(Table& table, int column, bool before) {
    return AddLine(table, base::Axis::X, column, before);
  }

  // ---- Deleting; delete_lines.cpp. Without any lines left the table goes. ----
  bool DeleteSelectedRows(CJXQPDF_EditHandle* handle) { return DeleteSelected(handle, base::Axis::Y); }
  bool DeleteSelectedColumns(CJXQPDF_EditHandle* handle) { return DeleteSelected(handle, base::Axis::X); }
  bool DeleteLines(Table& table, base::Axis axis, const std::set<int>& lines, bool record);

 private:
  // `overflow`: how far something reaches below the row, as a negative number.
  void GrowRow(Table& table, int row, bool record, base::FunctionRef<float()> overflow);
  bool MoveEdge(Table& table, base::Axis axis, int line, bool is_near, float by, bool record);
  // By which the far edge of each of these lines moves. False if all stay as they are.
  bool ChangeSizes(const TableAxis& along, std::map<int, float> changes, bool record);
  float GetShrinkLimit(const Table& table, base::Axis axis, int line) const {
    return axis == base::Axis::X ? GetColumnShrinkLimit(table, line) : GetRowShrinkLimit(table, line);
  }

  struct SizeTarget {
    Table* table = nullptr;
    std::set<int> lines;  // each the first of those that look like one
    bool is_text = false;
  };
  std::optional<SizeTarget> FindSizeTarget(CJXQPDF_EditHandle* handle, base::Axis axis) const;
  bool SetSize(Table* table, base::Axis axis, float size);
  bool Distribute(Table* table, base::Axis axis);
  std::optional<float> GetSize(CJXQPDF_EditHandle* handle, base::Axis axis) const;

  bool AddLine(Table& table, base::Axis axis, int line, bool before);
  void KeepOnPage(Table& table, const CJXQ_FloatRect& old_rect, bool record);

  bool DeleteSelected(CJXQPDF_EditHandle* handle, base::Axis axis);

  CJXQPDF_TableEditor& editor_;
};
