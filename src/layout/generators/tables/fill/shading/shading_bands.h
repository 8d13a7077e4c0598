#pragma once

// Shading that stands for rows and columns: boxes gathered into rows, rows of pixels into columns, and where
// their edges should be lines.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// Takes shaded boxes within `bounds`, joined where their rows overlap.
FillBandMap MergeRectsIntoSpanMap(std::span<const PlacedElement> areas, const PixelRect& bounds);

// ---- Rows at whose edges lines are missing. `rulings` are the lines that run through the box; `covers` are
// boxes that are no shading of rows.

// Rows shaded from side to side.
std::set<int> CollectFillBandBoundaries(const PixelRect& box, std::span<const int> rulings,
                                        std::span<const PixelRect> covers, const FillBandMap& bands);
// Two shaded rows on each other, over half of the width.
std::set<int> CollectMergedFillBandBoundaries(const PixelRect& box, std::span<const int> rulings,
                                              std::span<const PixelRect> covers, const FillBandMap& bands);

// A box in which full rows alternate with rows that are shaded by columns.
struct FullWidthRows {
  CJXQDFLR_IntRangeSet rows;  // those shaded from side to side
  CJXQDFLR_IntRange lines;    // the rulings above and below
  CJXQDFLR_IntRangeSet columns;
};
std::optional<FullWidthRows> ExtractFullWidthFillRows(std::span<const int> rulings, const PixelRect& box,
                                                      const FillBandMap& bands);

// ---- Columns, with the rows of pixels that are shaded in them

// Matches the shaded stretches of two rows of pixels, and notes for each what it is part of.
void TagRangesOfLinePair(const CJXQDFLR_IntRangeSet& first, const CJXQDFLR_IntRangeSet& second, int row,
                         int next_row, FillBandMap& columns);
// Returns whether they are one column or two side by side. A third over both is divided among them.
bool ReduceSpanMap(FillBandMap& columns);

}  // namespace layout
