#pragma once

#include <optional>

#include "editors/table/table_editor.h"

// Shows and hides the borders of the selected cells; see CJXQPDF_TableEditor::GetSelectedCells.
class CJXQPDF_TableBorderOperator {
 public:
  explicit CJXQPDF_TableBorderOperator(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  bool SetBorders(CJXQPDF_TableEditHandle* table, int kind);
  std::optional<int> GetSelectionBorderMask(const CJXQPDF_TableEditHandle& table) const;

 private:
  CJXQPDF_TableEditor& editor_;
};
