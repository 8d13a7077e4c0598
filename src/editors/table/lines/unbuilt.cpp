// Refuses what is not built yet. Each function goes to its own file from here.

#include "editors/table/lines/table_operations.h"

// Returns false and leaves the handle alone, whatever row, side or size is asked for. The
// parameters have no names because nothing reads them. A function that moves to its own file must
// lose its stub here, since two definitions of one member function don't link.
bool TableOperationContext::ResizeRow(CJXQPDF_TableEditHandle&, int, base::Side, float, bool) {
  return false;
}
bool TableOperationContext::ResizeColumn(CJXQPDF_TableEditHandle&, int, base::Side, float, bool) {
  return false;
}
bool TableOperationContext::GrowRowToContent(CJXQPDF_TableEditHandle&, int, bool) { return false; }
bool TableOperationContext::AddRow(CJXQPDF_TableEditHandle&, int, bool) { return false; }
bool TableOperationContext::AddColumn(CJXQPDF_TableEditHandle&, int, bool) { return false; }
bool TableOperationContext::DeleteSelectedRows(CJXQPDF_EditHandle*) { return false; }
bool TableOperationContext::DeleteSelectedColumns(CJXQPDF_EditHandle*) { return false; }
bool TableOperationContext::SetSelectedRowHeight(CJXQPDF_TableEditHandle*, float) { return false; }
bool TableOperationContext::SetSelectedColumnWidth(CJXQPDF_TableEditHandle*, float) { return false; }
bool TableOperationContext::DistributeRowHeights(CJXQPDF_TableEditHandle*) { return false; }
bool TableOperationContext::DistributeColumnWidths(CJXQPDF_TableEditHandle*) { return false; }
// An empty optional rather than 0, so that a caller can tell "no height" from a number.
std::optional<float> TableOperationContext::GetSelectedRowHeight(CJXQPDF_EditHandle*) const { return {}; }
std::optional<float> TableOperationContext::GetSelectedColumnWidth(CJXQPDF_EditHandle*) const { return {}; }

// Neither the page nor the point is looked at, so a refused call leaves no half-made table behind.
bool CJXQPDF_TableEditor::InsertTable(CPDFSDK_ViewPage*, CJXQ_PointF, int, int, float, float) {
  return false;
}
bool CJXQPDF_TableEditor::ClearTableContent(Table*, bool) { return false; }
bool CJXQPDF_TableEditor::ClearTableFormat(Handle*) { return false; }
