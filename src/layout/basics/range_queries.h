#pragma once

// Questions about one projection, and the walk through two of them side by side.
//
// Indices and neighbours follow the walking order. Where nothing is found an index is -1, a range null.

#include <optional>
#include <span>

#include "base/axis.h"
#include "layout/basics/range_checks.h"
#include "layout/basics/range_gaps.h"
#include "layout/basics/range_list.h"

namespace layout {

using base::Axis;
enum class WritingDirection : uint16_t;

// Goes through a projection in its walking order, with a second one beside it:
//   for (OverlapWalk walk(row, above); walk.Next();)
//     if (!walk.Partner()) lone.InsertRange(walk.Item());
class OverlapWalk {
 public:
  OverlapWalk(const CJXQDFLR_RangeList& items, const CJXQDFLR_RangeList& others,
              Touching touching = Touching::DoesNotCount)
      : items_(items.Stored()), others_(others.Stored()), forward_(items.forward), touching_(touching) {}

  bool Next() {
    if (++index_ >= std::ssize(items_)) return false;
    FindPartner();
    return true;
  }

  int Index() const { return index_; }
  CJXQDFLR_FloatRange Item() const { return Walked(items_, index_); }
  // The first range of the other list that overlaps the item. It may serve the next item too.
  std::optional<CJXQDFLR_FloatRange> Partner() const {
    const CJXQDFLR_FloatRange other = OtherAtCursor();
    return RangesOverlap(Item(), other, touching_) ? std::optional(other) : std::nullopt;
  }
  int PartnerIndex() const { return cursor_; }  // in the walking order of the items

  // Passes over the partner, for this item and for all that follow.
  void DropPartner() {
    ++cursor_;
    FindPartner();
  }
  // Returns how much further than the item the partner reaches, in walking direction.
  float Overhang() const { return EndOf(OtherAtCursor()) - EndOf(Item()); }

 private:
  using Ranges = std::span<const CJXQDFLR_FloatRange>;

  void FindPartner() {
    const CJXQDFLR_FloatRange item = Item();
    for (; cursor_ < std::ssize(others_); ++cursor_) {
      const CJXQDFLR_FloatRange other = OtherAtCursor();
      const bool lies_ahead = forward_ ? other.lo >= item.hi : other.hi <= item.lo;
      if (lies_ahead || RangesOverlap(item, other, touching_)) break;
    }
  }
  // Both lists are walked in the direction of the items. The null range behind the end.
  CJXQDFLR_FloatRange Walked(Ranges ranges, size_t index) const {
    if (index >= ranges.size()) return {};
    return ranges[forward_ ? index : ranges.size() - 1 - index];
  }
  CJXQDFLR_FloatRange OtherAtCursor() const { return Walked(others_, cursor_); }
  float EndOf(const CJXQDFLR_FloatRange& range) const { return forward_ ? range.hi : -range.lo; }

  const Ranges items_, others_;
  const bool forward_;
  Touching touching_;
  int index_ = -1;
  int cursor_ = 0;
};

// Has the list walked the way text of that direction is read: `ascending` tells whether horizontal text reads
// towards greater values. Vertical text never does. Other directions change nothing.
void SetRangeListOrder(CJXQDFLR_RangeList& list, bool ascending, WritingDirection direction);

// ---- Which range or gap is it?

enum class Beside : uint8_t { kBefore, kAfter };

// The range beside the gap that holds `probe`, or the outermost one when the probe lies outside the list.
int RangeListFindAdjacent(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& probe, Beside side);
std::optional<CJXQDFLR_FloatRange> RangeListLocate(const CJXQDFLR_RangeList& list,
                                                   const CJXQDFLR_FloatRange& probe, Beside side);

// Either may be null.
struct RangeNeighbours {
  CJXQDFLR_FloatRange before, after;
};
// The ranges, or the gaps, beside the range that contains `probe`; nothing when none does.
std::optional<RangeNeighbours> RangeListNeighbourValues(const CJXQDFLR_RangeList& list,
                                                        const CJXQDFLR_FloatRange& probe);
std::optional<RangeNeighbours> RangeListNeighbours(const CJXQDFLR_RangeList& list,
                                                   const CJXQDFLR_FloatRange& probe);
// The gaps beside the gap that contains `probe`.
std::optional<RangeNeighbours> RangeListGapNeighbours(const CJXQDFLR_RangeList& list,
                                                      const CJXQDFLR_FloatRange& probe);

// The first, or else the last, that shares any point with `probe`.
int RangeListFindOverlapping(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& probe,
                             bool first = true);
int RangeListFindOverlappingGap(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& probe,
                                bool first = true);
// Returns the indices from the first to the last of them; null when there is none.
CJXQDFLR_IntRange RangeListIndexRangeOverlapping(const CJXQDFLR_RangeList& list,
                                                 const CJXQDFLR_FloatRange& probe);

// ---- Extremes and envelopes. The first of equal ones wins, but one without length gives way to the next.

CJXQDFLR_FloatRange RangeListExtremeRange(const CJXQDFLR_RangeList& list, Extreme which);
CJXQDFLR_FloatRange RangeListLargestGap(const CJXQDFLR_RangeList& list, Extreme which);
// Looks only at the gaps that share more than an end with `probe`.
CJXQDFLR_FloatRange RangeListGapOverlapping(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& probe,
                                            Extreme which);

CJXQDFLR_FloatRange RangeListGapEnvelope(const CJXQDFLR_RangeList& list);
// Returns the range around all that share more than an end with `probe`.
CJXQDFLR_FloatRange RangeListSpanOverlapping(const CJXQDFLR_RangeList& list,
                                             const CJXQDFLR_FloatRange& probe);

// Returns `probe` together with all that overlap it. Those that only overlap the result take no part.
CJXQDFLR_FloatRange RangeListGrowByOverlapping(const CJXQDFLR_RangeList& list,
                                               const CJXQDFLR_FloatRange& probe, Touching touching);

// ---- Tests and measures

bool RangeListAnyOverlaps(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& probe,
                          Touching touching);
// Returns whether one of the ranges, made longer by `tolerance` at both ends, contains it. The second is
// false for a point.
bool LiesInOneOf(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& range, float tolerance);
inline bool RangeNearList(const CJXQDFLR_FloatRange& range, const CJXQDFLR_RangeList& list, float tolerance) {
  return range.HasLength() && LiesInOneOf(list, range, tolerance);
}
bool RangeListAnyGapNear(const CJXQDFLR_RangeList& list, const CJXQDFLR_RangeList& other, float tolerance);

// Whether `probe` lies well in a gap that is at least `width` wide: with more than `width`, or half of the
// shorter of the two. The blank beyond the ends of the list may count as a gap.
enum class BeyondEnds : bool { kIsNoGap, kIsGap };
bool RangeFitsInGap(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& probe, float width,
                    BeyondEnds beyond_ends);
// Returns whether a gap of at least `width` fits in one of the other list; whether one does not.
bool RangeListAnyGapWiderThan(const CJXQDFLR_RangeList& list, const CJXQDFLR_RangeList& other, float width);
bool RangeListAnyWideGapUnfit(const CJXQDFLR_RangeList& list, const CJXQDFLR_RangeList& other, float width,
                              BeyondEnds beyond_ends);
// Returns whether a gap of `a` that is at least `width` wide is in line with one of `b`.
bool RangeListsShareGap(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float width,
                        float tolerance, Align align);

// Of the gaps whose width lies within `widths`.
struct AverageGap {
  float width = 0;
  int count = 0;
};
AverageGap RangeListAverageGap(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& widths);
// The same, but each gap counts a quarter against all before it, and the least width opens the row.
AverageGap RangeListSmoothedGap(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& widths);

}  // namespace layout
