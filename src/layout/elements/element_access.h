#pragma once

// What nearly every rule asks first: where is it, what is in it, when was it painted? The one header that a
// rule needs for elements of both sorts.

#include <concepts>
#include <optional>

#include "layout/basics/orientation.h"
#include "layout/basics/range_list.h"
#include "layout/elements/content_element.h"
#include "layout/elements/tree/structure_element.h"

namespace layout {

// A list or span of content elements or of structure elements.
template <class List>
concept Elements = requires(const List& list) {
  { *std::begin(list) } -> std::convertible_to<const IJXQDFLR_Element*>;
};

// ---- Boxes in page space. An element without extent has the null box, never one that is all zero.

inline CJXQDFLR_Rect BoxOf(const IJXQDFLR_Element& element, Measure measure = Measure::kGlyphs) {
  return element.GetBox(measure, Space::kPage).NullIfZero();
}

inline CJXQDFLR_Rect BoxOf(const IJXQDFLR_Element& element,
                           const std::optional<ElementRectRotation>& rotation,
                           Measure measure = Measure::kGlyphs) {
  return rotation ? element.GetTurnedBox(measure, *rotation).NullIfZero() : BoxOf(element, measure);
}

// Levelled if the frame's block is slanted; `frame.Turn` is a further step.
inline CJXQDFLR_Rect BoxOf(const IJXQDFLR_Element& element, const ReadingFrame& frame,
                           Measure measure = Measure::kGlyphs) {
  return BoxOf(element, frame.rotation(), measure);
}

// The box around all, each read as by one of the above.
template <Elements List, class... How>
CJXQDFLR_Rect BoxOf(const List& elements, const How&... how) {
  CJXQDFLR_Rect all;
  for (const IJXQDFLR_Element* element : elements) all.Union(BoxOf(*element, how...));
  return all;
}

template <Elements List>
std::vector<CJXQDFLR_Rect> BoxesOf(const List& elements) {
  std::vector<CJXQDFLR_Rect> boxes;
  boxes.reserve(std::size(elements));
  for (const IJXQDFLR_Element* element : elements) boxes.push_back(BoxOf(*element));
  return boxes;
}

// The stretches of `axis` that the elements cover.
template <Elements List>
CJXQDFLR_RangeList ProjectBoxes(const List& elements, Axis axis) {
  CJXQDFLR_RangeList covered;
  for (const IJXQDFLR_Element* element : elements) covered.InsertRange(Along(BoxOf(*element), axis));
  return covered;
}

// The slant that the element or the nearest one above it is marked with, about the centre of the marked one.
std::optional<ElementRectRotation> FindRotationAttr(const IJXQDFLR_Element& element);

// ---- Painting order

// Orders by page object, then by the characters or parts within it. This is a strict weak order.
bool ElementContentOrderLess(const CJXQDFLR_ContentElement* a, const CJXQDFLR_ContentElement* b);
void SortInPaintingOrder(ElementList& elements);

// Looks at the element itself or at all below it; returns null when there is no content.
const CJXQDFLR_ContentElement* FirstPainted(const IJXQDFLR_Element& element);
const CJXQDFLR_ContentElement* LastPainted(const IJXQDFLR_Element& element);

// ---- Reading order

// Returns which way the element's text runs on the page.
inline PageDirection TextDirection(const CJXQDFLR_StructureElement& element) {
  return element.GetOrientation().GetDirectionCode();
}

// Sorts by the edge kLineStart (along a line) or kHead (line after line). Elements at the same place keep
// their order, those without a box come last. Boxes that the frame levels are taken as upright.
void SortElementsByOrientation(ElementList& elements, const ReadingFrame& frame, LogicalEdge edge);
void SortElementsByOrientation(StructureList& elements, const ReadingFrame& frame, LogicalEdge edge);
void SortElementsByOrientation(std::vector<IJXQDFLR_Element*>& elements, const ReadingFrame& frame,
                               LogicalEdge edge);

}  // namespace layout
