#pragma once

#include <optional>

#include "editors/table/table_editor.h"

// Colours of cells. The table's drawing paints them.
class CJXQPDF_TableCellBackgroundOperator {
 public:
  explicit CJXQPDF_TableCellBackgroundOperator(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  // Of the working cells; -1 for none.
  bool SetTableCellBackgroundColor(CJXQPDF_EditHandle* handle, int colour);
  std::optional<int> GetSelectionBackgroundColor(CJXQPDF_EditHandle* handle) const;

 private:
  CJXQPDF_TableEditor& editor_;
};
