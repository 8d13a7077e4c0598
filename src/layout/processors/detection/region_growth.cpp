/*
 * Shared ways to grow, merge and tidy regions. Both GrowRegion and MergeBoxes ask the caller's
 * predicate about a box that may already have grown, so what joins early changes what may join
 * later.
 */
#include "layout/processors/detection/region_growth.h"

#include <unordered_set>

#include "layout/processors/detection/analyzer_raster.h"

namespace layout {

ElementList GrowRegion(
    ElementList& pool, CJXQDFLR_Rect region,
    base::FunctionRef<bool(const CJXQDFLR_Rect& region, const CJXQDFLR_ContentElement& element)> joins) {
  ElementList members;
  size_t before;
  do {
    before = members.size();
    AppendElements(members, TakeElements(pool, [&](const CJXQDFLR_ContentElement& element) {
                     if (!joins(region, element)) return false;
                     // Growing inside the pass lets later elements meet the larger region at once;
                     // those passed over earlier are asked again in the next pass, until one adds
                     // nothing.
                     region.Union(GetElementBox(element));
                     return true;
                   }));
  } while (members.size() > before);
  return members;
}

bool BoxesOverlapEnough(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  constexpr float kEnough = 0.1605f;
  // Two boxes of 10 by 10 shifted sideways by 7 share 30 of 170 and pass; shifted by 8, 20 of 180
  // is too little.
  return a.HasArea() && b.HasArea() && a.Intersection(b).Area() / (a.United(b).Area() + kEpsilon) > kEnough;
}

void MergeBoxes(
    DetectedBoxes& boxes,
    base::FunctionRef<bool(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& later)> belong_together) {
  for (size_t i = 0; i < boxes.size(); ++i) {
    for (size_t j = i + 1; j < boxes.size();) {
      if (!belong_together(boxes[i].rect, boxes[j].rect)) {
        ++j;
        continue;
      }
      boxes[i].rect.Union(boxes[j].rect);
      // The next box slides into place j, so j must not advance here.
      boxes.erase(boxes.begin() + static_cast<ptrdiff_t>(j));
    }
  }
}

void MergeMeetingBoxes(DetectedBoxes& boxes, bool enough) {
  MergeBoxes(boxes, [enough](const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& later) {
    return box.Meets(later) && (!enough || BoxesOverlapEnough(box, later));
  });
}

void KeepPageObjectsWhole(std::vector<ElementList>& groups, ElementList& loose,
                          base::FunctionRef<bool(const CJXQDFLR_ContentElement&)> may_stay) {
  std::unordered_set<int> objects;
  for (const CJXQDFLR_ContentElement* element : loose) objects.insert(element->GetPageObjectIndex());
  // Elements without a page object share the index -1 and would otherwise count as parts of one.
  objects.erase(-1);
  for (ElementList& group : groups) {
    AppendElements(loose, TakeElements(group, [&](const CJXQDFLR_ContentElement& element) {
                     return objects.contains(element.GetPageObjectIndex()) && !may_stay(element);
                   }));
  }
}

}  // namespace layout
