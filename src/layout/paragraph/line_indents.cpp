#include "layout/paragraph/line_indents.h"

#include <cmath>

namespace layout {

bool LineStartsAtGapOf(const CJXQDFLR_StatisticLine& line, const CJXQDFLR_StatisticLine& other) {
  constexpr float kLeastGap = 0.5f, kFurthest = 0.2f;  // in line heights
  if (line.partRanges.IsEmpty()) return false;
  const float start = line.partRanges.LeadingEdgeAt(0);
  for (int i = 0; i < other.partRanges.GapCount(); ++i) {
    if (other.partRanges.GapAt(i).Length() >= kLeastGap * line.lineHeight &&
        std::fabs(start - other.partRanges.LeadingEdgeAt(i + 1)) <= kFurthest * line.lineHeight) {
      return true;
    }
  }
  return false;
}

}  // namespace layout
