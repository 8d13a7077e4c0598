#pragma once

// Tests of what the rulings of a half-ruled table must look like.

#include "layout/generators/tables/cuts/top_rule.h"

namespace layout {

// Returns whether the rulings may be those of a table. Without any text they need a frame or full hairlines.
// Sets `region.may_leave_tree` where other graphics lie over them.
bool CheckRulingLayout(TableRegion& region);

// Returns whether rulings in one direction alone are thin, and not the edges of bars.
bool HasThinRulings(const TableRegion& region);

// Returns whether in a strip a few pixels wide all gaps between the texts have a ruling. True for wider
// regions.
bool CheckThinStrip(const TableRegion& region);

// Returns whether the only upright rule runs down one edge, where no other reaches it. Such a rule is drawn
// beside the text of each page.
bool HasRuleInMargin(const TableRegion& region);

// Returns whether the section is a slice of a grid as large as the page's content.
bool IsColumnOfWiderGrid(const TableRegion& region);

// Only the first row runs from side to side, and it is drawn twice for the most part. Returns at which sides
// the others stop short.
std::optional<OpenSides> DetectTopRuledHeader(const TableRegion& region);

}  // namespace layout
