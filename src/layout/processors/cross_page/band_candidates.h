#pragma once

#include "layout/processors/cross_page/page_frame.h"

namespace layout {

// Returns what may belong to the page's header or footer, in the order of the tree.
ElementList CollectBandCandidates(const PageFrame& page, PageBand band);

// Each leaves out some. They are steps of the above.

// Pictures that are painted as a hundred or more shapes over each other.
ElementList DropDensePathRuns(const ElementList& elements);
// Where the strip holds several long rules, it ends at the outermost one under which a shape hangs.
void NarrowBandAtRules(const PageFrame& page, PageBand band, ElementList& candidates);
// Lines of frames and grids that reach out of the strip.
void ExcludeFrameAndGridLines(ElementList& candidates, const CJXQDFLR_Rect& strip);

}  // namespace layout
