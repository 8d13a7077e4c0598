#pragma once

// The controls of one table, as the application shows them now.

#include <optional>

#include "editors/manager/editor_base.h"
#include "editors/table/model/table_edit_handle.h"
#include "editors/table/model/table_grips.h"

namespace editors {

// Applications choose between tabs at two sides of a table, and markers along all of them.
class TableControls {
 public:
  TableControls(const CJXQPDF_TableEditHandle& table, float scale);
  // False for a table that shows none.
  explicit operator bool() const { return static_cast<bool>(grips_); }

  const TableGrips& grips() const { return grips_; }
  bool has_markers() const { return has_markers_; }

  // On the frame, or on the grip that moves the table.
  bool HitsFrame(CJXQ_PointF point) const;
  bool HitsResizeGrip(CJXQ_PointF point) const;
  // The cell whose line is meant.
  TableCellPtr HitZone(CJXQ_PointF point, TableZone zone) const;
  TableCellPtr HitCellStrip(CJXQ_PointF point) const;
  // For a marker: the edge of the cell at which a line would be inserted, and the side of the table that has
  // the marker. Both as the page is shown.
  struct Marker {
    base::Side edge, beside;
  };
  Marker MarkerAt(CJXQ_PointF point, TableZone zone) const;

 private:
  TableCellPtr FindCell(auto is_wanted) const;

  const CJXQPDF_TableEditHandle& table_;
  const float scale_;
  const bool has_markers_;
  const TableGrips grips_;
};

}  // namespace editors
