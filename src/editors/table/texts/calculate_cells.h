#pragma once

#include "editors/table/table_editor.h"
#include "editors/table/texts/aggregates.h"

// Sums, averages and the like of the working cells. Those of rows are written into the column behind the
// selection, those of columns into the row below it.
class CJXQPDF_TableCellCalcOperator {
 public:
  explicit CJXQPDF_TableCellCalcOperator(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  // 1 and 2: the sum of each row and of each column; 3 and 4: the average; 5 and 6: the largest; 7 and 8: the
  // smallest. A column or row is inserted if the next one is not free.
  bool CalculateCells(CJXQPDF_TableEditHandle* table, int kind);

 private:
  struct CellNumbers {
    editors::NumberTexts numbers;
    int cell_count = 0;  // cells with numbers
  };
  CellNumbers CollectCellNumbers(const CJXQPDF_TableEditor::Cells& cells) const;
  bool SetCellText(CJXQPDF_TableEditHandle& table, CJXQPDF_TableDataCell& cell, std::string_view text);

  CJXQPDF_TableEditor& editor_;
};
