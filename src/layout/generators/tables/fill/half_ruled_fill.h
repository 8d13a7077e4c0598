#pragma once

// What a table with few rules has but nobody drew: the lines between its columns and rows, and the rows that
// its text stands in.

#include "layout/generators/tables/fill/measure/element_lines.h"
#include "layout/generators/tables/fill/text/captions.h"
#include "layout/generators/tables/table_region.h"

namespace layout {

// ---- Lines

// Adds those that shaded cells and rows show.
void AddLinesOfShading(TableRegion& region);

// Adds all others. False when there is no table in the region, since it lacks rows or columns even then.
bool FillHalfRuledTable(TableRegion& region);

// Both for a table whose cells are shaded. It is one in any case.
bool FillShadedTable(TableRegion& region);

// The same for a table without rulings, whose lines follow from where its text stands.
bool FillBorderlessTable(TableRegion& region);

}  // namespace layout
