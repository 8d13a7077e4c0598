#pragma once

// Cleans up the rulings in a region's picture before its grid is completed. The stages come in the order in
// which a ruled table runs them.

#include "layout/generators/tables/table_region.h"

namespace layout {

// A rule may be two pixels thick where something small touches it. Takes off what is no part of the rule.
void EraseDoubleLineStubs(TableRegion& region);

// A crossing may have lost its pixel, though three arms meet there.
void CloseCrossings(TableRegion& region);

// Columns that are nearly complete, in a region that holds nothing but text. `text_share` is the share of the
// elements that are text.
void CompleteColumnLines(TableRegion& region, float text_share);

// Whether all sides of a cell are expected to be ruled.
enum class Rulings : uint8_t { kComplete, kPartial };
// Finds a second frame line close inside the picture's edges.
void FindFrameInsets(TableRegion& region, Rulings rulings);

// Areas one pixel thick that continue a ruling are part of it.
void ReclassifyHairlineElements(TableRegion& region);

// Rulings as thick as a bar are areas.
void ConvertSolidBands(TableRegion& region);

}  // namespace layout
