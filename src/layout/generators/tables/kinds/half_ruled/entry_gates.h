#pragma once

// What a half-ruled table must have, seen from its rulings alone.

#include "layout/generators/tables/cuts/top_rule.h"

namespace layout {

// Rulings without any text make a table only with a frame or full hairlines. Where other graphics lie over
// them, `region.may_leave_tree` is set.
bool CheckRulingLayout(TableRegion& region);

// Rulings one way alone are thin, and not the edges of bars.
bool HasThinRulings(const TableRegion& region);

// In a strip a few pixels wide, all gaps between the texts have a ruling.
bool CheckThinStrip(const TableRegion& region);

// The section is a slice of a grid as large as the page's content.
bool IsColumnOfWiderGrid(const TableRegion& region);

// Only the first row runs from side to side, and it is drawn twice for the most part. Returns at which sides
// the others stop short.
std::optional<OpenSides> DetectTopRuledHeader(const TableRegion& region);

}  // namespace layout
