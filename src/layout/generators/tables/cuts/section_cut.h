#pragma once

// Where two things in one region part. Rules that look for such a place only say where it is; SplitSection
// shares out the elements and makes the layers.

#include "layout/generators/tables/table_region.h"

namespace layout {

struct SectionCut {
  Axis axis = Axis::X;     // along which the cut runs: X has one part above the other
  CJXQDFLR_IntRange band;  // the blank lines of pixels between them; or,
  // where no straight line separates them, what belongs to each part.
  ElementList first = {}, second = {};
};

}  // namespace layout
