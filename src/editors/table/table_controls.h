#pragma once

// Finds the controls of a table that the application shows now.

#include <cmath>
#include <optional>

#include "editors/manager/editor_base.h"
#include "editors/table/model/table_edit_handle.h"
#include "editors/table/model/table_grips.h"

namespace editors {

// An application chooses between two tabs, at the right and the lower side, and markers along all sides.
class TableControls {
 public:
  TableControls(const CJXQPDF_TableEditHandle& table, float scale);
  // Returns false if the table shows no controls.
  explicit operator bool() const { return static_cast<bool>(grips_); }

  const TableGrips& grips() const { return grips_; }
  bool has_markers() const { return has_markers_; }

  // Returns whether the point is on the frame, or on the grip that moves the table.
  bool HitsFrame(CJXQ_PointF point) const;
  bool HitsResizeGrip(CJXQ_PointF point) const;
  // Returns a cell of the row or column that the control belongs to; null if the point is not on such a
  // control.
  TableCellPtr HitZone(CJXQ_PointF point, TableZone zone) const;
  TableCellPtr HitCellStrip(CJXQ_PointF point) const;
  // Describes a marker: the edge of the cell at which it inserts a row or column, and the side of the table
  // that it is on. Both are sides of the page as it is shown.
  struct Marker {
    base::Side edge, beside;
  };
  Marker MarkerAt(CJXQ_PointF point, TableZone zone) const;

  // Returns whether what is shown as rows are the table's columns, on a page that lies on its side.
  static bool IsLying(const CJXQPDF_TableEditHandle& table) {
    return std::lround(table.GetRotation() / 90) % 2 != 0;
  }

 private:
  TableCellPtr FindCell(auto is_wanted) const;

  const CJXQPDF_TableEditHandle& table_;
  const float scale_;
  const bool has_markers_;
  const TableGrips grips_;
};

}  // namespace editors
