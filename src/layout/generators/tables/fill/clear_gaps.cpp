#include "layout/generators/tables/fill/clear_gaps.h"

namespace layout {

CJXQDFLR_RangeList ClearGaps(const CJXQDFLR_RangeList& content, float size) {
  CJXQDFLR_RangeList clear(content.forward);
  for (const RangeGap& gap : Gaps(content)) {
    if (gap.Padded(size) > size) clear.InsertRange(gap.range);
  }
  return clear;
}

int CountShared(const CJXQDFLR_RangeList& gaps, const CJXQDFLR_RangeList& others, float size) {
  return static_cast<int>(std::ranges::count_if(gaps.Stored(), [&](const CJXQDFLR_FloatRange& gap) {
    return std::ranges::any_of(others.Stored(), [&](const CJXQDFLR_FloatRange& other) {
      return gap.Intersection(other).Length() > size;
    });
  }));
}

}  // namespace layout
