/*
 * Hands loose graphics to the detected figure boxes and turns the groups that hold up into figure
 * regions. FindFigure picks a box for each candidate or reports a path as shared; shared paths are
 * then cut by SplitSharedPath, whose pieces join the groups. Groups and pieces are indexed like
 * the boxes, so the boxes must keep their order throughout. What is refused returns to the loose
 * elements.
 */
#include "layout/processors/detection/figures/figures.h"

#include <algorithm>

#include "layout/elements/path_element.h"
#include "layout/processors/detection/box_lists.h"
#include "layout/processors/detection/figures/marks.h"

namespace layout {
namespace {

using Box = CJXQDFLR_DetectedBox;

constexpr float kTouches = 0.001f, kClose = 2.5f;

// ---- To which figure does a graphic belong?

// A rule along an edge of the figure, or a dot, that does not quite touch it.
bool IsNearMark(const CJXQDFLR_Rect& figure, const CJXQDFLR_Rect& mark) {
  constexpr float kLargest = 1.1f, kReach = 0.05f, kSlender = 5;
  if (mark.Height() >= kLargest * figure.Height() || mark.Width() >= kLargest * figure.Width()) return false;
  // Where the two are apart, the intersection has a negative size equal to the gap. With the
  // figure's right edge at 100 and the mark's left edge at 102 the width is -2, which passes
  // because a gap of up to 2.5, or a twentieth of the mark if that is more, is allowed.
  const CJXQDFLR_Rect between = figure.Intersection(mark);  // inverted by the distance
  if (-between.Height() > std::max(kReach * mark.Height(), kClose) ||
      -between.Width() > std::max(kReach * mark.Width(), kClose)) {
    return false;
  }
  const bool is_within_width = FloatRangesOverlapByRatio(figure.Horizontal(), mark.Horizontal(), kNearlyAll);
  const bool is_within_height = FloatRangesOverlapByRatio(figure.Vertical(), mark.Vertical(), kNearlyAll);
  const auto is_rule = [](float thickness, float length) {
    return thickness < kClose && length > kSlender * thickness;
  };
  const bool is_beside = mark.left >= figure.right || mark.right <= figure.left;
  const bool is_above_or_below = mark.bottom >= figure.top || mark.top <= figure.bottom;
  return (is_within_width && is_above_or_below && is_rule(mark.Height(), mark.Width())) ||
         (is_within_height && is_beside && is_rule(mark.Width(), mark.Height())) ||
         ((is_within_width || is_within_height) && mark.IsDotLike());
}

struct Place {
  int figure = -1;         // where it belongs
  bool is_shared = false;  // a path that several figures have a part of
};

// An overlap beats nearness: a near mark counts only when no box overlaps the graphic, and then
// the first such box wins. An image or shading goes to the box with the largest share of it, if
// that is at least half. A path must lie more than half in one box and touch no other.
Place FindFigure(const CJXQDFLR_ContentElement& graphic, const DetectedBoxes& figures) {
  constexpr float kHalf = 0.5f;
  constexpr int kMaxParts = 200;
  const CJXQDFLR_Rect own = BoxOf(graphic);
  int best = -1, near = -1, mostly_inside = 0, partly_inside = 0;
  float best_share = 0;
  for (int i = 0; i < static_cast<int>(figures.size()); ++i) {
    const float common = IntersectionArea(figures[i].rect, own);
    if (common >= kTouches) {
      const float share = common / (own.Area() + 1e-5f);
      if (share > best_share) {
        best_share = share;
        best = i;
      }
      ++(share > kHalf ? mostly_inside : partly_inside);
    } else if (near < 0 && graphic.IsPath() && IsNearMark(figures[i].rect, own)) {
      near = i;
    }
  }
  if (best < 0) return {near};
  if (!graphic.IsPath()) return {best_share >= kHalf ? best : -1};
  if (mostly_inside == 1 && partly_inside == 0) return {best};
  // A path with 60% in one box and 30% in another is shared. With 40% in a single box and none
  // elsewhere it is not, and stays loose.
  return {-1, mostly_inside + partly_inside > 1 && graphic.GetCharIntRange().Length() <= kMaxParts};
}

// ---- Paths that were drawn over several figures in one go

// Gives each segment of an outline to the figure that it lies in. Returns the segments that lie in none.
ElementList SplitSharedPath(CJXQDFLR_PathElement& path, const DetectedBoxes& figures,
                            std::vector<ElementList>& pieces) {
  constexpr int kMaxParts = 100;
  const CJXQDFLR_Rect own = BoxOf(path);
  const CJXQDFLR_IntRange parts = path.GetCharIntRange();
  const auto meeting = std::ranges::count_if(
      figures, [&](const Box& figure) { return IntersectionArea(figure.rect, own) > kTouches; });
  // A path that fails here is returned whole, as its own leftover, so the caller can put it back
  // among the loose ones.
  if (meeting < 2 || parts.Length() < 2 || parts.Length() > kMaxParts || path.GetShapePartCount() > 0) {
    return {&path};
  }
  ElementList left;
  CJXQDFLR_PathElement* piece = &path;
  for (int part = parts.begin; part < parts.end; ++part) {
    // The box is read and the tail split off before the piece is handed out, so each piece holds
    // one segment. Part numbers run on through the tails: for parts 4 to 6, the first cut is at 5,
    // the next at 6, and the last piece needs none.
    const CJXQDFLR_Rect box = piece->GetSegmentRect(part);
    CJXQDFLR_PathElement* rest = part + 1 < parts.end ? &piece->SplitOffTail(part + 1) : nullptr;
    const auto figure = std::ranges::find_if(
        figures, [&](const Box& each) { return each.rect.NearlyContains(box, kNearlyAll); });
    (figure == figures.end() ? left : pieces[figure - figures.begin()]).push_back(piece);
    piece = rest;
  }
  return left;
}

}  // namespace

void CollectFigures(Claim& claim) {
  constexpr float kLeastCovered = 0.025f;
  struct Group {
    ElementList elements;
    float area = 0;
  };
  std::vector<Group> groups(claim.boxes.size());
  ElementList shared;
  TakeElements(claim.leaf.loose, [&](CJXQDFLR_ContentElement& element) {
    const bool is_graphic = element.IsPath() || element.IsImage() || element.IsShading();
    if (!is_graphic || !claim.candidates.contains(&element)) return false;
    const Place place = FindFigure(element, claim.boxes);
    if (place.is_shared) shared.push_back(&element);
    // A shared path leaves the loose list too, though no group has it yet. Its segments come back
    // from the split below; otherwise it would stand in two places.
    if (place.figure < 0) return place.is_shared;
    groups[place.figure].elements.push_back(&element);
    groups[place.figure].area += BoxOf(element).Area();
    return true;
  });

  std::vector<ElementList> pieces(claim.boxes.size());
  for (CJXQDFLR_ContentElement* path : shared) {
    AppendElements(claim.leaf.loose, SplitSharedPath(*AsPathElement(path), claim.boxes, pieces));
  }
  for (size_t i = 0; i < groups.size(); ++i) {
    Group& group = groups[i];
    const CJXQDFLR_Rect& box = claim.boxes[i].rect;
    AppendElements(group.elements, pieces[i]);
    if (group.elements.empty()) continue;
    // A box of 100 by 100 needs graphics whose boxes add up to at least 250. The area was summed
    // before any path was split, so a group with split pieces is exempt from this test.
    const bool is_sparse = pieces[i].empty() && kLeastCovered * box.Area() > group.area;
    // Marks that are merely near a box cannot make a figure by themselves, since together they
    // must overlap it.
    if (IntersectionArea(box, BoxOf(group.elements)) < kTouches || is_sparse) {
      AppendElements(claim.leaf.loose, group.elements);
    } else {
      claim.leaf.regions.push_back({Decoration::kFigure, std::move(group.elements)});
    }
  }
}

}  // namespace layout
