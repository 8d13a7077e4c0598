#pragma once

// On which pixel lines do shaded areas begin and end, and where is that on the page?

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// Takes the edges of filled paths without many curves; of the grounds behind the region when it has none.
void TallyFillEdges(Fill& fill);
std::optional<float> PixelLineCoordinate(const Fill& fill, Axis axis, int line);

// Returns what lies on the grounds beside the section that contain it.
ElementList FindOverlappingBackgroundContent(const CJXQDFLR_StructureElement& section);

}  // namespace layout
