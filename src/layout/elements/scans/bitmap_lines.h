#pragma once

// Small questions about the lines and blocks of a key-colour picture. Lines along X are its rows; what lies
// outside the picture has no mark.

#include "layout/basics/edition.h"
#include "layout/elements/layers/connected_region.h"
#include "layout/elements/scans/bitmap_runs.h"

namespace layout {

constexpr bool IsGraphicOrRulePixel(Argb pixel) { return IsGraphicPixel(pixel) || IsRulePixel(pixel); }
// Returns whether no two graphics overlap there.
constexpr bool IsSingleGraphicPixel(Argb pixel) {
  return (pixel & kGraphicChannel) == (kKeyGraphic & kGraphicChannel);
}
template <PixelTest kMark>
constexpr bool Lacks(Argb pixel) {
  return !kMark(pixel);
}

// ---- One line

template <PixelTest kMark>
int CountOnLine(const KeyBitmap& bitmap, Axis axis, int line) {
  return bitmap.Count<kMark>(bitmap.Line(axis, line));
}

inline CJXQDFLR_IntRangeSet CollectGraphicOrRuledRuns(const KeyBitmap& bitmap, Axis axis, int line) {
  return bitmap.Runs<IsGraphicOrRulePixel>(axis, line);
}

bool IsLineAllRuled(const KeyBitmap& bitmap, Axis axis, int line);
// Returns whether more than four fifths of it have no mark.
bool BitmapLineMostlyDarkRgb(const KeyBitmap& bitmap, Axis axis, int line);

// ---- Blocks

// The lines of the box that have the mark from end to end.
template <PixelTest kMark>
int CountUnbrokenLines(const KeyBitmap& bitmap, const PixelRect& box, Axis axis) {
  const PixelRect inside = box.Intersection(bitmap.Bounds());
  return Across(inside, axis).Length() - bitmap.Project<Lacks<kMark>>(inside, Other(axis)).TotalLength();
}

// The stretches of X and of Y that have the mark somewhere.
template <PixelTest kMark>
PerAxis<CJXQDFLR_IntRangeSet> ProjectMark(const KeyBitmap& bitmap) {
  return {bitmap.Project<kMark>(bitmap.Bounds(), Axis::X), bitmap.Project<kMark>(bitmap.Bounds(), Axis::Y)};
}
int CountGapsWiderThan(const CJXQDFLR_IntRangeSet& ranges, int width);

// Of any picture: the lines of the box that have a pixel whose alpha exceeds `level`.
CJXQDFLR_IntRangeSet CollectOpaqueLines(const KeyBitmap& bitmap, const PixelRect& box, Axis axis, int level);

// Both return the range from the first that is painted to the last. Of a blank picture that is the last
// alone, and null of an empty one.
CJXQDFLR_IntRange GetBitmapContentColumns(const KeyBitmap& bitmap);
CJXQDFLR_IntRange GetBitmapContentRows(const KeyBitmap& bitmap);

// Returns false for an empty box.
bool IsAllGraphics(const KeyBitmap& bitmap, const PixelRect& box);

// The shading of a table's head: a few rows of graphics across the top. The full edition wants text on it.
std::optional<PixelRect> FindShadedHeadBand(const KeyBitmap& bitmap, Edition edition);

// ---- Regions; see connected_region.h for `marks` and `level`

// For neighbours that belong to one region: of rulings, or of whatever is painted.
constexpr bool BothStrongBlue(Argb a, Argb b) { return IsRulePixel(a) && IsRulePixel(b); }
constexpr bool BothNotBackground(Argb a, Argb b) { return a != kKeyBlank && b != kKeyBlank; }

// Returns nothing for a seed that is blank, taken or not accepted, and for pictures of different sizes.
std::optional<CJXQDFLR_PickoutConnectedRegionDiff::Region> FloodFillRegion(const KeyBitmap& source,
                                                                           const KeyBitmap& marks,
                                                                           PixelPoint seed,
                                                                           PixelPairTest* same_region,
                                                                           int level = 1);

}  // namespace layout
