// Finds the control of a table under the pointer.

#include <algorithm>

#include "editors/table/table_controls.h"
#include "editors/table/table_editor.h"

using base::Side;
using editors::TableControls;
using editors::TableZone;

bool CJXQPDF_TableEditor::HitMoveArea(Handle* handle, CJXQ_PointF point) {
  const Table* const table = AsTableHandle(handle);
  if (!table) return false;
  const TableControls controls(*table, DrawnScale());
  constexpr TableZone kZones[] = {TableZone::BottomTab,   TableZone::RightTab,       TableZone::RowStart,
                                  TableZone::RowEnd,      TableZone::ColumnStart,    TableZone::ColumnEnd,
                                  TableZone::RowSelector, TableZone::ColumnSelector, TableZone::RowHeader,
                                  TableZone::ColumnHeader};
  return controls && (controls.HitsFrame(point) || controls.HitsResizeGrip(point) ||
                      std::ranges::any_of(
                          kZones, [&](TableZone zone) { return controls.HitZone(point, zone) != nullptr; }) ||
                      controls.HitCellStrip(point));
}

bool CJXQPDF_TableEditor::HitMoveAreaAt(Handle* handle, CJXQ_PointF point) {
  const Table* const table = AsTableHandle(handle);
  return table && TableControls(*table, DrawnScale()).HitsFrame(point);
}

std::optional<int> CJXQPDF_TableEditor::HitGrip(Handle* handle, CJXQ_PointF point) {
  constexpr int kLowerRightCorner = 2;
  const Table* const table = AsTableHandle(handle);
  if (!table || !TableControls(*table, DrawnScale()).HitsResizeGrip(point)) return {};
  return kLowerRightCorner;
}

std::optional<int> CJXQPDF_TableEditor::HitTableZone(Handle* handle, CJXQ_PointF point, TableZone zone) {
  const Table* const table = AsTableHandle(handle);
  const TableCellPtr cell = table ? TableControls(*table, DrawnScale()).HitZone(point, zone) : nullptr;
  if (!cell) return {};
  // A title over all columns stands between the bar and the column that is meant.
  if (zone == TableZone::ColumnHeader) return FindTableLine(handle, point, /*is_row=*/false);
  if (zone == TableZone::RowHeader) return FindTableLine(handle, point, /*is_row=*/true);
  const bool is_selector = zone == TableZone::RowSelector || zone == TableZone::ColumnSelector;
  const bool is_shown_row = zone == TableZone::BottomTab || zone == TableZone::RowStart ||
                            zone == TableZone::RowEnd || zone == TableZone::RowSelector;
  const bool is_row = is_shown_row != (is_selector && TableControls::IsLying(*table));
  return is_row ? cell->row : cell->column;
}

std::optional<int> CJXQPDF_TableEditor::FindTableLine(Handle* handle, CJXQ_PointF point, bool is_row) {
  const Table* const table = AsTableHandle(handle);
  if (table && TableControls::IsLying(*table)) is_row = !is_row;
  const int count = !table ? 0 : is_row ? table->GetRowCount() : table->GetColumnCount();
  if (count == 0) return {};
  int line = 0;
  while (line + 1 < count &&
         (is_row ? point.y < table->grid.ys[line + 1] : point.x > table->grid.xs[line + 1])) {
    ++line;
  }
  return line;
}

std::optional<CJXQPDF_TableEditor::CellPlace> CJXQPDF_TableEditor::HitTableCell(Handle* handle,
                                                                                CJXQ_PointF point) {
  const Table* const table = AsTableHandle(handle);
  const TableCellPtr cell = table ? TableControls(*table, DrawnScale()).HitCellStrip(point) : nullptr;
  if (!cell) return {};
  return CellPlace{cell->row, cell->column};
}

// A border between two cells belongs to the first of them.
std::optional<editors::TableBorderHit> CJXQPDF_TableEditor::HitTableBorder(Handle* handle,
                                                                           CJXQ_PointF point) {
  const Table* const table = AsTableHandle(handle);
  if (!table || editors::IsNearZero(DrawnScale())) return {};
  const float reach = 2 / DrawnScale();
  for (const Table::Row& row : table->rows) {
    for (const TableCellPtr& cell : row) {
      const CJXQ_FloatRect rect = cell->GetRect().Normalized();
      CJXQ_FloatRect around = rect;
      around.Inflate(reach, reach);
      if (!around.ContainsPoint(point.x, point.y)) continue;
      for (const Side side : base::kSides) {
        if ((side == Side::Left && cell->column > 0) || (side == Side::Top && cell->row > 0)) continue;
        const float width = cell->sides[side].width;
        CJXQ_FloatRect band = rect;
        base::EdgeOf(band, base::Opposite(side)) =
            base::EdgeOf(rect, side) + (side == Side::Left || side == Side::Bottom ? width : -width);
        band.Inflate(reach, reach);
        if (!band.ContainsPoint(point.x, point.y)) continue;
        const bool is_upright = base::AxisOf(side) == base::Axis::X;
        return editors::TableBorderHit{.first = cell->row,
                                       .second = cell->column,
                                       .from = is_upright ? rect.bottom : rect.left,
                                       .to = is_upright ? rect.top : rect.right,
                                       .direction = static_cast<int>(side),
                                       .point = point};
      }
    }
  }
  return {};
}
