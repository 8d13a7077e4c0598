#pragma once

// Do elements fill an area, or do they fall apart?

#include "layout/elements/element_access.h"
#include "layout/elements/layers/pixel_grid.h"

namespace layout {

// A grid of some hundred cells over the box, of `cell` if that comes to as many. Nothing for a box without
// area.
std::optional<CJXQDFLR_PixelGrid> MakeThumbnailGrid(const CJXQDFLR_Rect& box, float cell);

// Returns whether the elements stand in two to four blocks, side by side or one below the other.
bool HasFewWideGaps(ElementSpan elements, float cell);
// Returns whether most of their area belongs to paths that draw the frames and grids of tables.
bool IsMostlyGridMarked(ElementSpan elements, float cell);
// Returns whether one of the elements that meet `box` stands by itself in a gap of what covers it.
bool HasElementInGap(const PerAxis<CJXQDFLR_RangeList>& covered, const CJXQDFLR_Rect& box,
                     ElementSpan elements);

// How densely things lie.
struct Coverage {
  void Add(const CJXQDFLR_Rect& box) {
    ++count;
    all.Union(box);
    area += box.Area();
  }
  // Returns whether it is a drawing of thousands of small things that leave hardly a gap, such as a map.
  bool IsCrowded() const { return count > 1000 && area > 0.75 * all.Area(); }

  int count = 0;
  CJXQDFLR_Rect all;
  float area = 0;  // the sum of all areas
};

// Adds to both lists; detected regions count as graphics.
void SplitTextAndGraphics(ElementSpan elements, ElementList& text, ElementList& graphics);

}  // namespace layout
