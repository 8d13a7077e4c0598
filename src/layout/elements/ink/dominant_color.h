#pragma once

#include <optional>

#include "layout/basics/edition.h"
#include "layout/elements/ink/color_sampling.h"

namespace layout {

// For those who want to know more than the one colour. Counts are added to what the maps hold.
struct ColorStatistics {
  bool IsWanted() const { return cluster_counts || pixel_counts; }

  ColorCounts* cluster_counts = nullptr;  // colours that look alike as one, without the margins
  ColorCounts* pixel_counts = nullptr;    // the whole picture; only when it has one colour
};

struct ColorQuestion {
  float scale = 1;              // at which the picture was rendered
  bool test_edges = false;      // a picture with specks must also have its colour along its edges
  bool narrow_margins = false;  // for outlines, whose ink is all near the edges
  ColorStatistics statistics{};
};

// The colour of a picture that is essentially of one; kNoInk when it is essentially empty.
std::optional<Argb> EstimateBackgroundColor(ArgbPixels pixels, const ColorQuestion& question,
                                            Edition edition);

// Counts each colour as the first one met that is less than `distance` from it. The margins, which depend on
// the scale at which the picture was rendered, are left out.
ColorCounts ClusterBitmapColors(ArgbPixels pixels, float scale, float distance);

}  // namespace layout
