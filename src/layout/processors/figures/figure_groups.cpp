/*
 * Turns the detected figure boxes into lists of the tree elements that make up each figure. A
 * breadth-first walk compares the elements with the regions and gathers members where one lies
 * inside. The merge then joins neighbouring groups, and the filter comes last, because a label or
 * thin stroke that would fail alone may by then be part of a larger group. The tree is only read
 * here: groups hold pointers to its elements, and so depend on those staying alive.
 */
#include "layout/processors/figures/figure_groups.h"

#include <algorithm>
#include <deque>

#include "layout/basics/merge_until_stable.h"
#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/detected_box.h"

namespace layout {
namespace {

using enum StructureType;

constexpr float kMostOfIt = 0.9f;

// ---- The members of a group

// Tables count by their cells' contents.
void CollectTableFigureCandidates(CJXQDFLR_StructureElement& element, FigureGroup& group) {
  // A decoration of a named kind is passed over, but the walk still goes into its children.
  const bool is_unnamed_decoration = element.Is(kDecoration) && !element.HasAttr(attr::kDecoration);
  if (element.Is(kSection) || element.Is(kFigure) || element.Is(kRulings) || is_unnamed_decoration) {
    group.push_back(&element);
    return;
  }
  for (CJXQDFLR_StructureElement* child : Children(element)) CollectTableFigureCandidates(*child, group);
}

bool StandsForFigure(const CJXQDFLR_StructureElement& decoration) {
  switch (decoration.GetAttr(attr::kDecoration)) {
    case Decoration::kAxisChart:
    case Decoration::kFigure:
    case Decoration::kFlowChart:
    case Decoration::kPieChart:
      return true;
    default:
      return false;
  }
}

// Takes what lies far enough inside the region: text by 99.5%, decorations and rulings by 98%,
// figures by 90%. A section or figure that sticks out further is left out as a whole; its children
// are not tried.
void CollectGroupMembers(CJXQDFLR_StructureElement& element, const CJXQDFLR_Rect& region,
                         FigureGroup& group) {
  constexpr float kAllOfText = 0.995f, kAllOfDecoration = 0.98f;
  const CJXQDFLR_Rect box = BoxOf(element);
  const auto add_if_within = [&](float ratio) {
    if (region.NearlyContains(box, ratio)) group.push_back(&element);
  };
  if (box.IsInvalid()) return;
  switch (element.GetType()) {
    case kSection:
      return add_if_within(kAllOfText);
    case kTable:
      if (region.NearlyContains(box, kAllOfText)) CollectTableFigureCandidates(element, group);
      return;
    case kFigure:
      return add_if_within(kMostOfIt);
    case kDecoration:
      if (StandsForFigure(element)) return;
      [[fallthrough]];
    case kRulings:
      return add_if_within(kAllOfDecoration);
    case kLine:
      return;
    default:
      for (CJXQDFLR_StructureElement* child : Children(element)) CollectGroupMembers(*child, region, group);
  }
}

// ---- The search

struct RegionMatch {
  CJXQDFLR_Rect region;  // null: the element meets none
  // Tells the search to gather members at this element. Otherwise it goes on among the children,
  // save for sections and decorations.
  bool is_inside = false;
};

// Common area over united area: two squares of 100 by 100, one shifted sideways by 10, share 9000
// of 11000, about 0.82, which passes the 0.75 in MatchRegions.
float SharedOfBoth(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  const float common = a.Intersection(b).Area();
  return common / (a.Area() + b.Area() - common);
}

// The first region that holds 90% of the element wins. If none does, the last one it merely
// touches is reported, which is enough for the search to go on below it.
RegionMatch MatchRegions(const CJXQDFLR_StructureElement& element, const FigureRegions& regions) {
  constexpr float kSameBox = 0.75f;
  const CJXQDFLR_Rect box = BoxOf(element);
  RegionMatch match;
  for (const CJXQDFLR_Rect& region : regions) {
    // A row is looked into cell by cell.
    if (region.NearlyContains(box, kMostOfIt)) return {region, !element.Is(kTableRow)};
    // The table's own box takes the place of the region, so that cells jutting out a little past
    // the detected box still pass the tests in CollectGroupMembers.
    if (element.Is(kTable) && SharedOfBoth(region, box) > kSameBox) return {box, true};
    if (region.Intersects(box)) match.region = region;
  }
  return match;
}

// ---- Which groups belong together?

bool SpansSeveralRegions(const CJXQDFLR_Rect& box, const FigureRegions& regions) {
  constexpr float kWorthMentioning = 0.1f;
  // Measured against the smaller area: with a region of 10000 and a box of 2500, a common area of
  // 300 counts, being 0.12 of the box.
  return std::ranges::count_if(regions, [&](const CJXQDFLR_Rect& region) {
           const float common = region.Intersection(box).Area();
           return common / std::min(region.Area(), box.Area()) > kWorthMentioning;
         }) >= 2;
}

bool AreRectsAdjacent(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  constexpr float kWidestGap = 9, kHalf = 0.5f;  // points; the other is a share
  return std::ranges::any_of(base::kAxes, [&](Axis axis) {
    const float common = Along(a, axis).Intersection(Along(b, axis)).Length();
    const float shorter = std::min(Along(a, axis).Length(), Along(b, axis).Length());
    // Ranges that overlap give a negative gap, which passes as well.
    const float gap = -Across(a, axis).Intersection(Across(b, axis)).Length();
    return a.HasArea() && b.HasArea() && common / shorter > kHalf && gap < kWidestGap;
  });
}

bool BelongTogether(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, const FigureRegions& regions) {
  // Two groups that each keep to one region stay apart if their union would reach a second. Once
  // either spans several, this no longer holds them back.
  if (!SpansSeveralRegions(a, regions) && !SpansSeveralRegions(b, regions) &&
      SpansSeveralRegions(a.United(b), regions)) {
    return false;
  }
  return a.Intersects(b) || AreRectsAdjacent(a, b);
}

bool IsFigure(const FigureGroup& group) {
  constexpr float kLeastArea = 2500;
  const auto is_text = [](const auto* member) { return member->Is(kSection) || member->Is(kLine); };
  const CJXQDFLR_Rect box = BoxOf(group);
  // An empty group counts as all text and is dropped, too. A box of 50 by 50 just reaches the
  // least area.
  if (std::ranges::all_of(group, is_text) || (group.size() == 1 && group.front()->Is(kFigure)) ||
      box.IsRuleLike() || box.Area() < kLeastArea) {
    return false;
  }
  return std::ranges::any_of(group, [](const CJXQDFLR_StructureElement* member) {
    const ElementList content = GetContentElementsDeep(*member);
    return !std::ranges::all_of(content, &CJXQDFLR_ContentElement::IsText);
  });
}

}  // namespace

FigureRegions CollectFigureRegions(CJXQDFLR_RecognizeContext& context) {
  constexpr float kLeastHeight = 25;  // points
  const CJXQDFLR_Rect page = context.GetPageRect();
  FigureRegions regions;
  for (const CJXQDFLR_DetectedBox& found : GetDetectionItems(context)) {
    // A box that runs over the page's edge is dropped, not clipped.
    if (found.label == CJXQDFLR_DetectedBox::kFigure && page.Contains(found.rect) &&
        found.rect.Height() >= kLeastHeight) {
      regions.push_back(found.rect);
    }
  }
  return regions;
}

std::vector<FigureGroup> CollectFigureGroups(CJXQDFLR_StructureElement& root, const FigureRegions& regions) {
  std::vector<FigureGroup> groups;
  if (regions.empty()) return groups;
  std::deque<CJXQDFLR_StructureElement*> queue{&root};
  // Children are queued only where no members are gathered, so no element gets into two groups.
  for (; !queue.empty(); queue.pop_front()) {
    CJXQDFLR_StructureElement& element = *queue.front();
    const CJXQDFLR_Rect box = BoxOf(element);
    if (box.IsInvalid() || (element.Is(kDecoration) && element.HasAttr(attr::kDecoration))) continue;
    if (element.Is(kFigure)) {
      const auto holds_it = [&](const CJXQDFLR_Rect& region) {
        return region.NearlyContains(box, kMostOfIt);
      };
      if (std::ranges::any_of(regions, holds_it)) groups.push_back({&element});
      continue;
    }
    if (element.IsLeaf() && !element.Is(kDecoration)) continue;

    const RegionMatch match = MatchRegions(element, regions);
    if (match.region.IsNull()) continue;
    // A section is not searched further: it goes in whole or, with less than 99.5% of it inside,
    // leaves the group empty.
    if (match.is_inside || element.Is(kDecoration) || element.Is(kSection)) {
      FigureGroup group;
      CollectGroupMembers(element, match.region, group);
      if (!group.empty()) groups.push_back(std::move(group));
    } else {
      const StructureSpan children = Children(element);
      queue.insert(queue.end(), children.begin(), children.end());
    }
  }
  return groups;
}

void MergeFigureGroups(std::vector<FigureGroup>& groups, const FigureRegions& regions) {
  // Boxes are computed anew for each comparison, since a group that has taken in another reaches
  // further and may then touch a third.
  MergeUntilStable(
      groups,
      [&](const FigureGroup& a, const FigureGroup& b) { return BelongTogether(BoxOf(a), BoxOf(b), regions); },
      [](FigureGroup& into, FigureGroup& from) { into.insert(into.end(), from.begin(), from.end()); });
}

void FilterFigureGroups(std::vector<FigureGroup>& groups) {
  std::erase_if(groups, [](const FigureGroup& group) { return !IsFigure(group); });
}

}  // namespace layout
