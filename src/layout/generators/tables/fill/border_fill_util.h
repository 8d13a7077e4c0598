#pragma once

// The names under which rules know what an area and its lines of text tell. Each is a line; the area itself
// hands out its answers without a copy.

#include "layout/generators/tables/fill/area.h"
#include "layout/generators/tables/fill/measure/content_boxes.h"
#include "layout/generators/tables/fill/measure/element_lines.h"

namespace layout {

class CJXQDFLR_BorderFillUtil {
 public:
  // ---- What covers an area

  static CJXQDFLR_RangeList GetCellHorizontalExtents(const Area& area) { return area.Content(Axis::X); }
  static CJXQDFLR_RangeList CollectCellHorizontalExtents(const Area& area) { return area.Content(Axis::X); }
  // From bottom to top.
  static CJXQDFLR_RangeList ForEachCellWithEdges(const Area& area) { return area.Content(Axis::Y); }
  static std::optional<CharSize> EstimateCellCharSize(const Area& area) { return area.Characters(); }

  // ---- Its lines of text, from the top

  static TextRows BuildTextRowBands(const Area& area) { return area.Text(); }
  // Of all content.
  static TextRows BuildCellLineBands(const Area& area) { return area.ContentRows(); }

  // ---- Its lines

  static std::vector<int> CollectRulingPositionsWithSegmentEnds(const CJXQDFLR_BorderInfoData& lines,
                                                                Axis axis, CJXQDFLR_IntRange span) {
    return CollectSpanRulings(lines, axis, span);
  }
};

}  // namespace layout
