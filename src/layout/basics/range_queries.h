#pragma once

// How two ranges, or two projections, lie beside each other.

#include <optional>

#include "layout/basics/range_list.h"

namespace layout {

// Whether ranges that only share an end overlap.
enum class Touching : uint8_t { Counts, DoesNotCount };
// What of two ranges must be in line.
enum class Align : uint8_t { Starts, Ends, Centres, StartsOrEnds, StartsAndEnds, Any };
// At which end an outer range must reach beyond an inner one.
enum class Margin : uint8_t { Lower, Upper, Both, Either };

inline bool IntervalsTouch(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
  return a.hi == b.lo || a.lo == b.hi;
}

// A point strictly inside the other range overlaps it either way.
inline bool IntervalsOverlap(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b, Touching touching) {
  const CJXQDFLR_FloatRange common = a.Intersection(b);
  return common.HasLength() || (common.IsValid() && (touching == Touching::Counts || !IntervalsTouch(a, b)));
}

// Whether they are in line by less than `tolerance`.
bool IntervalsWithinDistance(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b, float tolerance,
                             Align align);

// Whether `outer` reaches at least `width` beyond `inner`.
bool GapAtLeast(const CJXQDFLR_FloatRange& inner, const CJXQDFLR_FloatRange& outer, float width,
                Margin margin);

// Goes through a projection in its walking order, with a second one beside it:
//   for (OverlapWalk walk(row, above); walk.Next();)
//     if (!walk.Partner()) lone.InsertRange(walk.Item());
class OverlapWalk {
 public:
  OverlapWalk(const CJXQDFLR_RangeList& items, const CJXQDFLR_RangeList& others,
              Touching touching = Touching::DoesNotCount)
      : items_(items), others_(others), touching_(touching) {}

  bool Next();

  int Index() const { return index_; }
  CJXQDFLR_FloatRange Item() const { return items_.At(index_); }
  // The first range of the other list that overlaps the item. It may serve the next item too.
  std::optional<CJXQDFLR_FloatRange> Partner() const;

 private:
  CJXQDFLR_FloatRange OtherAtCursor() const;

  const CJXQDFLR_RangeList& items_;
  const CJXQDFLR_RangeList& others_;
  Touching touching_;
  int index_ = -1;
  int cursor_ = 0;  // counts the others in the walking order of the items
};

}  // namespace layout
