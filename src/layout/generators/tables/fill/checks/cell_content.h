#pragma once

// What stands in cells of a table, measured together: several cells share one usual width of characters.

#include "layout/basics/typical_size.h"
#include "layout/generators/tables/fill/area.h"

namespace layout {

class CellContent {
 public:
  // The rows of pixels whose content is looked at.
  explicit CellContent(const Area& rows)
      : lines_(rows.lines()), entries_(rows.content().In(rows.Span(Axis::Y))) {}

  // What lies in the box, from left to right. Its characters count from now on.
  CJXQDFLR_RangeList ColumnsIn(const CJXQDFLR_Rect& cell);
  // A pixel where there are none. Nothing when they have no size.
  std::optional<float> CharacterWidth() const;

 private:
  const CJXQDFLR_BorderInfoData& lines_;
  std::vector<RowContent::Entry> entries_;
  std::vector<WeightedSample> widths_;  // an element counts once in each row of pixels
};

}  // namespace layout
