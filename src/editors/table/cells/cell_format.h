#pragma once

#include <optional>

#include "editors/table/table_editor.h"

// Alignment and paddings of the working cells.
class CJXQPDF_TableCellFormatOperator {
 public:
  using Cell = CJXQPDF_TableDataCell;
  using Padding = base::PerSide<float>;
  explicit CJXQPDF_TableCellFormatOperator(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  // One bit of editors::cell_alignment, or a horizontal and a vertical one. Others change nothing.
  bool SetTableCellAlignment(CJXQPDF_TableEditHandle* table, int alignment);
  std::optional<int> GetSelectionAlignment(CJXQPDF_EditHandle* handle) const;
  // What can be done to any cell, within a TableChange. The contents lie side by side as before.
  void AlignCellHorizontally(Cell& cell, int alignment, bool record);
  void AlignCellVertically(Cell& cell, int alignment, bool record);
  // Where a text may break its lines: it may use all of the width that its cell has on the side to which its
  // paragraphs run.
  CJXQ_FloatRect GetTextPlacementRect(const CJXQPDF_TableEditHandle& table, CJXQPDF_EditHandle& text) const;

  // Negative ones stay as they are. Columns and rows grow if the contents no longer fit.
  bool SetTableCellPadding(CJXQPDF_TableEditHandle* table, const Padding& padding);
  std::optional<Padding> GetSelectionPadding(CJXQPDF_EditHandle* handle) const;

 private:
  void SetCellPadding(CJXQPDF_TableEditHandle& table, Cell& cell, const Padding& padding, bool record);

  CJXQPDF_TableEditor& editor_;
};
