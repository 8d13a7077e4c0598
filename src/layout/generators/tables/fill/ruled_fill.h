#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Adds the lines that a ruled table has but nobody drew. False when it turns out to be no table. Usually only
// some rows are divided; shaded columns, or a reason in ruling_completion.cpp, start the search of the whole
// table for rows and columns.
bool FillRuledTable(TableRegion& region);

}  // namespace layout
