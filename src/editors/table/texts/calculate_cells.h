#pragma once

#include "editors/table/table_editor.h"

// Sums, averages and the like of the working cells.
class CJXQPDF_TableCellCalcOperator {
 public:
  explicit CJXQPDF_TableCellCalcOperator(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  bool CalculateCells(CJXQPDF_TableEditHandle* table, int kind);

 private:
  CJXQPDF_TableEditor& editor_;
};
