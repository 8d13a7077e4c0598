// Passes of line_passes.h over shading that do not exist yet, and add nothing.

#include "layout/generators/tables/fill/line_passes.h"

namespace layout {

void CompleteBandRulings(Fill&) {}
void CompleteColumnBandRulings(Fill&) {}
bool RunGridPass(Fill&) { return false; }
bool CompleteHalfTableFillRulings(Fill&) { return true; }
void AddWideFillRowRulings(Fill&, const Area&) {}
void AddHalfFillRowRulings(Fill&, const Area&) {}
void AddBoxFillRulings(Fill&, const Area&) {}

}  // namespace layout
