#include "editors/table/model/table_grips.h"

#include <algorithm>
#include <cmath>

#include "editors/manager/grips.h"

namespace editors {
namespace {

// In pixels, and how large they get at most, in units of the page.
constexpr float kSquare = 18, kLargestSquare = 15;
constexpr float kBar = 10, kThickestBar = 8;
constexpr float kGap = 6, kWidestGap = 3;
constexpr float kMarker = 4.375f, kLargestMarker = 3.5f;
constexpr float kStrip = 18, kThickestStrip = 5;

// Page space, turned about its origin by so many degrees, clockwise.
CJXQ_Matrix ShownSpace(float rotation) {
  switch (std::lround(rotation / 90) & 3) {
    case 0:
      return {};
    case 1:
      return {0, -1, 1, 0, 0, 0};
    case 2:
      return {-1, 0, 0, -1, 0, 0};
    default:
      return {0, 1, -1, 0, 0, 0};
  }
}

}  // namespace

TableGrips::TableGrips(const Rect& table, float scale, float rotation)
    : has_controls_(!table.IsEmpty() && !IsNearZero(scale)),
      scale_(scale),
      to_shown_(ShownSpace(rotation)),
      to_page_(ShownSpace(360 - rotation)),
      table_(to_shown_.TransformRect(table)) {}

float TableGrips::Size(float pixels, float most) const { return std::min(pixels / scale_, most); }

CJXQ_FloatRect TableGrips::Beside(Side side, float from, float to, float gap, float thickness) const {
  const float edge = base::EdgeOf(table_, side);
  const bool is_before = side == Side::Left || side == Side::Bottom;
  const float near = is_before ? edge - gap - thickness : edge + gap;
  const Rect rect = base::AxisOf(side) == base::Axis::X ? Rect{near, near + thickness, from, to}
                                                        : Rect{from, to, near, near + thickness};
  return to_page_.TransformRect(rect);
}

CJXQ_FloatRect TableGrips::MoveGrip(bool has_markers) const {
  const float size = Size(kSquare, kLargestSquare), away = has_markers ? Size(kBar, kThickestBar) : 0;
  return Beside(Side::Left, table_.top + away, table_.top + away + size, away, size);
}

CJXQ_FloatRect TableGrips::ResizeGrip(bool has_markers) const {
  const float size = Size(kSquare, kLargestSquare);
  const float across = has_markers ? Size(10, 9) : 0, down = has_markers ? Size(6, 5) : 0;
  return Beside(Side::Right, table_.bottom - down - size, table_.bottom - down, across, size);
}

CJXQ_FloatRect TableGrips::RightTab() const {
  const float half = std::min(Size(kSquare, kLargestSquare), table_.Height() / 2), middle = table_.Center().y;
  return Beside(Side::Right, middle - half, middle + half, 0, half);
}

CJXQ_FloatRect TableGrips::BottomTab() const {
  const float half = std::min(Size(kSquare, kLargestSquare), table_.Width() / 2), middle = table_.Center().x;
  return Beside(Side::Bottom, middle - half, middle + half, 0, half);
}

CJXQ_FloatRect TableGrips::RowBar() const {
  const float thickness = Size(kStrip, kThickestStrip);
  return Beside(Side::Left, table_.bottom, table_.top, thickness / 2 + 2 / scale_, thickness);
}

CJXQ_FloatRect TableGrips::ColumnBar() const {
  const float thickness = Size(kStrip, kThickestStrip);
  return Beside(Side::Top, table_.left, table_.right, thickness / 2 + 2 / scale_, thickness);
}

CJXQ_FloatRect TableGrips::RowSelector(const Rect& cell) const {
  const Rect rows = ToShown(cell);
  return Beside(Side::Left, rows.bottom, rows.top, Size(kGap, kWidestGap), Size(kBar, kThickestBar));
}

CJXQ_FloatRect TableGrips::ColumnSelector(const Rect& cell) const {
  const Rect columns = ToShown(cell);
  return Beside(Side::Top, columns.left, columns.right, Size(kGap, kWidestGap), Size(kBar, kThickestBar));
}

CJXQ_FloatRect TableGrips::CellStrip(const Rect& cell) const {
  Rect strip = ToShown(cell);
  strip.right = strip.left + Size(kStrip, kThickestStrip);
  return to_page_.TransformRect(strip);
}

CJXQ_FloatRect TableGrips::InsertMarker(const Rect& cell, Side edge, Side beside, bool is_hovered) const {
  const float small = Size(kMarker, kLargestMarker), size = is_hovered ? 4 * small : small;
  // In the middle of the selectors' band.
  const float gap = Size(kGap, kWidestGap) + (is_hovered ? 0 : (Size(kBar, kThickestBar) - small) / 2);
  const Rect shown = ToShown(cell);
  const float at = base::EdgeOf(shown, edge);
  return Beside(beside, at - size / 2, at + size / 2, gap, size);
}

pdf::EditGuideLine TableGrips::InsertionLine(const Rect& cell, Side edge) const {
  const Rect shown = ToShown(cell);
  const float at = base::EdgeOf(shown, edge);
  const bool is_upright = base::AxisOf(edge) == base::Axis::X;
  const CJXQ_PointF from = is_upright ? CJXQ_PointF{at, table_.bottom} : CJXQ_PointF{table_.left, at};
  const CJXQ_PointF to = is_upright ? CJXQ_PointF{at, table_.top} : CJXQ_PointF{table_.right, at};
  return {.from = to_page_.Transform(from), .to = to_page_.Transform(to)};
}

}  // namespace editors
