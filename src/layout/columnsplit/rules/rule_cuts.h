#pragma once

#include "layout/columnsplit/cuts/column_cut.h"

namespace layout::ColumnSplit {

// Rules that part the region, with what stands between them; nothing when none does.
std::optional<ColumnCut> SplitArtifactByPatterns(const ColumnContext& context, Axis axis);
// The same inside a table without rules.
std::optional<ColumnCut> SplitArtifactRuns(const ColumnContext& context, Axis axis);

}  // namespace layout::ColumnSplit
