#include "layout/columnsplit/rules/rule_cuts.h"

namespace layout::ColumnSplit {

// Rules part nothing yet.
std::optional<ColumnCut> SplitArtifactByPatterns(ColumnContext&, Axis) { return std::nullopt; }
std::optional<ColumnCut> SplitArtifactRuns(ColumnContext&, Axis) { return std::nullopt; }

}  // namespace layout::ColumnSplit
