#include "layout/paragraph/types/range_facts.h"

namespace layout {

void RangeFacts::Measure(CJXQDFLR_IntRange range) {
  const bool has_grown = range.begin == lines.begin && range.end >= lines.end;
  if (!has_grown) {
    lines = {range.begin, range.begin};
    height_sum_ = gap_sum_ = 0;
  }
  for (; lines.end < range.end; ++lines.end) {
    height_sum_ += At(lines.end).lineHeight;
    if (lines.end == lines.begin) continue;
    const float gap = block.LineGapBefore(lines.end);
    if (gap > 0) gap_sum_ += gap;
  }
  mean_height = height_sum_ / Count();
  mean_gap = Count() > 1 ? gap_sum_ / (Count() - 1) : kNaN;
}

}  // namespace layout
