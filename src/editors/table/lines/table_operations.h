#pragma once

#include <optional>

#include "editors/table/table_editor.h"

// Rows and columns: inserting, deleting, sizes.
class TableOperationContext {
 public:
  explicit TableOperationContext(CJXQPDF_TableEditor& editor) : editor_(editor) {}

  // Moves an edge of a row or column, and with it what lies beyond: to the right for positive, down for
  // negative amounts.
  bool ResizeRow(CJXQPDF_TableEditHandle& table, int row, base::Side edge, float by, bool record);
  bool ResizeColumn(CJXQPDF_TableEditHandle& table, int column, base::Side edge, float by, bool record);
  // If the contents of its cells reach below it.
  bool GrowRowToContent(CJXQPDF_TableEditHandle& table, int row, bool record);
  bool AddRow(CJXQPDF_TableEditHandle& table, int row, bool before);
  bool AddColumn(CJXQPDF_TableEditHandle& table, int column, bool before);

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
