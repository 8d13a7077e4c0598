/*
 * Sorts elements by place, with a different test in each function: containment in one of two pixel
 * boxes, the side of a middle line, or the share of area inside a box.
 */
#include "layout/generators/tables/cuts/element_sharing.h"

namespace layout {

SidedElements SortElementsIntoCellRects(const TableRegion& region, ElementSpan elements,
                                        const PixelRect& first, const PixelRect& second) {
  SidedElements sides;
  for (CJXQDFLR_ContentElement* element : elements) {
    const std::optional<PixelRect> box = region.PixelBox(*element);
    const bool is_first = box && first.Contains(*box);
    const bool is_second = box && !is_first && second.Contains(*box);
    (is_first ? sides.first : is_second ? sides.second : sides.rest).push_back(element);
  }
  // Leftovers are merged into a side just when the first rectangle is one pixel row high;
  // otherwise callers find them in rest.
  if (!sides.rest.empty() && first.height == 1) MergeLooseTextIntoShorterList(sides);
  return sides;
}

SidedElements SplitElementsByMidline(ElementSpan elements, const CJXQDFLR_Rect& box, Axis axis) {
  const float middle = Across(box, axis).Center();
  SidedElements sides;
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect own = BoxOf(*element, Measure::kFontClipped);
    // An element with an empty box goes into none of the lists.
    if (own.IsEmpty()) continue;
    const CJXQDFLR_FloatRange extent = Across(own, axis);
    // Touching the middle counts as lying across: with a middle of 197, a text from 164 to 230
    // goes to rest.
    const bool is_high = extent.lo > middle, is_low = extent.hi < middle;
    // What comes first is above, or on the left.
    const bool is_first = axis == Axis::X ? is_high : is_low;
    (is_first ? sides.first : is_high || is_low ? sides.second : sides.rest).push_back(element);
  }
  return sides;
}

InsideOutside SplitElementsByRect(const TableRegion& region, ElementSpan elements, const PixelRect& box) {
  InsideOutside parts;
  for (CJXQDFLR_ContentElement* element : elements) {
    const std::optional<PixelRect> place = region.PixelBox(*element);
    // More than half the area is enough: of 12 pixels, 7 must lie in the box. An element without a
    // pixel box is outside.
    const bool is_inside =
        place && (box.Contains(*place) || place->Area() / 2 < place->Intersection(box).Area());
    (is_inside ? parts.inside : parts.outside).push_back(element);
  }
  return parts;
}

}  // namespace layout
