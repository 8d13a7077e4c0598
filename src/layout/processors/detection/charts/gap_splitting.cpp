/*
 * Cuts groups of elements at their widest blank, again and again until no cut is found or
 * accepted. SplitAtGap makes a single cut along one axis; SplitAtGaps feeds the parts back into a
 * queue, and SplitGroupAtYGap stops after one.
 */
#include "layout/processors/detection/charts/gap_splitting.h"

#include <deque>

#include "layout/processors/detection/detected_leaf.h"

namespace layout {
namespace {

std::optional<SplitGroup> SplitAtGap(ElementSpan group, Axis axis, float least, float most,
                                     ElementList& without_box) {
  // The boxes are laid onto the axis, and what they leave uncovered are the gaps. In a group of
  // 400 by 200, a share of 0.05 asks for 10 points.
  const CJXQDFLR_RangeList covered = ProjectBoxes(group, axis);
  const int index = covered.ExtremeGapIndex(Extreme::kLargest);
  if (index < 0) return std::nullopt;
  const CJXQDFLR_FloatRange gap = covered.GapAt(index);
  const float side = BoxOf(group).ShortSide();
  if (gap.Length() < least * side || gap.Length() > most * side) return std::nullopt;
  SplitGroup parts;
  without_box.clear();
  for (CJXQDFLR_ContentElement* element : group) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    (box.IsInvalid()                            ? without_box
     : Along(box, axis).Center() < gap.Center() ? parts.first
                                                : parts.second)
        .push_back(element);
  }
  // Elements whose box has only one of the two extents lie on a side of the gap, but in no part.
  if (parts.first.empty() || parts.second.empty()) return std::nullopt;
  return parts;
}

}  // namespace

std::vector<ElementList> SplitAtGaps(std::vector<ElementList> groups, const GapLimits& limits,
                                     AcceptSplit accept, ElementList& left_over) {
  std::vector<ElementList> whole;
  ElementList without_box;
  // Both parts of a cut are smaller than their group, so this ends. Groups come out in the order
  // they are finished, not by place.
  for (std::deque<ElementList> queue(groups.begin(), groups.end()); !queue.empty(); queue.pop_front()) {
    const ElementList group = queue.front();
    if (group.empty()) continue;
    std::optional<SplitGroup> parts =
        SplitAtGap(group, Axis::X, limits.least_across, limits.most_across, without_box);
    // Side by side goes first; one above the other is tried only when that fails or is refused.
    if (!parts || !accept(*parts)) {
      parts = SplitAtGap(group, Axis::Y, limits.least_down, kAnyGap, without_box);
      if (parts && !accept(*parts)) parts.reset();
    }
    if (!parts) {
      whole.push_back(group);
      continue;
    }
    // Only now is the cut certain. A refused one leaves its elements in the group.
    AppendElements(left_over, without_box);
    queue.push_back(std::move(parts->first));
    queue.push_back(std::move(parts->second));
  }
  return whole;
}

std::optional<SplitGroup> SplitGroupAtYGap(ElementSpan group, float least_gap, ElementList& left_over) {
  ElementList without_box;
  std::optional<SplitGroup> parts = SplitAtGap(group, Axis::Y, least_gap, kAnyGap, without_box);
  if (parts) AppendElements(left_over, without_box);
  return parts;
}

}  // namespace layout
