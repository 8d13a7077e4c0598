#pragma once

// What the analyses for stamps, codes and figures have in common.

#include "layout/processors/detection/analyzer_raster.h"
#include "layout/processors/detection/candidates.h"

namespace layout {

inline bool IsTooLargeForMark(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& page) {
  constexpr float kLargest = 0.6f;
  return box.Area() > kLargest * page.Area() || box.Width() > kLargest * page.Width() ||
         box.Height() > kLargest * page.Height();
}

// Each character fills its cells; other content only counts.
void MarkCharacters(ElementSpan elements, CJXQDFLR_BaseAnalyzer& raster);

// The boxes around what the raster's marks have filled, near ones united, without thin and tiny ones.
std::vector<CJXQDFLR_Rect> FindCompactRegions(const CJXQDFLR_BaseAnalyzer& raster);

ElementList ElementsMeeting(std::span<const CJXQDFLR_Rect> boxes, ElementSpan elements);

}  // namespace layout
