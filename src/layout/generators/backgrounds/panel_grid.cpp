/*
 * Shortens a background run to its leading large elements when the rest of it forms a grid of
 * similar panels. The elements after the head are clustered into containers with their contents,
 * and the clusters' boxes must pass tests of size, position and distance. Then the whole list is
 * checked for strays between the panels, and the containers have to follow each other in reading
 * order. The run changes in the last step alone, so a failed test leaves it as it was.
 */
#include "layout/generators/backgrounds/panel_grid.h"

#include <algorithm>
#include <numeric>

#include "layout/elements/ink/element_color.h"
#include "layout/generators/backgrounds/painting_classes.h"

namespace layout {
namespace {

constexpr size_t kMaxPanels = 9;
constexpr double kPanelOrLarger = 0.6f;  // of the page's area

// Positions in the list of elements.
struct PanelCluster {
  std::vector<int> contained;
  int container;
};

struct Clusters {
  std::vector<PanelCluster> panels;
  // Covers the whole list of elements, not just the range, so that positions index it directly.
  std::vector<bool> is_contained;  // by position
};

// Each element with all that lies in its box, the largest first. Ends after one panel too many.
Clusters ClusterByContainment(ElementSpan elements, CJXQDFLR_IntRange range) {
  std::vector<int> positions(range.Length());
  std::iota(positions.begin(), positions.end(), range.begin);
  const auto area = [&](int position) { return BoxOf(*elements[position]).Area(); };
  // A container comes before what it holds, so the inner loop needs to look at later entries only.
  // Of equal boxes the one earlier in the list becomes the container.
  std::ranges::stable_sort(positions, std::greater(), area);

  Clusters clusters;
  clusters.is_contained.resize(elements.size());
  // Stops once a tenth panel is stored; `is_contained` is then incomplete, and the caller must
  // reject the result by its count.
  for (auto at = positions.begin(); at != positions.end() && clusters.panels.size() <= kMaxPanels; ++at) {
    if (clusters.is_contained[*at]) continue;
    PanelCluster panel{{}, *at};
    const CJXQDFLR_Rect box = BoxOf(*elements[*at]);
    for (auto other = at + 1; other != positions.end(); ++other) {
      if (clusters.is_contained[*other] || !box.Contains(BoxOf(*elements[*other]))) continue;
      clusters.is_contained[*other] = true;
      panel.contained.push_back(*other);
    }
    clusters.panels.push_back(std::move(panel));
  }
  return clusters;
}

CJXQDFLR_Rect GetIndexedElementsBBox(ElementSpan elements, const PanelCluster& panel) {
  CJXQDFLR_Rect box = BoxOf(*elements[panel.container]);
  for (const int position : panel.contained) box.Union(BoxOf(*elements[position]));
  return box;
}

// A white sheet, which is the first thing on the page.
bool BeginsWithSheet(const CJXQDFLR_ContentElement& first, const CJXQDFLR_Rect& page) {
  constexpr float kLeastWidth = 210, kLeastHeight = 150, kMaxWidth = 720, kMostHeight = 950;
  return first.GetPageObjectIndex() == 0 && GetElementColor(first) == kWhite && page.Width() >= kLeastWidth &&
         page.Height() >= kLeastHeight && page.Width() <= kMaxWidth && page.Height() <= kMostHeight &&
         NearlyCovers(BoxOf(first), page);
}

bool AreAlikeInSize(const std::vector<CJXQDFLR_Rect>& panels, const CJXQDFLR_Rect& page) {
  constexpr double kLeastSide = 0.2f, kMostVariation = 1.17f;
  const auto fits = [&](const CJXQDFLR_Rect& panel) {
    return panel.Area() <= kPanelOrLarger * page.Area() && panel.Width() >= kLeastSide * page.Width() &&
           panel.Height() >= kLeastSide * page.Height();
  };
  // Needs at least one panel, since minmax has no result for an empty range. With a smallest area
  // of 10000, a largest of 11600 passes and one of 11800 fails.
  const auto [smallest, largest] = std::ranges::minmax(panels, {}, &CJXQDFLR_Rect::Area);
  return std::ranges::all_of(panels, fits) && largest.Area() <= kMostVariation * smallest.Area();
}

// Panels that leave the middle free only from top to bottom are rather two columns.
bool IsSplitOnlyDownTheMiddle(const CJXQDFLR_Rect& all, const CJXQDFLR_Rect& page) {
  constexpr float kInset = 0.01f, kHalfStrip = 0.5f;
  const auto crosses_middle = [&](Axis axis) {
    const float middle = axis == Axis::X ? page.Center().x : page.Center().y;
    // `all` is the box around the panels, so gaps between them do not matter. On a page 600 wide
    // the strip runs from 299.5 to 300.5, and panels that all lie to the right of it do not cross
    // the middle. The inset keeps the strip's ends just inside `all`.
    return all.Contains(CJXQDFLR_Rect::FromRanges(axis, {middle - kHalfStrip, middle + kHalfStrip},
                                                  Across(all, axis).Inflated(-kInset, -kInset)));
  };
  return !crosses_middle(Axis::X) && crosses_middle(Axis::Y);
}

bool StandApart(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  constexpr float kLeastGap = 13.125f;  // points
  return std::ranges::any_of(base::kAxes, [&](Axis axis) {
    // For ranges apart the intersection is inverted: 0 to 100 and 120 to 200 give 120 to 100, a
    // length of -20 and so a gap of 20. One axis is enough.
    return -Along(a, axis).Intersection(Along(b, axis)).Length() >= kLeastGap;
  });
}

bool AllStandApart(const std::vector<CJXQDFLR_Rect>& panels) {
  for (size_t i = 0; i < panels.size(); ++i) {
    for (size_t j = i + 1; j < panels.size(); ++j) {
      if (!StandApart(panels[i], panels[j])) return false;
    }
  }
  return true;
}

// The panels' containers row by row, each row from the left.
ElementList InReadingOrder(ElementSpan elements, const Clusters& clusters,
                           const std::vector<CJXQDFLR_Rect>& boxes) {
  CJXQDFLR_RangeList rows(/*forward=*/false);
  for (const CJXQDFLR_Rect& box : boxes) rows.InsertRange(box.Vertical());
  ElementList order;
  for (const CJXQDFLR_FloatRange row : rows) {
    ElementList in_row;
    for (size_t i = 0; i < boxes.size(); ++i) {
      if (row.Contains(boxes[i].Vertical())) in_row.push_back(elements[clusters.panels[i].container]);
    }
    SortElementsByOrientation(in_row, ReadingFrame(), kLineStart);
    order.insert(order.end(), in_row.begin(), in_row.end());
  }
  return order;
}

}  // namespace

void TrimRunAtPanelGrid(ElementSpan elements, CJXQDFLR_IntRange& run) {
  if (run.Length() < 2) return;
  const CJXQDFLR_Rect page = elements[run.begin]->GetRecognizeContext().GetPageRect();
  if (!BeginsWithSheet(*elements[run.begin], page)) return;
  // The head is the sheet and the large elements directly after it; the first smaller element
  // starts the panels.
  int head_end = run.begin;
  while (head_end < run.end && BoxOf(*elements[head_end]).Area() >= kPanelOrLarger * page.Area()) ++head_end;
  if (head_end == run.end) return;

  const Clusters clusters = ClusterByContainment(elements, {head_end, run.end});
  if (clusters.panels.size() > kMaxPanels) return;
  std::vector<CJXQDFLR_Rect> boxes;
  CJXQDFLR_Rect all;
  for (const PanelCluster& panel : clusters.panels) {
    boxes.push_back(GetIndexedElementsBBox(elements, panel));
    all.Union(boxes.back());
  }
  if (!AreAlikeInSize(boxes, page) || !page.Contains(all) || IsSplitOnlyDownTheMiddle(all, page) ||
      !AllStandApart(boxes)) {
    return;
  }

  // Goes through the whole list, not just the run: text between the panels, for instance, keeps
  // the run whole.
  for (int position = 0; position < std::ssize(elements); ++position) {
    const CJXQDFLR_Rect box = BoxOf(*elements[position]);
    const bool belongs_to_head = run.begin <= position && position < head_end;
    const auto holds_it = [&](const CJXQDFLR_Rect& panel) { return panel.Contains(box); };
    if (!belongs_to_head && all.Contains(box) && std::ranges::none_of(boxes, holds_it)) return;
  }

  ElementList painted;
  for (int position = head_end; position < run.end; ++position) {
    if (!clusters.is_contained[position]) painted.push_back(elements[position]);
  }
  // Both lists hold containers alone. With the sheet at 0, slides at 1 and 4 and their contents at
  // 2, 3 and 5, `painted` holds 1 and 4; if that is the reading order, the run shrinks from [0, 6)
  // to [0, 1).
  if (painted == InReadingOrder(elements, clusters, boxes)) run.end = head_end;
}

}  // namespace layout
