#pragma once

#include "layout/generators/tables/cuts/section_cut.h"

namespace layout {

// Rulings that frame a table, and others that stick out of it. Returns what does, and the table.
std::optional<SectionCut> FindNestedRuledTable(const TableRegion& region);

// Splits the section there.
bool RunNestedRuledTable(TableRegion& region);

}  // namespace layout
