/*
 * Groups table elements that lie outside the cells and measures how such a group relates to the
 * table. A caller can cut groups at blanks, break up thin ones or part text from graphics, then
 * ask whether a group fits a cell or where it stands against the cells. FindGroupPlacement builds
 * on ComputeGroupColor, whose 0 stands for no single colour. Nothing is kept between calls; the
 * two cutting functions rewrite the list they are given.
 */
#include "layout/generators/tables/cells/outside_groups.h"

#include <cmath>

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"

namespace layout {
namespace {

// Sorts elements into the strips between the wide blanks across `axis`, from the lowest on. What has no box
// goes into the first.
ElementGroups SplitAtBlanks(const ElementList& group, Axis axis, float gap) {
  CJXQDFLR_RangeList covered = ProjectBoxes(group, axis);
  std::vector<float> cuts;
  for (int i = 0; i < covered.GapCount(); ++i) {
    const CJXQDFLR_FloatRange blank = covered.GapAt(i);
    if (blank.Length() > gap) cuts.push_back(blank.Center());
  }
  ElementGroups strips(cuts.size() + 1);
  for (CJXQDFLR_ContentElement* element : group) {
    // A blank crosses no box, so the lower edge alone tells the strip. With boxes at 0 to 10 and
    // 30 to 40 and a gap of 5, the cut is at 20: 0 finds that cut and goes to strip 0, 30 runs
    // past the last cut into strip 1.
    const float begin = Along(BoxOf(*element), axis).lo;
    const auto strip = std::isnan(begin) ? cuts.begin() : std::ranges::lower_bound(cuts, begin);
    strips[strip - cuts.begin()].push_back(element);
  }
  return strips;
}

// Overlaps count twice, so the coverage built on this can exceed 1.
float SumOfAreas(ElementSpan elements) {
  float sum = 0;
  for (const CJXQDFLR_ContentElement* element : elements) sum += BoxOf(*element).Area();
  return sum;
}

}  // namespace

// Works off a stack. Strips go back on it, since a cut one way can open a blank the other way, and
// a group is whole only when neither direction has a wide blank. Strips are pushed from the lowest
// on and popped from the back, which gives the promised order.
void SplitGroupsAtGaps(ElementGroups& groups, float gap) {
  ElementGroups whole, waiting = std::move(groups);
  while (!waiting.empty()) {
    const ElementList group = std::move(waiting.back());
    waiting.pop_back();
    ElementGroups strips = SplitAtBlanks(group, Axis::Y, gap);
    if (strips.size() == 1) strips = SplitAtBlanks(group, Axis::X, gap);
    if (strips.size() == 1) {
      whole.push_back(group);
    } else {
      waiting.insert(waiting.end(), strips.begin(), strips.end());
    }
  }
  groups = std::move(whole);
}

void ExplodeSparseGroups(ElementGroups& groups, float least_coverage) {
  ElementGroups dense;
  for (ElementList& group : groups) {
    if (ElementAreaCoverage(group) >= least_coverage) {
      dense.push_back(std::move(group));
    } else {
      for (CJXQDFLR_ContentElement* element : group) dense.push_back({element});
    }
  }
  groups = std::move(dense);
}

ElementGroups SeparateTextGroupsFromGraphics(ElementSpan elements) {
  ElementList graphics(elements.begin(), elements.end());
  const ElementList text =
      TakeElementsIf(graphics, [](const auto& element) { return element.IsOrCarriesText(); });
  ElementGroups groups = GroupElementsByExactIndexRuns(text);
  groups.push_back(std::move(graphics));
  return groups;
}

bool AnyCellHoldsTextOrGraphic(const ElementGroups& groups) {
  return std::ranges::any_of(groups, [](const ElementList& group) {
    return std::ranges::any_of(group, [](const auto* element) { return element->IsOrCarriesText(); });
  });
}

bool HasGraphicCoveringGroup(ElementSpan elements) {
  constexpr float kNearlyAll = 0.95f;
  const CJXQDFLR_Rect all = BoxOf(elements);
  return std::ranges::any_of(elements, [&](const CJXQDFLR_ContentElement* element) {
    return !element->IsOrCarriesText() && BoxOf(*element).NearlyContains(all, kNearlyAll);
  });
}

float ElementAreaCoverage(ElementSpan elements) {
  const float area = BoxOf(elements).Area();
  return area < kEpsilon ? 0 : SumOfAreas(elements) / area;
}

bool GroupLiesInCellRect(const BoxGrid& cells, ElementSpan group, float unit) {
  constexpr float kMostGrowth = 0.1f, kLeastShare = 0.55f;
  const CJXQDFLR_Rect box = BoxOf(group);
  if (!box.HasArea()) return false;
  return std::ranges::any_of(cells.Meeting(box), [&](int index) {
    const CJXQDFLR_Rect& cell = cells[index];
    // A small overhang is allowed in proportion: with a cell of 40 by 20 and a unit of 5, the
    // growth is 4 and 2.
    if (cell.Inflated(std::min(unit, kMostGrowth * cell.Width()), std::min(unit, kMostGrowth * cell.Height()))
            .Contains(box)) {
      return true;
    }
    // A group that sticks out further still counts if 55 percent of it lies inside and the full
    // `unit` takes in the rest. The area check above keeps this from dividing by zero.
    return cell.Intersection(box).Area() / box.Area() >= kLeastShare &&
           cell.Inflated(unit, unit).Contains(box);
  });
}

Argb ComputeGroupColor(const ElementList& group) {
  constexpr float kNearlyAll = 0.9f;
  Argb mixed = 0;
  CJXQDFLR_Rect covered;
  for (size_t i = 0; i < group.size(); ++i) {
    const CJXQDFLR_ContentElement& element = *group[i];
    // The rest of the group may be scanned for each element, so the budget is charged with what is
    // left of it; once it is spent, the answer is 0.
    if (element.IsText() || !element.GetRecognizeContext().budget.Spend(std::ssize(group) - i)) return 0;
    const CJXQDFLR_Rect box = BoxOf(element);
    if (covered.HasArea() && !covered.Contains(box) && !box.Contains(covered)) {
      const auto agree = [&](Axis axis) {
        return FloatRangesOverlapByRatio(Along(covered, axis), Along(box, axis), kNearlyAll) &&
               FloatRangesOverlapByRatio(Along(box, axis), Along(covered, axis), kNearlyAll);
      };
      // Boxes side by side must line up in at least one direction, or the union would take in
      // ground that none of them covers.
      if (!agree(Axis::X) && !agree(Axis::Y)) return 0;
    }
    if (covered.HasArea()) {
      covered.Union(box);
    } else {
      covered = box;
    }

    const auto is_painted_over = [&](auto also) {
      return std::any_of(group.begin() + i + 1, group.end(), [&](const CJXQDFLR_ContentElement* later) {
        return later->GetPageObjectIndex() > element.GetPageObjectIndex() &&
               BoxOf(*later).NearlyContains(box, kNearlyAll) && also(*later);
      });
    };
    const auto both_are_opaque = [&](const CJXQDFLR_ContentElement& later) {
      return !element.LetsContentShowThroughIn(BoxOf(later)) && !later.LetsContentShowThroughIn(box);
    };
    // Hidden under a later opaque graphic, it adds no colour, though its box already counts in
    // `covered`.
    if (!element.LetsContentShowThrough() && is_painted_over(both_are_opaque)) continue;

    const std::optional<Argb> found = GetElementColor(element);
    if (!found) return 0;
    Argb color = *found;
    if (color >> 24 == 0 && is_painted_over([](const auto&) { return true; })) color = 0;
    if (mixed != 0) {
      if (ColorsDiffer(mixed, color)) return 0;
      const auto mean = [&](int shift) {
        return ((mixed >> shift & 0xFF) + (color >> shift & 0xFF)) / 2 << shift;
      };
      // Alpha stays that of `mixed`, and each channel is averaged: 0x10 and 0x14 give 0x12.
      color = (mixed & 0xFF000000) | mean(16) | mean(8) | mean(0);
    }
    mixed = color;
  }
  return mixed;
}

GroupPlacement FindGroupPlacement(const ElementList& group, const CJXQDFLR_IntRangeSet& cell_indices,
                                  const CJXQDFLR_Rect& section) {
  constexpr float kNearlyAll = 0.98f;
  constexpr Argb kLeastOpaque = 210;
  const auto is_text = [](const CJXQDFLR_ContentElement* element) { return element->IsText(); };
  const float least_area = kNearlyAll * section.Area();
  // The sum of areas turns away scattered pieces in a wide box, the intersection a large group
  // that lies elsewhere.
  if (cell_indices.IsEmpty() || std::ranges::any_of(group, is_text) || least_area > SumOfAreas(group) ||
      least_area > section.Intersection(BoxOf(group)).Area()) {
    return {};
  }
  const Argb color = ComputeGroupColor(group);
  const CJXQDFLR_IntRange own = CollectElementIndexRanges(group).Extent(), cells = cell_indices.Extent();
  // The ranges are half open: own indices that end at 3 lie behind cells that begin at 3. A colour
  // of 0 has no alpha and so also means background.
  const Placement placement = own.end <= cells.begin || color >> 24 < kLeastOpaque ? Placement::kBackground
                              : own.begin >= cells.end                             ? Placement::kForeground
                                                                                   : Placement::kFlat;
  return {placement, color};
}

}  // namespace layout
