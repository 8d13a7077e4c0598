#pragma once

#include "layout/elements/fwd.h"

namespace layout {

// Groups, columns and frames around a single thing say nothing, and go. Their place in a row or column passes
// to what they held.
void CollapseLoneWrappers(CJXQDFLR_StructureElement& root);

}  // namespace layout
