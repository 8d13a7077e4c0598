#pragma once

#include <optional>

#include "editors/table/table_editor.h"

// Sets the background colour of the selected cells, which TableDrawing paints.
class CJXQPDF_TableCellBackgroundOperator {
 public:
  explicit CJXQPDF_TableCellBackgroundOperator(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  // -1 removes the colour.
  bool SetTableCellBackgroundColor(CJXQPDF_EditHandle* handle, int color);
  std::optional<int> GetSelectionBackgroundColor(CJXQPDF_EditHandle* handle) const;

 private:
  CJXQPDF_TableEditor& editor_;
};
