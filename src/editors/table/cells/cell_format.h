#pragma once

#include <optional>

#include "editors/table/table_editor.h"

// Sets the alignment and the paddings of the selected cells.
class CJXQPDF_TableCellFormatOperator {
 public:
  using Cell = CJXQPDF_TableDataCell;
  using Undoable = editors::Undoable;
  using Padding = base::PerSide<float>;
  explicit CJXQPDF_TableCellFormatOperator(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  // `alignment` has a horizontal bit of editors::cell_alignment, a vertical one, or both. Other values change
  // nothing.
  bool SetTableCellAlignment(CJXQPDF_TableEditHandle* table, int alignment);
  std::optional<int> GetSelectionAlignment(CJXQPDF_EditHandle* handle) const;
  // These work on any cell, and must be called within a TableChange. The contents keep their places to each
  // other.
  void AlignCellHorizontally(Cell& cell, int alignment, Undoable undoable);
  void AlignCellVertically(Cell& cell, int alignment, Undoable undoable);
  // Returns the rectangle in which the lines of a text are broken. It reaches to the border of the cell on
  // the side towards which the paragraphs run.
  CJXQ_FloatRect GetTextPlacementRect(const CJXQPDF_TableEditHandle& table, CJXQPDF_EditHandle& text) const;

  // Negative values leave a padding as it is. Columns and rows grow if the contents no longer fit.
  bool SetTableCellPadding(CJXQPDF_TableEditHandle* table, const Padding& padding);
  std::optional<Padding> GetSelectionPadding(CJXQPDF_EditHandle* handle) const;

 private:
  void SetCellPadding(CJXQPDF_TableEditHandle& table, Cell& cell, const Padding& padding, Undoable undoable);

  CJXQPDF_TableEditor& editor_;
};
