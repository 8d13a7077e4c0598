#pragma once

// What several lines of text have in common.

#include <span>

#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/area.h"

namespace layout {

// Returns what all of them cover, from left to right or, with `along_extents`, from bottom to top.
CJXQDFLR_RangeList UniteExtents(std::span<const TableGridBand> rows,
                                CJXQDFLR_RangeList TableGridBand::*extents = &TableGridBand::cross_extents);

// Their usual characters. Nothing when none of them was measured.
std::optional<CharSize> TypicalCharacters(std::span<const TableGridBand> rows);

// Returns the gaps of a projection that intersect `range`, in walking order. To touch it is not enough.
std::vector<RangeGap> GapsMeeting(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& range);

}  // namespace layout
