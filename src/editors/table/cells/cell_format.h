#pragma once

#include <optional>

#include "editors/table/table_editor.h"

// Alignment and paddings of the working cells.
class CJXQPDF_TableCellFormatOperator {
 public:
  using Padding = base::PerSide<float>;
  explicit CJXQPDF_TableCellFormatOperator(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  bool SetTableCellAlignment(CJXQPDF_TableEditHandle* table, int alignment);
  std::optional<int> GetSelectionAlignment(CJXQPDF_EditHandle* handle) const;
  bool SetTableCellPadding(CJXQPDF_TableEditHandle* table, const Padding& padding);
  std::optional<Padding> GetSelectionPadding(CJXQPDF_EditHandle* handle) const;

 private:
  CJXQPDF_TableEditor& editor_;
};
