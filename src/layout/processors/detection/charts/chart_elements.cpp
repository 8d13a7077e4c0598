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
  if (box.left == box.right) ++box.right;
  if (box.bottom == box.top) ++box.top;
  return box;
}

bool IsOfSize(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& region) {
  return box.Width() <= kLargest * region.Width() && box.Height() <= kLargest * region.Height();
}

// Connectors and shapes belong to what they touch; pictures must lie inside.
bool JoinsDrawing(const CJXQDFLR_Rect& region, const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_Rect box = Widened(GetElementBox(element));
  return region.NearlyContains(box, kNearlyAll) || (!element.IsImage() && region.Meets(box));
}

// Hands the groups, one for each box, to the leaf.
void MakeRegions(Claim& claim, Decoration kind, std::vector<ElementList> groups, ElementList pool,
                 bool connectors_may_stay) {
  ElementList& loose = claim.leaf.loose;
  AppendElements(loose, pool);
  KeepPageObjectsWhole(groups, loose, [&](const CJXQDFLR_ContentElement& element) {
    return connectors_may_stay && IsConnectorText(element);
  });
  for (ElementList& group : groups) claim.leaf.regions.push_back({kind, std::move(group)});
}

ElementList TakePool(Claim& claim, auto test) {
  return TakeElements(claim.leaf.loose, [&](const CJXQDFLR_ContentElement& element) {
    return claim.candidates.contains(&element) && test(element);
  });
}

// ---- Axis charts

// No graphics, too much text, or frames that all hold text, as those of a table do.
bool MayBeAxisChart(const Box& box, const ElementList& elements) {
  constexpr int kMaxUnits = 475;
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
  return frames.empty() || std::ranges::any_of(frames, [&](const CJXQDFLR_Rect& frame) {
           return std::ranges::none_of(
               texts, [&](const CJXQDFLR_Rect& text) { return frame.NearlyContains(text, kNearlyAll); });
         });
}

void MergeInnerBoxes(DetectedBoxes& boxes) {
  MergeBoxes(boxes, [](const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& later) {
    return box.NearlyContains(later, kNearlyAll);
  });
}

}  // namespace

void CollectFlowCharts(Claim& claim) {
  constexpr float kLargerThanBoxes = 1.05f, kWholePage = 0.925f;
  MergeMeetingBoxes(claim.boxes, /*enough=*/true);
  float width = 0, height = 0;
  for (const Box& box : claim.boxes) {
    width = std::max(width, box.rect.Width());
    height = std::max(height, box.rect.Height());
  }
  ElementList pool = TakePool(claim, [&](const CJXQDFLR_ContentElement& element) {
    if (IsPageBackground(element, claim.page.box)) {
      const CJXQDFLR_Rect own = GetElementBox(element);
      if (own.Width() > kLargerThanBoxes * width || own.Height() > kLargerThanBoxes * height) return false;
    }
    return element.IsPath() || element.IsImage() || element.IsShading() || IsConnectorText(element);
  });
  std::vector<ElementList> groups;
  for (const Box& box : claim.boxes) {
    groups.push_back(GrowRegion(pool, box.rect, [&](const CJXQDFLR_Rect& region, const auto& element) {
      return (element.IsImage() || IsOfSize(GetElementBox(element), region)) && JoinsDrawing(region, element);
    }));
    if (BoxOf(groups.back()).Area() > kWholePage * claim.page.box.Area()) {
      AppendElements(claim.leaf.loose, std::exchange(groups.back(), {}));
    }
  }
  MakeRegions(claim, Decoration::kFlowChart, std::move(groups), std::move(pool),
              /*connectors_may_stay=*/true);
}

void CollectPieCharts(Claim& claim) {
  MergeMeetingBoxes(claim.boxes, /*enough=*/false);
  ElementList pool = TakePool(claim, [&](const CJXQDFLR_ContentElement& element) {
    return (element.IsPath() || element.IsImage()) && !IsPageBackground(element, claim.page.box);
  });
  std::vector<ElementList> groups;
  for (const Box& box : claim.boxes) {
    groups.push_back(GrowRegion(pool, box.rect, [&](const CJXQDFLR_Rect& region, const auto& element) {
      const CJXQDFLR_Rect own = GetElementBox(element);
      return IsOfSize(own, region) && region.NearlyContains(Widened(own), kNearlyAll);
    }));
  }
  MakeRegions(claim, Decoration::kPieChart, std::move(groups), std::move(pool), /*connectors_may_stay=*/true);
}

void CollectAxisCharts(Claim& claim) {
  constexpr float kGrownTooFar = 1.58f;
  std::erase_if(claim.boxes, [&](const Box& box) { return !MayBeAxisChart(box, claim.leaf.loose); });
  MergeInnerBoxes(claim.boxes);
  if (claim.boxes.empty()) return;
  ElementList pool = TakePool(claim, [&](const CJXQDFLR_ContentElement& element) {
    return (element.IsPath() || element.IsImage()) && !IsPageBackground(element, claim.page.box);
  });
  std::vector<ElementList> groups;
  for (const Box& box : claim.boxes) {
    ElementList group = GrowRegion(pool, box.rect, [&](const CJXQDFLR_Rect& region, const auto& element) {
      return IsOfSize(GetElementBox(element), region) && JoinsDrawing(region, element);
    });
    // One that has grown far beyond its box takes only what lies inside.
    if (BoxOf(group).Area() > kGrownTooFar * box.rect.Area()) {
      AppendElements(pool, group);
      group = TakeElements(pool, [&](const CJXQDFLR_ContentElement& element) {
        const CJXQDFLR_Rect own = GetElementBox(element);
        return IsOfSize(own, box.rect) && box.rect.Contains(own);
      });
    }
    groups.push_back(std::move(group));
  }
  MakeRegions(claim, Decoration::kAxisChart, std::move(groups), std::move(pool),
              /*connectors_may_stay=*/false);
}

}  // namespace layout
