#pragma once

// Finds the rulings of a region: the lines of its picture that have a long run of rule pixels.

#include "layout/generators/tables/table_region.h"

namespace layout {

struct RulingRequest {
  KeyBitmap bitmap = {};  // the region's own picture, if empty
  // The shortest run that makes a ruling, by the axis along which it runs.
  PerAxis<int> least_run = {kShortestRuling, kShortestRuling};
  // Lines along one axis are enough, or a cross through the middle, or a rule below a shaded head. Else there
  // must be two lines each way.
  bool accept_single_lines = false;
};

// Returns whether there are enough rulings for a table. What it finds stands in `region.rulings`. As long as
// `region.rulings_extracted` holds, it only looks again at what is there.
bool ExtractRulingLines(TableRegion& region, const RulingRequest& request = {});

}  // namespace layout
