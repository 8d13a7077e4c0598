#pragma once

// A small picture of some elements that knows which element painted what, so that the picture can be cut into
// regions and the elements follow.

#include "layout/elements/layers/element_groups.h"
#include "layout/elements/layers/layer_bitmap.h"

namespace layout {

// Keeps a picture within 175 by 175 pixels: a larger section gets larger cells.
void AdjustGridUnit(CJXQDFLR_PixelGrid& grid);
// Two pixels where the section's own picture has one, if they are not too many.
CJXQDFLR_PixelGrid FinerFigureGrid(CJXQDFLR_PixelGrid grid);

enum class FigureLook : uint8_t {
  kAsDrawn,
  kForBorders,  // filled frames and rows of dashes are taken apart into their rules
};

class FigurePicture {
 public:
  FigurePicture(const CJXQDFLR_PixelGrid& grid, ElementSpan elements, FigureLook look = FigureLook::kAsDrawn);

  // Returns false without elements, and for a grid that gets no bitmap.
  explicit operator bool() const { return bitmap_ != nullptr; }
  // The picture is trimmed to the paint.
  KeyBitmap picture() const { return bitmap_ ? KeyBitmap(*bitmap_) : KeyBitmap(); }

  // Returns for each element the index of the region that all its ink in `channel` lies in, if there is no
  // other ink; -1 for an element that lies in none or in several.
  std::vector<int> FindRegionOfEach(std::span<const PixelRegion> regions, Argb channel = ~kKeyBlank) const;
  // Returns what the element at `index` paints; empty when that is nothing.
  PixelRect PaintedBoxOf(size_t index) const { return BoxAround(StrokesOf(index)); }
  // Returns whether the element at `index` paints something, and only within `box` of the picture.
  bool PaintsOnlyWithin(size_t index, const PixelRect& box) const;

 private:
  std::span<const KeyStroke> StrokesOf(size_t index) const;

  std::vector<KeyStroke> strokes_;   // of all elements, counted in the picture
  std::vector<size_t> stroke_ends_;  // by element
  LayerBitmap bitmap_;
};

// The region alone, and of its pixels only the kept bits. Null when there is no memory for it.
LayerBitmap CutOutRegion(const KeyBitmap& picture, const PixelRegion& region, Argb kept_bits);

}  // namespace layout
