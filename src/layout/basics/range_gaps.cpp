/*
 * Measures and finds gaps in walking order, turning a missing index into an empty optional.
 */
#include "layout/basics/range_gaps.h"

namespace layout {

float RangeGap::Padded(float size) const {
  float width = Width();
  // With size 5, a gap of 8 after a range 2 wide gives 8 - 3 = 5, which CountClearGaps then leaves
  // out, as it asks for more than `size`.
  if (before.Length() < size) width -= size - before.Length();
  if (after.Length() < size) width -= size - after.Length();
  return width;
}

std::optional<RangeGap> Gaps::Widest() const {
  const int index = list_->ExtremeGapIndex(Extreme::kLargest);
  return index < 0 ? std::nullopt : std::optional(At(index));
}

std::optional<RangeGap> Gaps::Holding(const CJXQDFLR_FloatRange& range) const {
  // The search counts in stored order, At() in walking order, hence the flip.
  const int index = list_->FlipGapIndex(list_->FindContainingGap(range));
  return index < 0 ? std::nullopt : std::optional(At(index));
}

int CountClearGaps(const CJXQDFLR_RangeList& list, float size) {
  return static_cast<int>(
      std::ranges::count_if(Gaps(list), [size](const RangeGap& gap) { return gap.Padded(size) > size; }));
}

CJXQDFLR_RangeList WithoutGapsBelow(CJXQDFLR_RangeList list, float width) {
  list.MergeCloserThan(width);
  return list;
}

}  // namespace layout
