#pragma once

// Computes the rectangles of the controls around a table, both for drawing them and for finding them under
// the pointer.

#include "base/axis.h"
#include "base/geometry.h"
#include "pdf/interaction/edit_overlay.h"

namespace editors {

// Controls have the same size on the screen at all scales, and stay on the same side if the page is turned.
// All sides here are therefore sides of the page as it is shown, while rectangles are in page space.
class TableGrips {
 public:
  using Rect = CJXQ_FloatRect;
  using Side = base::Side;

  // `scale` is in device pixels per unit of the page, `rotation` is the rotation of the shown page in
  // degrees.
  TableGrips(const Rect& table, float scale, float rotation);
  // Returns false if there are no controls: for an empty table, and at scale 0.
  explicit operator bool() const { return has_controls_; }

  // The grips beyond the upper left and the lower right corner. With markers along the sides they are farther
  // away.
  Rect MoveGrip(bool has_markers) const;
  Rect ResizeGrip(bool has_markers) const;
  // The tabs that add a column, and a row.
  Rect RightTab() const;
  Rect BottomTab() const;
  // The bars along the whole table in which the pointer selects rows, or columns.
  Rect RowBar() const;
  Rect ColumnBar() const;
  // The parts of those bars that belong to one cell.
  Rect RowSelector(const Rect& cell) const;
  Rect ColumnSelector(const Rect& cell) const;
  // The strip within a cell where a click selects it.
  Rect CellStrip(const Rect& cell) const;
  // The marker that inserts a row or column at this edge of a cell. It lies at the side `beside` of the
  // table, and is larger under the pointer.
  Rect InsertMarker(const Rect& cell, Side edge, Side beside, bool is_hovered) const;
  // The line across the table where the row or column would be inserted.
  pdf::EditGuideLine InsertionLine(const Rect& cell, Side edge) const;

  Rect ToShown(const Rect& rect) const { return to_shown_.TransformRect(rect); }
  CJXQ_PointF ToShown(CJXQ_PointF point) const { return to_shown_.Transform(point); }
  const Rect& ShownTable() const { return table_; }

 private:
  float Size(float pixels, float most) const;
  // `from` and `to` are positions along the side.
  Rect Beside(Side side, float from, float to, float gap, float thickness) const;

  bool has_controls_;
  float scale_;
  CJXQ_Matrix to_shown_, to_page_;
  Rect table_;  // as it is shown
};

}  // namespace editors
