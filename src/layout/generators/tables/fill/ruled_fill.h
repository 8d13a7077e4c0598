#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Adds the lines that a ruled table has but nobody drew. False when it turns out to be no table.
bool FillRuledTable(TableRegion& region);

}  // namespace layout
