/*
 * Tells which control of a table lies under a point. Rectangles from TableGrips are compared with
 * the point on the page, while sides and order are judged after ToShown, so that they fit the page
 * as it is turned. Two styles exclude each other: tabs and header bars without markers, insert
 * markers and selectors with them; HitZone returns null for a zone of the other style. The table
 * is held by reference and its grips are computed once, so an object serves only while the table
 * keeps its place and size.
 */
#include "editors/table/table_controls.h"

#include <algorithm>

#include "services/engine_context.h"

using base::Side;

namespace editors {
namespace {

constexpr TableZone kMarkerZones[] = {TableZone::RowStart,    TableZone::RowEnd,
                                      TableZone::ColumnStart, TableZone::ColumnEnd,
                                      TableZone::RowSelector, TableZone::ColumnSelector};

bool Holds(const CJXQ_FloatRect& rect, CJXQ_PointF point) {
  return !rect.IsEmpty() && rect.ContainsPoint(point.x, point.y);
}

// Without an engine context on this thread, the tabs are used.
bool ApplicationWantsMarkers() {
  const CJXQ_EngineContext* const context = GetThreadEngineContext();
  return context && context->Options().table_editor_switch;
}

}  // namespace

TableControls::TableControls(const CJXQPDF_TableEditHandle& table, float scale)
    : table_(table),
      scale_(scale),
      has_markers_(ApplicationWantsMarkers()),
      grips_(table.GetObjectRect(), scale, table.GetRotation()) {}

TableCellPtr TableControls::FindCell(auto is_wanted) const {
  for (const CJXQPDF_TableEditHandle::Row& row : table_.rows) {
    const auto found = std::ranges::find_if(row, [&](const TableCellPtr& cell) { return is_wanted(*cell); });
    if (found != row.end()) return *found;
  }
  return nullptr;
}

bool TableControls::HitsResizeGrip(CJXQ_PointF point) const {
  return grips_ && Holds(grips_.ResizeGrip(has_markers_), point);
}

bool TableControls::HitsFrame(CJXQ_PointF point) const {
  if (!grips_) return false;
  if (Holds(grips_.MoveGrip(has_markers_), point)) return true;
  // A band around the table that leaves its outline free, to be dragged.
  const float free = 2 / scale_, band = std::min(18 / scale_, 5.0f) / 2;
  // At scale 1 the frame runs from 2 to 4.5 outside the table, and at scale 8 from 0.25 to 1.375.
  // The cap of 5 keeps the band narrow where the page is drawn small.
  CJXQ_FloatRect inner = table_.GetObjectRect(), outer = inner;
  inner.Inflate(free, free);
  outer.Inflate(free + band, free + band);
  // Controls that overlap the band win over it, so the same point is not both frame and control.
  if (!Holds(outer, point) || Holds(inner, point) || HitsResizeGrip(point)) return false;
  if (!has_markers_) return !HitZone(point, TableZone::BottomTab) && !HitZone(point, TableZone::RightTab);
  return std::ranges::none_of(kMarkerZones, [&](TableZone zone) { return HitZone(point, zone) != nullptr; });
}

// A point above the table in ColumnEnd gives {Right, Top}, and one left of it in RowStart gives
// {Top, Left}. Whatever is not left of the table counts as right of it, even a point within, so
// the result has a meaning only near a marker.
TableControls::Marker TableControls::MarkerAt(CJXQ_PointF point, TableZone zone) const {
  const CJXQ_PointF shown = grips_.ToShown(point);
  const bool is_row = zone == TableZone::RowStart || zone == TableZone::RowEnd;
  const Side before = is_row ? Side::Top : Side::Left;
  const bool is_first = zone == TableZone::RowStart || zone == TableZone::ColumnStart;
  const Side beside = is_row ? shown.x < grips_.ShownTable().left ? Side::Left : Side::Right
                      : shown.y > grips_.ShownTable().top ? Side::Top
                                                          : Side::Bottom;
  return {is_first ? before : base::Opposite(before), beside};
}

TableCellPtr TableControls::HitZone(CJXQ_PointF point, TableZone zone) const {
  if (!grips_ || table_.rows.empty()) return nullptr;
  // The table without its outer borders, within which cells lie.
  const CJXQ_FloatRect cells =
      grips_.ToShown(table_.grid.GetRect(0, 0, table_.GetRowCount(), table_.GetColumnCount()));
  const CJXQ_PointF shown = grips_.ToShown(point);
  // Limits a search to the cells along one side of the table, where its controls stand. The edges
  // are compared with a tolerance, as they are computed floats.
  const auto touches = [&](const CJXQ_FloatRect& cell, Side side) {
    return IsNearZero(base::EdgeOf(cell, side) - base::EdgeOf(cells, side));
  };
  switch (zone) {
    case TableZone::BottomTab:
      return !has_markers_ && Holds(grips_.BottomTab(), point) ? table_.rows.back().front() : nullptr;
    case TableZone::RightTab:
      return !has_markers_ && Holds(grips_.RightTab(), point) ? table_.rows.front().back() : nullptr;
    case TableZone::RowStart:
    case TableZone::RowEnd:
    case TableZone::ColumnStart:
    case TableZone::ColumnEnd: {
      if (!has_markers_) return nullptr;
      const Marker marker = MarkerAt(point, zone);
      const bool is_row = base::AxisOf(marker.edge) == base::Axis::Y;
      return FindCell([&](const CJXQPDF_TableDataCell& cell) {
        const CJXQ_FloatRect rect = grips_.ToShown(cell.GetRect());
        if (!touches(rect, marker.beside)) return false;
        // Two cells share the edge. The position of the point decides which one is meant.
        const float at = is_row ? shown.y : shown.x;
        const float low = is_row ? rect.bottom : rect.left, high = is_row ? rect.top : rect.right;
        // Markers are centred on the edge, so half of one at the table's outer edge lies beyond
        // all cells, and the outermost cell has to accept it. At scale 1, with rows from 700 to
        // 670 and from 670 to 640, a point at 675 means the lower edge of the first (RowEnd), and
        // one at 665 the upper edge of the second (RowStart).
        const bool is_beyond =
            touches(rect, marker.edge) &&
            (marker.edge == Side::Top || marker.edge == Side::Right ? at > high : at < low);
        if (!is_beyond && (at < low || at > high)) return false;
        // Tested at the hovered size, which is the larger one, so that a marker that has grown
        // under the pointer is hit up to its rim.
        return Holds(grips_.InsertMarker(cell.GetRect(), marker.edge, marker.beside, /*is_hovered=*/true),
                     point);
      });
    }
    case TableZone::RowSelector:
      if (!has_markers_) return nullptr;
      return FindCell([&](const CJXQPDF_TableDataCell& cell) {
        return touches(grips_.ToShown(cell.GetRect()), Side::Left) &&
               Holds(grips_.RowSelector(cell.GetRect()), point);
      });
    case TableZone::ColumnSelector:
      if (!has_markers_) return nullptr;
      return FindCell([&](const CJXQPDF_TableDataCell& cell) {
        return touches(grips_.ToShown(cell.GetRect()), Side::Top) &&
               Holds(grips_.ColumnSelector(cell.GetRect()), point);
      });
    case TableZone::RowHeader:
      if (has_markers_ || !Holds(grips_.RowBar(), point)) return nullptr;
      return FindCell([&](const CJXQPDF_TableDataCell& cell) {
        const CJXQ_FloatRect rect = grips_.ToShown(cell.GetRect());
        // Both ends count, so a point exactly between two rows belongs to the cell that FindCell
        // meets first.
        return touches(rect, Side::Left) && rect.bottom <= shown.y && shown.y <= rect.top;
      });
    case TableZone::ColumnHeader:
      if (has_markers_ || !Holds(grips_.ColumnBar(), point)) return nullptr;
      return FindCell([&](const CJXQPDF_TableDataCell& cell) {
        const CJXQ_FloatRect rect = grips_.ToShown(cell.GetRect());
        return touches(rect, Side::Top) && rect.left <= shown.x && shown.x <= rect.right;
      });
  }
  return nullptr;
}

TableCellPtr TableControls::HitCellStrip(CJXQ_PointF point) const {
  const TableCellPtr cell = grips_ ? table_.CellAtPoint(point) : nullptr;
  if (!cell || cell->GetInnerRect().IsEmpty()) return nullptr;
  return Holds(grips_.CellStrip(cell->GetInnerRect()), point) ? cell : nullptr;
}

}  // namespace editors
