#pragma once

#include "layout/elements/layers/color_histogram.h"

namespace layout {

// Returns whether it is a large table without a frame: shaded stripes run one way, thin rules the other. The
// picture is that of the section, the histogram that of the picture.
bool SectionLooksLikeStripedTable(const CJXQDFLR_StructureElement& section, const ColorHistogram& histogram,
                                  const KeyBitmap& bitmap);

}  // namespace layout
