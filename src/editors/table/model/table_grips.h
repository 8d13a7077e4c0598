#pragma once

// Where the controls around a table lie. What is drawn and what the pointer hits are the same rectangles.

#include "base/axis.h"
#include "base/geometry.h"
#include "pdf/interaction/edit_overlay.h"

namespace editors {

// Controls keep their size on the screen, and their side of the table as the user sees it: so all sides here
// are those of the page as it is shown. Rectangles go in and come out in page space.
class TableGrips {
 public:
  using Rect = CJXQ_FloatRect;
  using Side = base::Side;

  // `scale`: device pixels per unit of the page. `rotation`: of the page as it is shown, in degrees.
  TableGrips(const Rect& table, float scale, float rotation);
  // There are none for an empty table, nor at scale 0.
  explicit operator bool() const { return has_controls_; }

  // Beyond the upper left and the lower right corner. With markers along its sides they stand farther away.
  Rect MoveGrip(bool has_markers) const;
  Rect ResizeGrip(bool has_markers) const;
  // Append a column, and a row.
  Rect RightTab() const;
  Rect BottomTab() const;
  // Along the whole table: the pointer selects rows, or columns, there.
  Rect RowBar() const;
  Rect ColumnBar() const;
  // The same for the rows, and the columns, of one cell.
  Rect RowSelector(const Rect& cell) const;
  Rect ColumnSelector(const Rect& cell) const;
  // Within a cell.
  Rect CellStrip(const Rect& cell) const;
  // For a new line at this edge of a cell, beside this side of the table. Large under the pointer.
  Rect InsertMarker(const Rect& cell, Side edge, Side beside, bool is_hovered) const;
  // There, across the table.
  pdf::EditGuideLine InsertionLine(const Rect& cell, Side edge) const;

  Rect ToShown(const Rect& rect) const { return to_shown_.TransformRect(rect); }
  CJXQ_PointF ToShown(CJXQ_PointF point) const { return to_shown_.Transform(point); }
  const Rect& ShownTable() const { return table_; }

 private:
  float Size(float pixels, float most) const;
  // From and to lie along the side.
  Rect Beside(Side side, float from, float to, float gap, float thickness) const;

  bool has_controls_;
  float scale_;
  CJXQ_Matrix to_shown_, to_page_;
  Rect table_;  // as it is shown
};

}  // namespace editors
