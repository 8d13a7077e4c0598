#pragma once

// What a table with few rules has but nobody drew: the lines between its columns and rows, and the rows that
// its text stands in. So far nothing finds any of it.

#include "layout/elements/scans/bitmap_lines.h"
#include "layout/generators/tables/fill/measure/grid_band.h"
#include "layout/generators/tables/table_region.h"

namespace layout {

// ---- Lines

// Adds those that shaded cells and rows show.
inline void AddLinesOfShading(TableRegion&) {}

// Adds all others. False when there is no table in the region. As long as nothing is added, the drawn lines
// must divide it both ways: some inner row and some inner column are mostly drawn.
inline bool FillHalfRuledTable(TableRegion& region) {
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const std::vector<int>& lines = region.rulings.positions[axis];
    return lines.size() > 2 && std::any_of(lines.begin() + 1, lines.end() - 1, [&](int line) {
             return 2 * CountOnLine<IsRulePixel>(region.picture(), axis, line) >
                    LineLength(region.picture(), axis);
           });
  });
}

// The same for a table without rulings, whose lines follow from where its text stands.
inline bool FillBorderlessTable(TableRegion&) { return false; }

// ---- Rows of text, from the top

inline std::vector<TableGridBand> BuildRowBandsFromElements(ElementSpan) { return {}; }
inline std::vector<TableGridBand> BuildRowBandsFromTextElements(ElementSpan) { return {}; }
// Whether the rows begin with the caption of a table.
inline bool IsTableCaptionBand(std::span<const TableGridBand>) { return false; }
// Whether two rows say the same.
inline bool AreBandsTextEqual(const TableGridBand&, const TableGridBand&) { return false; }
// Whether the gaps between the words of two rows stand below each other.
inline bool AreIntervalListsAligned(const CJXQDFLR_RangeList&, const CJXQDFLR_RangeList&, float) {
  return false;
}

}  // namespace layout
