/*
 * Keeps the gaps of a list whose padded width exceeds a size, in the list's own direction.
 */
#include "layout/generators/tables/fill/clear_gaps.h"

namespace layout {

CJXQDFLR_RangeList ClearGaps(const CJXQDFLR_RangeList& content, float size) {
  CJXQDFLR_RangeList clear(content.forward);
  for (const RangeGap& gap : Gaps(content)) {
    if (gap.Padded(size) > size) clear.InsertRange(gap.range);
  }
  return clear;
}

}  // namespace layout
