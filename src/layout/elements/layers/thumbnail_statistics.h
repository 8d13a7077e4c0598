#pragma once

// What the colours of a thumbnail say about its region.

#include <optional>

#include "layout/basics/edition.h"
#include "layout/elements/layers/color_histogram.h"
#include "layout/elements/layers/pixel_grid.h"

namespace layout {

// The share of the grid that the elements paint, or paint in a colour with any of `bits`. A single element
// counts as filling it. Nothing without elements, and for a grid that gets no bitmap.
std::optional<float> ComputeLayerColorProfile(const CJXQDFLR_PixelGrid& grid, ElementSpan elements,
                                              Argb bits = 0xFFFFFFFF);

enum class ThumbnailClass : Argb {
  kUndecided = 0xFF000000,
  kText = 0xFFFF0000,
  kGraphics = 0xFF00FF00,
  kRules = 0xFF0000FF,
};

// The histogram is that of the whole picture.
ThumbnailClass ClassifyThumbnailHistogram(const ColorHistogram& histogram, const KeyBitmap& picture,
                                          Edition edition);

// Returns whether a green bar crosses the lower half of the picture, with columns of text beneath it that
// close none of the gaps between the columns above.
bool TextColumnsBelowFullRule(const KeyBitmap& picture);

}  // namespace layout
