// Verdicts of region_checks.h that do not exist yet, and have no objection. Whoever writes one takes it out
// here.

#include "layout/generators/tables/fill/region_checks.h"

namespace layout {

bool IsTableBox(Fill&, const Area&) { return true; }
bool CheckFramedBox(Fill&, const Area&) { return true; }
bool CompleteHeaderColumnRulings(Fill&, const Area&) { return false; }
bool IsPictureFrameRegion(Fill&, const Area&) { return false; }
bool HasAlignedColumnRows(Fill&, const Area&) { return false; }

}  // namespace layout
