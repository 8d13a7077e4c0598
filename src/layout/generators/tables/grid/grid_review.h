#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Looks at the lines of a region before its grid is completed. Returns whether they are doubtful: too many
// lie side by side, or they are a mere frame, or a table within the table. Otherwise leaves one of the lines
// that are really one, or finds the lines anew without the frames of pictures in the cells.
//
// Without `check_adjacency` it only cleans up, and the answer is always no.
bool ReviewRulingGrid(TableRegion& region, bool check_adjacency);

// Returns whether bars along its four sides make the box. A side without any is not looked at.
bool RectsFrameBox(const CJXQDFLR_Rect& box, std::span<const CJXQDFLR_Rect> bars);

}  // namespace layout
