#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// How the cells of a table are found whose lines are mostly not drawn.
struct FillPlan {
  PerAxis<float> least_run;  // the shortest rule that counts, as a share of the region; 0 for any
  bool (*fill)(TableRegion&);
  size_t least_lines = 3;  // each way, the frame included
  bool review = true;      // leave one of lines that are really one
};

// Closes the frame of the region, has the missing lines added and makes the cells. Whether that is a table.
bool BuildFilledGrid(TableRegion& region, const FillPlan& plan);

}  // namespace layout
