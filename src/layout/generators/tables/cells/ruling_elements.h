#pragma once

// Which elements draw the lines of a table's grid? All others are content.

#include "layout/generators/tables/table_region.h"

namespace layout {

struct RulingCollection {
  bool refine = true;         // what only lies near a line, or covers its rulings, draws none
  bool keep_content = false;  // leave the region's elements as they are
  bool drop_strays = false;   // rulings apart from the main frame are content
};

// Files the elements under their lines, in `line_members`, and returns them. Those of a frame that was found
// apart are looked at first. What draws no line becomes, or stays, the region's content.
ElementList CollectRulingElements(TableRegion& region, const RulingCollection& how = {});

// ---- Its steps

// Pairs of thin rules, side by side from end to end.
void FindDoubleRules(TableRegion& region);

// Takes out of `rulings` what a closer look at each line refuses, and returns it. A column of dots in running
// text leaves the grid altogether. `outlines` are paths whose parts draw several lines; they stay.
ElementList RefineLineMembers(TableRegion& region, ElementList& rulings, const ElementList& outlines);

// Returns whether the rulings, and fills of the same colour, paint the whole region. It is a picture then.
bool IsPaintedArea(const TableRegion& region, ElementSpan rulings);

}  // namespace layout
