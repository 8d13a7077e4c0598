/*
 * Picks, splits and measures lists of content elements, either by their boxes along an axis or by
 * the index of their page object. SplitElementsAtGap and RemoveElementsFoundIn shorten the list
 * they are given and keep the order of what remains; the other functions only read their lists.
 * Splitting and picking by extent go by the font-clipped box, through ExtentOf, while projections
 * and the union-box test go by the glyph box, so the two can differ for the same element.
 */
#include "layout/elements/element_boxes.h"

#include <unordered_set>

#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

using ElementSet = std::unordered_set<const CJXQDFLR_ContentElement*>;

CJXQDFLR_FloatRange ExtentOf(const CJXQDFLR_ContentElement& element, Axis axis) {
  return Along(BoxOf(element, Measure::kFontClipped), axis);
}

}  // namespace

// The two unclipped kinds pass through BoxOf, which turns an all-zero box into the null box. The
// boxes within the clip are returned just as the element gives them.
CJXQDFLR_Rect ElementBoxByKind(const CJXQDFLR_ContentElement& element, BoxKind kind) {
  switch (kind) {
    case BoxKind::kGlyphs:
      return BoxOf(element);
    case BoxKind::kFontClippedInClip:
      return element.GetClippedFontClippedBBox();
    case BoxKind::kGlyphsInClip:
      return element.GetClippedBBox();
    case BoxKind::kFontClipped:
      break;
  }
  return BoxOf(element, Measure::kFontClipped);
}

CJXQDFLR_Rect BoxAround(std::span<const CJXQDFLR_Rect> boxes) {
  CJXQDFLR_Rect around;
  for (const CJXQDFLR_Rect& box : boxes) around.Union(box);
  return around;
}

CJXQDFLR_Rect UniteElementBoxes(ElementSpan elements, BoxKind kind) {
  CJXQDFLR_Rect all;
  for (const CJXQDFLR_ContentElement* element : elements) all.Union(ElementBoxByKind(*element, kind));
  return all;
}

// ---- By their place along an axis

ElementList CollectElementsInExtent(ElementSpan elements, const CJXQDFLR_FloatRange& range, Axis axis) {
  ElementList found;
  if (!range.HasLength()) return found;
  std::ranges::copy_if(elements, std::back_inserter(found), [&](const CJXQDFLR_ContentElement* element) {
    return ExtentOf(*element, axis).Intersects(range);
  });
  return found;
}

// An example with the range 10 to 30.004, widened to 9.995 to 30.009: an element from 20 to 30 is
// taken, one from 0 to 10 stays. One from 5 to 25 sticks out, but its centre at 15 lies inside, so
// it is taken only with Centres::kCount. An element without a box stays.
ElementList SplitElementsAtGap(ElementList& elements, const CJXQDFLR_FloatRange& range, Axis axis,
                               Centres centres) {
  constexpr float kSlack = 0.005f;
  if (!range.HasLength()) return {};
  const CJXQDFLR_FloatRange side = range.Inflated(kSlack, kSlack);
  const auto stays = [&](const CJXQDFLR_ContentElement* element) {
    CJXQDFLR_FloatRange extent = ExtentOf(*element, axis);
    // Only the upper end is moved out, so the test is a little stricter there than at the lower
    // end.
    if (extent.IsValid()) extent.hi += kEpsilon;
    return !side.Contains(extent) && !(centres == Centres::kCount && side.ContainsValue(extent.Center()));
  };
  // The partition is stable, so a list in painting order yields two lists in painting order.
  const auto first_taken = std::ranges::stable_partition(elements, stays).begin();
  // The copy has to be made before the erase, which invalidates the iterator.
  const ElementList taken(first_taken, elements.end());
  elements.erase(first_taken, elements.end());
  return taken;
}

// Compares the span from the lowest to the highest centre, not each centre. Centres at 5 and 25
// therefore count as split by a range from 10 to 20, although neither lies in it.
bool ElementCentreSpanUnsplit(ElementSpan elements, const CJXQDFLR_FloatRange& range, Axis axis) {
  if (elements.empty()) return false;
  CJXQDFLR_FloatRange centres;
  for (const CJXQDFLR_ContentElement* element : elements) centres.AddValue(ExtentOf(*element, axis).Center());
  return range.Contains(centres) || !range.Intersection(centres).IsValid();
}

bool ElementLeftLess(const CJXQDFLR_ContentElement* a, const CJXQDFLR_ContentElement* b) {
  return BoxOf(*a, Measure::kFontClipped).left < BoxOf(*b, Measure::kFontClipped).left;
}

bool ElementRightGreater(const CJXQDFLR_ContentElement* a, const CJXQDFLR_ContentElement* b) {
  return BoxOf(*a, Measure::kFontClipped).right > BoxOf(*b, Measure::kFontClipped).right;
}

bool ElementTopGreater(const CJXQDFLR_ContentElement* a, const CJXQDFLR_ContentElement* b) {
  return BoxOf(*a, Measure::kFontClipped).top > BoxOf(*b, Measure::kFontClipped).top;
}

// The united box also covers the space between the two, so an element that lies there and touches
// neither of them counts.
bool AnyElementInUnionBox(ElementSpan elements, const IJXQDFLR_Element& a, const IJXQDFLR_Element& b) {
  const CJXQDFLR_Rect both = BoxOf(a).United(BoxOf(b));
  return std::ranges::any_of(
      elements, [&both](const CJXQDFLR_ContentElement* element) { return BoxOf(*element).Intersects(both); });
}

CJXQDFLR_RangeList BuildProjectionRangeList(ElementSpan elements, const ReadingFrame& frame,
                                            LogicalEdge edge) {
  CJXQDFLR_RangeList covered = ProjectBoxes(elements, AxisOf(frame.SideOf(edge)));
  // Coordinates grow upwards, so upright lines, read from the top down, have a negative sign and
  // the list is walked backward.
  covered.forward = frame.Sign(edge) > 0;
  return covered;
}

// ---- By page object

CJXQDFLR_IntRange ElementIndexRange(ElementSpan elements) {
  CJXQDFLR_IntRange all;
  for (const CJXQDFLR_ContentElement* element : elements) all.AddIndex(element->GetPageObjectIndex());
  return all;
}

void RemoveElementsFoundIn(ElementList& elements, ElementSpan other) {
  const ElementSet removed(other.begin(), other.end());
  std::erase_if(elements, [&removed](const auto* element) { return removed.contains(element); });
}

ElementList CollectElementsBetweenIndices(ElementSpan elements, ElementSpan excluded, int first, int last) {
  ElementList between;
  // Fewer than two steps apart, no index fits in between, as with 2 and 3. The difference is taken
  // in 64 bits so that extreme bounds cannot overflow.
  if (int64_t{last} - first < 2) return between;
  const ElementSet left_out(excluded.begin(), excluded.end());
  for (CJXQDFLR_ContentElement* element : elements) {
    // This comes before the check against `last`, so an excluded element never ends the walk.
    if (left_out.contains(element)) continue;
    // Relies on a list in painting order; in any other order, fitting elements behind this one
    // would be lost.
    if (element->GetPageObjectIndex() >= last) break;
    if (element->GetPageObjectIndex() > first) between.push_back(element);
  }
  return between;
}

// Adds to what the map already holds, so several lists can be gathered by repeated calls.
void CollectCharRangesByPageObject(ElementSpan elements, std::map<int, CJXQDFLR_IntRangeSet>& ranges) {
  for (const CJXQDFLR_ContentElement* element : elements)
    ranges[element->GetPageObjectIndex()].InsertRange(element->GetCharIntRange());
}

bool ContentFromSinglePageObject(const CJXQDFLR_StructureElement& element) {
  const ElementList content = GetContentElementsDeep(element);
  if (content.size() < 2) return false;
  int last = -1;
  for (const CJXQDFLR_ContentElement* piece : content) {
    if (last >= 0 && piece->GetPageObjectIndex() != last) return false;
    last = piece->GetPageObjectIndex();
  }
  return true;
}

}  // namespace layout
