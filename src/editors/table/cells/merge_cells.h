#pragma once

#include "editors/table/table_editor.h"

class CJXQPDF_TableCellMergeOperator {
 public:
  explicit CJXQPDF_TableCellMergeOperator(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  bool MergeCell(CJXQPDF_TableEditHandle* table, bool record);
  bool SplitCell(CJXQPDF_TableEditHandle* table, bool record);

 private:
  CJXQPDF_TableEditor& editor_;
};
