#pragma once

#include "editors/table/table_editor.h"
#include "editors/table/texts/aggregates.h"

// Calculates sums, averages, largest and smallest numbers of the selected cells. The results for rows are
// written into the column after the selection, those for columns into the row below it.
class CJXQPDF_TableCellCalcOperator {
 public:
  explicit CJXQPDF_TableCellCalcOperator(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  // `kind` 1 is the sum of each row, 2 that of each column; 3 and 4 are the average, 5 and 6 the largest
  // number, 7 and 8 the smallest. A column or row is inserted for the results if the next one is not empty.
  bool CalculateCells(CJXQPDF_TableEditHandle* table, int kind);

 private:
  struct CellNumbers {
    editors::NumberTexts numbers;
    int cell_count = 0;  // cells with numbers
    bool have_decimal_commas = false;
  };
  CellNumbers CollectCellNumbers(const CJXQPDF_TableEditor::Cells& cells) const;
  bool SetCellText(CJXQPDF_TableEditHandle& table, CJXQPDF_TableDataCell& cell, std::string_view text);

  CJXQPDF_TableEditor& editor_;
};
