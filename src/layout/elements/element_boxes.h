#pragma once

// Lists of elements by their place: around which box, on which side of a gap, in which stretch of the drawing
// order?

#include <map>
#include <utility>

#include "layout/elements/element_access.h"

namespace layout {

// Which box of an element a rule goes by.
enum class BoxKind : char {
  kFontClipped = 'p',
  kGlyphs = 'q',
  kFontClippedInClip = 'r',
  kGlyphsInClip = 's',
};

CJXQDFLR_Rect ElementBoxByKind(const CJXQDFLR_ContentElement& element, BoxKind kind = BoxKind::kFontClipped);
// Returns the box around all; null when none has a box.
CJXQDFLR_Rect UniteElementBoxes(ElementSpan elements, BoxKind kind = BoxKind::kFontClipped);

// Returns the box around all boxes; null when there are none.
CJXQDFLR_Rect BoxAround(std::span<const CJXQDFLR_Rect> boxes);
// The box with another extent along the axis.
constexpr CJXQDFLR_Rect CombineRectFromExtents(const CJXQDFLR_Rect& rect, CJXQDFLR_FloatRange along,
                                               Axis axis) {
  return CJXQDFLR_Rect::FromRanges(axis, along, Across(rect, axis));
}

// ---- By their place along an axis. Each goes by its font-clipped box.

// Returns those that intersect `range`.
ElementList CollectElementsInExtent(ElementSpan elements, const CJXQDFLR_FloatRange& range, Axis axis);
// Takes those out of `elements` that lie within `range`; by their centres, too, if asked.
enum class Centres : bool { kDoNotCount, kCount };
ElementList SplitElementsAtGap(ElementList& elements, const CJXQDFLR_FloatRange& range, Axis axis,
                               Centres centres);

// Returns whether the centres lie all within `range` or all outside it; false without elements.
bool ElementCentreSpanUnsplit(ElementSpan elements, const CJXQDFLR_FloatRange& range, Axis axis);

// These serve sorting: from the left, from the right, from the top.
bool ElementLeftLess(const CJXQDFLR_ContentElement* a, const CJXQDFLR_ContentElement* b);
bool ElementRightGreater(const CJXQDFLR_ContentElement* a, const CJXQDFLR_ContentElement* b);
bool ElementTopGreater(const CJXQDFLR_ContentElement* a, const CJXQDFLR_ContentElement* b);

// Returns whether one of the elements meets the box around the other two.
bool AnyElementInUnionBox(ElementSpan elements, const IJXQDFLR_Element& a, const IJXQDFLR_Element& b);

// The stretches that the elements cover along a line (kLineStart) or from line to line (kHead), walked as
// they are read.
CJXQDFLR_RangeList BuildProjectionRangeList(ElementSpan elements, const ReadingFrame& frame,
                                            LogicalEdge edge);

// ---- By page object

// Returns the range from the first to behind the last index; null without elements.
CJXQDFLR_IntRange ElementIndexRange(ElementSpan elements);
void RemoveElementsFoundIn(ElementList& elements, ElementSpan other);
// Returns those painted after the object `first` and before `last` that `excluded` does not list, up to the
// first that comes later.
ElementList CollectElementsBetweenIndices(ElementSpan elements, ElementSpan excluded, int first, int last);
// Adds the characters, or parts, of each page object that the elements hold.
void CollectCharRangesByPageObject(ElementSpan elements, std::map<int, CJXQDFLR_IntRangeSet>& ranges);

// Returns whether there are several content elements below it, all pieces of one page object.
bool ContentFromSinglePageObject(const CJXQDFLR_StructureElement& element);

}  // namespace layout
