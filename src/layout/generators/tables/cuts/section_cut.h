#pragma once

// Where two things in one region part. Rules that look for such a place only say where it is;
// SplitSectionIntoLayers shares out the elements and makes the layers.

#include "layout/generators/tables/table_region.h"

namespace layout {

struct SectionCut {
  Axis axis = Axis::X;          // along which the cut runs: X has one part above the other
  CJXQDFLR_IntRange band = {};  // the blank lines of pixels between them, perhaps none; or,
  // where elements reach into it, the stretch of the page that has the cut in its middle; or,
  CJXQDFLR_Rect line = {};
  // where no straight line separates them, what belongs to each part.
  ElementList first = {}, second = {};
};

// Each part becomes a layer of the section, in reading order; so does what belongs to neither. Text across
// the cut is cut there. False, and nothing changes, when too much lies across it.
bool SplitSectionIntoLayers(TableRegion& region, const SectionCut& cut);

}  // namespace layout
