#pragma once

// Shading as pixels: where are a region's fills, and how much of a line do they cover?

#include "layout/elements/layers/layer_bitmap.h"
#include "layout/generators/tables/fill/border_info.h"

namespace layout {

// A path that was filled, with its pixels in the region's picture.
struct ShadedFill {
  Argb color;
  PixelRect box;
  bool is_rule = false;  // it draws a line
};
// Returns the fills in drawing order.
std::vector<ShadedFill> CollectFillPathColors(const TableRegion& region);

// Returns whether it is green and not ruled: the pixels of a fill in a mask, of a drawing in a region's
// picture.
constexpr bool IsShadedPixel(Argb pixel) { return IsGraphicPixel(pixel) && !IsRulePixel(pixel); }

// The fills alone. Later ones replace what they cover, so a white one clears the shading beneath.
class FillMask {
 public:
  explicit FillMask(const TableRegion& region) : FillMask(region, CollectFillPathColors(region)) {}
  FillMask(const TableRegion& region, std::span<const ShadedFill> fills);

  bool IsEmpty() const { return !bitmap_; }  // there are no fills
  KeyBitmap picture() const { return bitmap_ ? KeyBitmap(*bitmap_) : KeyBitmap(); }

 private:
  LayerBitmap bitmap_;
};

// The rows of a box of which more than `share` is shaded.
CJXQDFLR_IntRangeSet CollectMarkedRows(const KeyBitmap& picture, const PixelRect& box, float share);
// Returns whether nearly every line along the axis is graphics or rules from end to end.
bool IsRectMostlyLight(const KeyBitmap& picture, const PixelRect& box, Axis axis);

// How much of a line is graphics, and how much is not: the mean of three lines along the axis.
struct LineSample {
  int painted = 0, blank = 0;
};
LineSample CountPixelsOnThreeLines(const KeyBitmap& picture, Axis axis);

// ---- Rows of pixels with their shaded stretches

// Returns none when less than half of the columns are shaded for a third of their height.
LineRuns BuildFillMaskRowMap(const TableRegion& region, std::span<const ShadedFill> fills, int first_row);
// Closes slits, and corrects rows that differ from both neighbours.
void SmoothRowRunMap(LineRuns& rows);
// Returns whether there is shading between neighbouring lines in one unbroken series of rows of the table.
bool AreFilledRowBandsContiguous(int picture_width, const LineRuns& rows, std::span<const int> positions);

}  // namespace layout
