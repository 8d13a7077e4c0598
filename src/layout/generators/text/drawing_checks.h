#pragma once

// Reasons why a section with text is a drawing or a table all the same. `grid` is that of the section's
// picture.

#include "layout/elements/layers/pixel_grid.h"
#include "layout/generators/text/section_content.h"

namespace layout {

// Returns whether there are labels at many angles that drawn paths join.
bool HasConnectedRotatedLabels(const SectionContent& content, const CJXQDFLR_PixelGrid& grid);
// Returns whether a path painted over the text covers most of it, such as a panel with a title of its own.
bool IsTextCoveredByFrame(const SectionContent& content);
// Returns whether rulings that hang together take about half of the section.
bool HasDominantGraphic(const SectionContent& content, const CJXQDFLR_PixelGrid& grid);
// Returns whether rulings make a frame around the section, or a grid in a good part of it.
bool HasTableLikeGraphic(const SectionContent& content, const CJXQDFLR_PixelGrid& grid);

}  // namespace layout
