#pragma once

// Reads colours from rendered pictures. The colour 0 stands for unpainted pixels.

#include <map>
#include <optional>
#include <vector>

#include "layout/elements/ink/argb_pixels.h"

namespace layout {

using ColorCounts = std::map<Argb, int>;

struct DiagonalColors {
  Argb rising, falling;
};
// The commonest colour of each diagonal. Nothing unless about half of one of them is painted.
std::optional<DiagonalColors> DiagonalLineColors(ArgbPixels pixels);

// The colour of at least half, and three, of the pixels in `range` of a line along `axis`; else 0. For X the
// line is the row `position`.
Argb DominantColorOnLine(ArgbPixels pixels, Axis axis, int position, CJXQDFLR_IntRange range);

struct ColorRegion {
  int count = 0;
  PixelRect box;
};
// The patches of pixels that differ from `reference` and hang together with a seed, also by a corner.
std::vector<ColorRegion> CollectRegionsUnlikeColor(ArgbPixels pixels, std::span<const PixelPoint> seeds,
                                                   Argb reference);

// Counts every pixel into `counts`; those too faint to see count as 0.
void BuildVisibleColorHistogram(ArgbPixels pixels, ColorCounts& counts);

}  // namespace layout
