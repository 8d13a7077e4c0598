// Decides which elements belong to the charts that a detection service has found.

#include <algorithm>

#include "layout/processors/detection/analyzer_raster.h"
#include "layout/processors/detection/charts/chart_parts.h"
#include "layout/processors/detection/charts/charts.h"
#include "layout/processors/detection/region_growth.h"

namespace layout {
namespace {

using Box = CJXQDFLR_DetectedBox;

constexpr float kLargest = 1.35f;

// At least a unit wide and high.
CJXQDFLR_Rect Widened(CJXQDFLR_Rect box) {
  // A straight line can have a side of exactly zero and so no area of which a share could lie
  // inside. Only such a side is widened, and only in this copy.
  if (box.left == box.right) ++box.right;
  if (box.bottom == box.top) ++box.top;
  return box;
}

// Each side is compared by itself: with a region of 200 by 100, a box of 260 by 130 fits, but one
// of 280 by 50 does not.
bool IsOfSize(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& region) {
  return box.Width() <= kLargest * region.Width() && box.Height() <= kLargest * region.Height();
}

// Connectors and shapes belong to what they touch; pictures must lie inside.
bool JoinsDrawing(const CJXQDFLR_Rect& region, const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_Rect box = Widened(GetElementBox(element));
  return region.NearlyContains(box, kNearlyAll) || (!element.IsImage() && region.Meets(box));
}

// Unlike in JoinsDrawing, images need only touch the region as well.
bool TouchesDrawing(const CJXQDFLR_Rect& region, const CJXQDFLR_ContentElement& element) {
  return region.Meets(Widened(GetElementBox(element)));
}

bool LiesInside(const CJXQDFLR_Rect& region, const CJXQDFLR_ContentElement& element) {
  return region.NearlyContains(Widened(GetElementBox(element)), kNearlyAll);
}

// Hands the groups, one for each box, to the leaf.
void MakeRegions(Claim& claim, Decoration kind, std::vector<ElementList> groups, ElementList pool,
                 bool connectors_may_stay) {
  ElementList& loose = claim.leaf.loose;
  // What no group has used returns to the leaf first, so that the next step sees all elements,
  // either in a group or loose.
  AppendElements(loose, pool);
  KeepPageObjectsWhole(groups, loose, [&](const CJXQDFLR_ContentElement& element) {
    return connectors_may_stay && IsConnectorText(element);
  });
  // Groups are handed over without a test for emptiness, so a box that gathered nothing still gets
  // its region.
  for (ElementList& group : groups) claim.leaf.regions.push_back({kind, std::move(group)});
}

// Removes the elements from the leaf, so a caller has to pass what it does not use to MakeRegions.
// In the full edition only candidates are taken.
ElementList TakePool(Claim& claim, auto test) {
  constexpr Editions kOnlyCandidates = kFullOnly;
  const bool takes_all = !kOnlyCandidates[claim.leaf.edition()];
  return TakeElements(claim.leaf.loose, [&](const CJXQDFLR_ContentElement& element) {
    return (takes_all || claim.candidates.contains(&element)) && test(element);
  });
}

// The lite edition takes the labels of axis charts and pies at once, when it is to restore charts.
bool TakesText(const Claim& claim) {
  return claim.leaf.edition() == Edition::Lite && claim.page.context.options.restore_charts;
}

ElementList TakeChartContent(Claim& claim) {
  const bool takes_text = TakesText(claim);
  return TakePool(claim, [&](const CJXQDFLR_ContentElement& element) {
    return (element.IsPath() || element.IsImage() || (takes_text && element.IsText())) &&
           !IsPageBackground(element, claim.page.box);
  });
}

int CountUnitsInside(const CJXQDFLR_Rect& box, const ElementList& elements) {
  int units = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    // Only what lies inside counts; a paragraph that crosses the edge adds nothing.
    if (box.Contains(BoxOf(*element))) units += CountContentUnits(*element);
  }
  return units;
}

void TakeDrawings(Claim& claim, Decoration kind, ElementList pool,
                  bool (*joins)(const CJXQDFLR_Rect&, const CJXQDFLR_ContentElement&)) {
  std::vector<ElementList> groups;
  for (const Box& box : claim.boxes) {
    // The boxes draw on one pool in turn, so an element within reach of two of them goes to the
    // earlier.
    groups.push_back(GrowRegion(pool, box.rect, [&](const CJXQDFLR_Rect& region, const auto& element) {
      return IsOfSize(GetElementBox(element), region) && joins(region, element);
    }));
  }
  MakeRegions(claim, kind, std::move(groups), std::move(pool), /*connectors_may_stay=*/true);
}

// ---- Axis charts

// False for no graphics, too much text, or frames that all hold text, as those of a table do. The lite
// edition only looks at the amount of text.
bool MayBeAxisChart(const Box& box, const ElementList& elements, Edition edition) {
  constexpr int kMaxUnits = 475, kMaxUnitsInside = 405;
  // The lite edition stops here, so a box without any graphics can pass.
  if (edition == Edition::Lite) return CountUnitsInside(box.rect, elements) <= kMaxUnitsInside;
  std::vector<CJXQDFLR_Rect> frames, texts;
  int units = 0;
  bool has_graphics = false;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (!box.rect.NearlyContains(BoxOf(*element), kNearlyAll)) continue;
    units += CountContentUnits(*element);
    has_graphics |= element->IsPath() || element->IsImage();
    const CJXQDFLR_Rect own = GetElementBox(*element);
    if (element->IsText()) texts.push_back(own);
    if (element->IsPath() && !own.HasNaN() && !own.IsRuleLike()) frames.push_back(own);
  }
  if (!has_graphics || units > kMaxUnits) return false;
  // One frame without text is enough to pass. A table whose cells are all filled has none, while a
  // chart whose bars carry no labels passes with its first bar.
  return frames.empty() || std::ranges::any_of(frames, [&](const CJXQDFLR_Rect& frame) {
           return std::ranges::none_of(
               texts, [&](const CJXQDFLR_Rect& text) { return frame.NearlyContains(text, kNearlyAll); });
         });
}

// What belongs to an axis chart may lie beyond its box: labels on the left, drawings below a flat one.
CJXQDFLR_Rect WithRoomAround(CJXQDFLR_Rect box) {
  constexpr float kLeft = 0.1f, kLeastHeight = 0.4f;  // shares of its width
  // The left edge moves first, so the height follows from the wider box: 100 wide becomes 110, and
  // the foot ends at least 44 below the top.
  box.left -= kLeft * box.Width();
  box.bottom = std::min(box.bottom, box.top - kLeastHeight * box.Width());
  return box;
}

void MergeInnerBoxes(DetectedBoxes& boxes) {
  // Asks for near containment, whereas flow charts and pies use MergeMeetingBoxes. Axis charts
  // that merely overlap at their edges do not pass this test.
  MergeBoxes(boxes, [](const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& later) {
    return box.NearlyContains(later, kNearlyAll);
  });
}

// ---- Flow charts in the lite edition

void CollectFlowChartsWithFewWords(Claim& claim) {
  constexpr int kMaxUnits = 2550;
  MergeMeetingBoxes(claim.boxes, /*enough=*/false);
  // Runs after the merge, so united boxes are judged by their joint content, and before the pool
  // is taken, while the graphics are still loose and can be counted.
  std::erase_if(claim.boxes,
                [&](const Box& box) { return CountUnitsInside(box.rect, claim.leaf.loose) > kMaxUnits; });
  ElementList pool = TakePool(claim, [&](const CJXQDFLR_ContentElement& element) {
    return (element.IsPath() || element.IsImage() || IsConnectorText(element)) &&
           !IsPageBackground(element, claim.page.box);
  });
  TakeDrawings(claim, Decoration::kFlowChart, std::move(pool), JoinsDrawing);
}

}  // namespace

void CollectFlowCharts(Claim& claim) {
  if (claim.leaf.edition() == Edition::Lite) return CollectFlowChartsWithFewWords(claim);
  constexpr float kLargerThanBoxes = 1.05f, kWholePage = 0.925f;
  MergeMeetingBoxes(claim.boxes, /*enough=*/true);
  float width = 0, height = 0;
  for (const Box& box : claim.boxes) {
    // The greatest width and the greatest height may come from different boxes.
    width = std::max(width, box.rect.Width());
    height = std::max(height, box.rect.Height());
  }
  ElementList pool = TakePool(claim, [&](const CJXQDFLR_ContentElement& element) {
    if (IsPageBackground(element, claim.page.box)) {
      const CJXQDFLR_Rect own = GetElementBox(element);
      // A page background may still be the ground of a large chart. If the widest box has 400
      // units, a background 415 wide can stay, one of 425 cannot.
      if (own.Width() > kLargerThanBoxes * width || own.Height() > kLargerThanBoxes * height) return false;
    }
    return element.IsPath() || element.IsImage() || element.IsShading() || IsConnectorText(element);
  });
  std::vector<ElementList> groups;
  for (const Box& box : claim.boxes) {
    groups.push_back(GrowRegion(pool, box.rect, [&](const CJXQDFLR_Rect& region, const auto& element) {
      // Images are free of the limit on size, because JoinsDrawing already wants them nearly
      // inside the region.
      return (element.IsImage() || IsOfSize(GetElementBox(element), region)) && JoinsDrawing(region, element);
    }));
    if (BoxOf(groups.back()).Area() > kWholePage * claim.page.box.Area()) {
      // A group that covers almost the whole page is given up. Its elements go to the leaf and not
      // to the pool, so later boxes cannot take them, and the empty group keeps its place among
      // the others.
      AppendElements(claim.leaf.loose, std::exchange(groups.back(), {}));
    }
  }
  MakeRegions(claim, Decoration::kFlowChart, std::move(groups), std::move(pool),
              /*connectors_may_stay=*/true);
}

void CollectPieCharts(Claim& claim) {
  MergeMeetingBoxes(claim.boxes, /*enough=*/false);
  const bool must_lie_inside = claim.leaf.edition() == Edition::Full;
  // In the full edition even paths must lie nearly inside a pie's box; in the lite edition it is
  // enough that they touch it.
  TakeDrawings(claim, Decoration::kPieChart, TakeChartContent(claim),
               must_lie_inside ? LiesInside : JoinsDrawing);
}

void CollectAxisCharts(Claim& claim) {
  constexpr PerEdition<float> kGrownTooFar{.full = 1.58f, .lite = 1.9f};
  const Edition edition = claim.leaf.edition();
  // The boxes are judged while their content is still loose, as TakeChartContent removes the
  // graphics. Boxes united afterwards are not judged again.
  std::erase_if(claim.boxes, [&](const Box& box) { return !MayBeAxisChart(box, claim.leaf.loose, edition); });
  MergeInnerBoxes(claim.boxes);
  if (claim.boxes.empty()) return;
  ElementList pool = TakeChartContent(claim);
  const auto joins = edition == Edition::Full ? JoinsDrawing : TouchesDrawing;
  std::vector<ElementList> groups;
  for (const Box& box : claim.boxes) {
    // Room for labels is added only where text is taken, and only to the start of the growth; the
    // checks below still use the detected box.
    const CJXQDFLR_Rect start = TakesText(claim) ? WithRoomAround(box.rect) : box.rect;
    ElementList group = GrowRegion(pool, start, [&](const CJXQDFLR_Rect& region, const auto& element) {
      const CJXQDFLR_Rect own = GetElementBox(element);
      // Text below the chart may be the page's own. Its size tells, when labels are looked for.
      if (element.IsText() && own.top < box.rect.bottom) return false;
      return IsOfSize(own, region) && joins(region, element);
    });
    // One that has grown far beyond its box takes only what lies inside.
    if (BoxOf(group).Area() > kGrownTooFar[edition] * box.rect.Area()) {
      // The whole group returns to the pool before the second choice, so what is refused now
      // remains for later boxes or goes back to the leaf.
      AppendElements(pool, group);
      group = TakeElements(pool, [&](const CJXQDFLR_ContentElement& element) {
        const CJXQDFLR_Rect own = GetElementBox(element);
        return IsOfSize(own, box.rect) && box.rect.Contains(own);
      });
    }
    groups.push_back(std::move(group));
  }
  // Arrow and comparison characters get no exception here, unlike in flow charts and pies.
  MakeRegions(claim, Decoration::kAxisChart, std::move(groups), std::move(pool),
              /*connectors_may_stay=*/false);
}

}  // namespace layout
