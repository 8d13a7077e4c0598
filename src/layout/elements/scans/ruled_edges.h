#pragma once

// Do rules run along the edges of a key-colour picture? A histogram is that of the whole picture. An empty
// picture passes no test.
//
// Which test tells that something has a frame?
// - Any picture: IsBorderMostlyRuled. Only rules count, on all four edges.
// - A section, before a generator is tried: LayerHasFullFrame, where shading may be drawn for rules; and
//   LayerHasThinFrame, where two opposite edges are enough. Both refuse what is mostly ink.
// - A frame that is yet to be closed: LayerHasMostlyClosedFrame, which tells the open sides.
// - A TableRegion (layout/generators/tables/frame): DetectFramedSection. Its rulings may also lie a little
//   inside the edges. HasCompleteFrame is a second chance for what that refuses, in the section's own
//   picture.

#include "layout/basics/edition.h"
#include "layout/elements/layers/color_histogram.h"
#include "layout/elements/scans/bitmap_runs.h"

namespace layout {

// Returns whether all four edges are ruled, but for a few pixels. With `skip_dark_border` a rule may lie one
// line inside.
bool IsBorderMostlyRuled(const KeyBitmap& bitmap, bool skip_dark_border);

// The axis along which two opposite edges are ruled, solid or dotted; the rows are tried first.
std::optional<Axis> FindRuledOppositeEdges(const KeyBitmap& bitmap, bool lenient);

inline bool HasRuledEdges(const KeyBitmap& bitmap) {
  return FindRuledOppositeEdges(bitmap, /*lenient=*/true) || IsBorderMostlyRuled(bitmap, false);
}
// If so, closes the frame's corners and tints the picture, so that all within the frame hangs together.
bool MarkFramedLayer(const KeyBitmap& bitmap);

// Counts how many of the two pairs of opposite sides are ruled, solid or dotted. The picture shows a section
// by a closer look; none counts if the plain look, of which `histogram` is, has seen graphics or rules.
int CountRuledSidePairs(const ColorHistogram& histogram, const KeyBitmap& bitmap, bool many_runs);

// Returns whether two opposite edges are lines of graphics or rules, one pixel thick.
bool LayerHasThinFrame(const ColorHistogram& histogram, const KeyBitmap& bitmap);
// Returns whether all four edges are such lines, of any thickness, around a sparse inside.
bool LayerHasFullFrame(const ColorHistogram& histogram, const KeyBitmap& bitmap);

// Returns whether it is a shaded area that thin rules cross in one direction only.
bool ShadedLayerWithParallelRules(const ColorHistogram& histogram, const KeyBitmap& bitmap);

// Three sides are unbroken rules, or two are and the others are begun. Returns the sides that are open.
std::optional<BitmapLineSet> LayerHasMostlyClosedFrame(const KeyBitmap& bitmap);
// Here a side may lie one line inside, and thick rulings make no frame.
std::optional<BitmapLineSet> LayerHasMostlyClosedFrame(const KeyBitmap& bitmap, const RunMaps& runs,
                                                       Edition edition);

}  // namespace layout
