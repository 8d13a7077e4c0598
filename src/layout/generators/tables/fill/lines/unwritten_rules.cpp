// Passes of line_passes.h that do not exist yet, and add nothing. Whoever writes one takes it out here.

#include "layout/generators/tables/fill/line_passes.h"

namespace layout {

void ExtendHeaderLinesBelowCaption(Fill&, const Area&) {}
void CompleteThinHeaderBand(Fill&, const Area&) {}
void SplitSubdividedHeader(Fill&, const Area&) {}
bool BridgeDanglingRulingsBothWays(Fill&, const Area&) { return false; }
void RecordCrossingLineCuts(Fill&, const Area&) {}
void CommitLineCuts(Fill&, const PixelRect&) {}
void BuildSeparatorsFromTextGaps(Fill&, const Area&) {}

}  // namespace layout
