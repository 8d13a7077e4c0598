#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Where a drawing in the cells makes countless rulings: finds the paths that hang together with a rule on the
// region's edge, and finds the rulings anew from these alone. They leave `candidates` for
// `region.frame_elements`, and all other rulings become areas. False, and nothing changes, when they are no
// frame around the region.
//
// With `keep_out`, paths that make no frame stay out of the region's elements too, and lines along one axis
// are enough.
bool IsolateRulingFrame(TableRegion& region, ElementList& candidates, bool keep_out);
inline bool IsolateRulingFrame(TableRegion& region) {
  return IsolateRulingFrame(region, region.elements, /*keep_out=*/false);
}

}  // namespace layout
