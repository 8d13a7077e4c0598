#pragma once

// The gaps of a projection as things of their own: between words, columns or rows.
//
//   std::ranges::any_of(Gaps(rows), [&](const RangeGap& gap) { return gap.Padded(character) > limit; })

#include <optional>

#include "layout/basics/range_list.h"

namespace layout {

struct RangeGap {
  int index;  // in walking order, like `before` and `after`
  CJXQDFLR_FloatRange range;
  CJXQDFLR_FloatRange before, after;

  float Width() const { return range.Length(); }
  // The width that is left when both neighbours are made at least `size` wide. A lone "1" or "." does not
  // fill its place, and the blank beside it looks wider than it is. May be negative.
  float Padded(float size) const;
};

// A view: the list must outlive it.
class Gaps {
 public:
  explicit Gaps(const CJXQDFLR_RangeList& list) : list_(&list) {}
  explicit Gaps(CJXQDFLR_RangeList&&) = delete;

  int Count() const { return list_->GapCount(); }
  RangeGap At(int index) const {
    return {index, list_->GapAt(index), list_->At(index), list_->At(index + 1)};
  }
  IndexIterator<Gaps, RangeGap> begin() const { return {*this, 0}; }
  IndexIterator<Gaps, RangeGap> end() const { return {*this, Count()}; }

  std::optional<RangeGap> Widest() const;  // the first of equally wide ones
  std::optional<RangeGap> Holding(const CJXQDFLR_FloatRange& range) const;

 private:
  const CJXQDFLR_RangeList* list_;
};

// Returns how many gaps are wider than `size` even when padded.
int CountClearGaps(const CJXQDFLR_RangeList& list, float size);
// The gap at a place; -1 when there is none.
inline int RangeListIndexAt(const CJXQDFLR_RangeList& list, float place) {
  return list.FlipGapIndex(list.FindGapContainingValue(place));
}

// A copy in which the gaps narrower than `width` are closed.
CJXQDFLR_RangeList WithoutGapsBelow(CJXQDFLR_RangeList list, float width);

// The place that counts as centred: the middle `share` of a range.
inline CJXQDFLR_FloatRange Middle(const CJXQDFLR_FloatRange& range, float share) {
  return range.Subrange(0.5f + share / 2);
}

}  // namespace layout
