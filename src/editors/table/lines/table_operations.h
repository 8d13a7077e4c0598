#pragma once

#include <optional>

#include "editors/table/table_editor.h"

// Rows and columns: inserting, deleting, sizes.
class TableOperationContext {
 public:
  explicit TableOperationContext(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  bool DeleteSelectedRows(CJXQPDF_EditHandle* handle);
  bool DeleteSelectedColumns(CJXQPDF_EditHandle* handle);
  bool SetSelectedRowHeight(CJXQPDF_TableEditHandle* table, float height);
  bool SetSelectedColumnWidth(CJXQPDF_TableEditHandle* table, float width);
  bool DistributeRowHeights(CJXQPDF_TableEditHandle* table);
  bool DistributeColumnWidths(CJXQPDF_TableEditHandle* table);
  std::optional<float> GetSelectedRowHeight(CJXQPDF_EditHandle* handle) const;
  std::optional<float> GetSelectedColumnWidth(CJXQPDF_EditHandle* handle) const;

 private:
  CJXQPDF_TableEditor& editor_;
};
