/*
 * Finds a cell that can serve as the pattern for an empty column inside a wide cell. Rules between
 * columns anywhere in the table end the search at once. Then the nearest narrower cell with a text
 * is sought in the column at the point, and at last each content of the wide cell must stand in
 * exactly one other column.
 */
#include "editors/table/cells/empty_fields.h"

#include <algorithm>
#include <cstdlib>

namespace editors {
namespace {

bool HasText(const CJXQPDF_TableDataCell& cell) {
  return std::ranges::any_of(
      cell.GetContents(), [](const auto& content) { return content->IsTextHandle() && !content->IsEmpty(); });
}

bool HasRulesBetweenColumns(const CJXQPDF_TableEditHandle& table) {
  bool has_rules = false;
  table.ForEachCell([&](const TableCellPtr& cell) {
    has_rules = has_rules || (cell->column > 0 && cell->sides.left.IsPresent()) ||
                (cell->LastColumn() + 1 < table.GetColumnCount() && cell->sides.right.IsPresent());
  });
  return has_rules;
}

}  // namespace

TableCellPtr FindModelOfEmptyField(const CJXQPDF_TableEditHandle& table, const CJXQPDF_TableDataCell& cell,
                                   CJXQ_PointF point) {
  if (cell.column_span < 2 || !HasText(cell) || HasRulesBetweenColumns(table)) return nullptr;
  TableCellPtr model;
  table.ForEachCell([&](const TableCellPtr& other) {
    const CJXQ_FloatRect& rect = other->GetRect();
    const bool is_in_column = other->column >= cell.column && other->LastColumn() <= cell.LastColumn() &&
                              other->column_span < cell.column_span && point.x > rect.left &&
                              point.x < rect.right;
    if (!is_in_column || !HasText(*other)) return;
    // Only a strictly smaller distance replaces the model, so of two rows equally far away the one
    // visited first stays.
    if (!model || std::abs(other->row - cell.row) < std::abs(model->row - cell.row)) model = other;
  });
  if (!model) return nullptr;
  const auto stands_in = [](const CJXQ_FloatRect& text, const CJXQ_FloatRect& column) {
    return text.left < column.right && column.left < text.right;
  };
  for (const auto& content : cell.GetContents()) {
    const CJXQ_FloatRect text = content->GetBoundingRect(/*with_owner=*/false);
    int columns = 0;
    table.ForEachCell([&](const TableCellPtr& other) {
      columns += other->row == model->row && stands_in(text, other->GetRect());
    });
    // A text from 60 to 130 over columns 50 to 100 and 100 to 200 counts 2 and ends the search.
    if (columns != 1 || stands_in(text, model->GetRect())) return nullptr;
  }
  return model;
}

}  // namespace editors
