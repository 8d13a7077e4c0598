#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// How much of a region is content rather than rules.
struct ElementCoverage {
  float count = 0;  // the share of its elements
  float area = 0;   // of the box around all of them; overlaps count twice
};
// Returns nothing when the elements make no area.
std::optional<ElementCoverage> MeasureElementCoverage(const TableRegion& region);

// Tells of regions in which many lines lie side by side whether they are thick rules at a distance from each
// other. Dots and splinters are a drawing.
bool HasRegularRulingSpacing(const TableRegion& region);

// Looks again at twice the scale, where thick rules come apart. False when then more than these shares of
// neighbouring lines still lie side by side, or there are not enough lines.
bool RecheckAtFineRaster(TableRegion& region, PerAxis<float> max_adjacency);

}  // namespace layout
