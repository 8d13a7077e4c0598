#pragma once

#include "layout/generators/tables/cuts/section_cut.h"

namespace layout {

// Two tables with the same head, one below the other: the blank row above the second head.
std::optional<SectionCut> FindRepeatedHeaderSplit(const TableRegion& region);

// Two tables of rows alone that differ in width:
//
//   ==============
//   2021       112
//   ==============
//   ==========         <- the cut lies between these two
//   2022   120
//   ==========
std::optional<SectionCut> FindDoubleRuleSplit(const TableRegion& region);

}  // namespace layout
