#pragma once

// Regions that are laid out as a grid without rules: pictures with captions, pictures beside their texts,
// labels with details. A gap between two of its rows looks like one between sections.

#include "layout/basics/ranges.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// Returns whether a gap between bands lies between rows of a grid, of the region or of the section around it.
bool IsGridLayoutGap(const ColumnContext& context, const CJXQDFLR_FloatRange& gap);

}  // namespace layout::ColumnSplit
