/*
 * Answers questions about one projection or a pair of them: which range or gap meets a probe,
 * which is the longest, whether gaps of two lists agree. Most probe queries first narrow the list
 * to a run of neighbours by binary search in storage order, then apply the exact test to that run.
 * This relies on the stored ranges ascending. Indices are flipped into walking order before they
 * are returned, whereas yes-or-no answers and envelopes can work on storage order directly.
 * Nothing is kept between calls, and only SetRangeListOrder alters the list it is given.
 */
#include "layout/basics/range_queries.h"

#include "layout/basics/orientation.h"

namespace layout {
namespace {

using Range = CJXQDFLR_FloatRange;

// Storage indices of neighbours.
struct StoredRun {
  // Half-open: `end` is one past the last neighbour.
  int begin = 0, end = 0;

  bool IsEmpty() const { return begin >= end; }
};

// The ranges that share any point with `probe`.
StoredRun StoredRunMeeting(const CJXQDFLR_RangeList& list, const Range& probe) {
  // The searches below assume lo <= hi, so a probe that is not valid meets nothing.
  if (!probe.IsValid()) return {};
  const std::span<const Range> stored = list.Stored();
  // Strict here and inclusive below, so that ranges which merely touch the probe stay in the run.
  // Callers that do not want them must sort them out.
  const auto ends_before = [&](const Range& range) { return range.hi < probe.lo; };
  const auto starts_in_time = [&](const Range& range) { return range.lo <= probe.hi; };
  // With {0, 1}, {2, 3}, {5, 8}, {10, 13} and the probe {3, 6}, one range ends before 3 and three
  // start by 6: the run is 1 to 3, that is {2, 3} and {5, 8}.
  return {static_cast<int>(std::ranges::partition_point(stored, ends_before) - stored.begin()),
          static_cast<int>(std::ranges::partition_point(stored, starts_in_time) - stored.begin())};
}

// The same of gaps. That between two ranges that overlap is none, and is still among them.
StoredRun GapsMeeting(const CJXQDFLR_RangeList& list, const Range& probe) {
  // An empty list must not get past this point, as it has no first element for subspan(1) to skip.
  if (!probe.IsValid() || list.GapCount() == 0) return {};
  // Gap i runs from before[i].hi to after[i].lo, so its two ends are searched in two views of the
  // same storage, offset by one.
  const std::span<const Range> before = list.Stored().first(list.GapCount());
  const std::span<const Range> after = list.Stored().subspan(1);
  const auto ends_before = [&](const Range& range) { return range.lo < probe.lo; };
  const auto starts_in_time = [&](const Range& range) { return range.hi <= probe.hi; };
  // Where ranges overlap, `begin` may come out above `end`: for {0, 10}, {2, 12} and the probe {5,
  // 6} it is 1 against 0. Loops over the run must take that as empty.
  return {static_cast<int>(std::ranges::partition_point(after, ends_before) - after.begin()),
          static_cast<int>(std::ranges::partition_point(before, starts_in_time) - before.begin())};
}

// Calls `visit` with the walking index of each gap that meets `probe`, in walking order.
template <class Visit>
void ForEachGapMeeting(const CJXQDFLR_RangeList& list, const Range& probe, Visit visit) {
  const auto [begin, end] = GapsMeeting(list, probe);
  for (int i = 0; i < end - begin; ++i) {
    // Walked backward, the run is taken from its stored end. With three gaps and the run 0 to 2,
    // storage indices 1 and 0 become walking indices 1 and 2.
    const int index = list.forward ? begin + i : list.FlipGapIndex(end - 1 - i);
    if (list.GapAt(index).IsValid()) visit(index);
  }
}

// Strict comparison keeps the first of equal candidates. A best without length, such as the null
// range that callers start from, gives way to whatever comes next, even when the smallest is
// wanted.
void KeepExtreme(Range& best, const Range& candidate, Extreme which) {
  const bool is_better =
      which == Extreme::kLargest ? candidate.Length() > best.Length() : candidate.Length() < best.Length();
  if (!best.HasLength() || is_better) best = candidate;
}

// The common part must be longer than `width` or half the shorter partner, whichever is less. For
// lengths 10 and 4 and a width of 3 that is min(3, 2) = 2, so exactly 2 is not enough.
bool ExceedsAllowance(const Range& common, const Range& gap, const Range& probe, float width) {
  return common.Length() > std::min(width, std::min(gap.Length(), probe.Length()) * 0.5f);
}

// Both lists ascend, so the gaps are looked through side by side: long columns of text are compared often.
bool AnyWideGapLacksPartner(std::span<const Range> ranges, std::span<const Range> others, float width) {
  size_t next = 1;  // the first gap of the others, by what follows it, that does not end before this one
  for (size_t i = 1; i < ranges.size(); ++i) {
    const Range gap{ranges[i - 1].hi, ranges[i].lo};
    // Written as a negation so that a NaN length is skipped as well.
    if (!(gap.Length() >= width)) continue;
    while (next < others.size() && others[next].lo < gap.lo) ++next;
    bool has_partner = false;
    // Looks ahead with its own index and leaves `next` where it is, because one wide gap of the
    // others can be partner to several gaps here.
    for (size_t k = next; k < others.size() && others[k - 1].hi <= gap.hi && !has_partner; ++k) {
      const Range other{others[k - 1].hi, others[k].lo};
      has_partner = other.IsValid() && other.Length() >= width &&
                    ExceedsAllowance(gap.Intersection(other), other, gap, width);
    }
    if (!has_partner) return true;
  }
  return false;
}

}  // namespace

void SetRangeListOrder(CJXQDFLR_RangeList& list, bool ascending, WritingDirection direction) {
  if (direction == WritingDirection::kLeftToRight) list.forward = ascending;
  if (direction == WritingDirection::kVerticalRightToLeft) list.forward = false;
}

// ---- Which range or gap is it?

int RangeListFindAdjacent(const CJXQDFLR_RangeList& list, const Range& probe, Beside side) {
  // In walking order gap g lies between the ranges g and g + 1, which gives the two answers below.
  const int gap = list.FlipGapIndex(list.FindContainingGap(probe));
  if (gap >= 0) return side == Beside::kAfter ? gap + 1 : gap;
  if (list.IsEmpty()) return -1;

  const auto lies_before = [&](const Range& a, const Range& b) {
    // The epsilon lets the two overlap by a trifle and still count as one before the other. Walked
    // backward, the range with the greater values comes first.
    return list.forward ? b.lo + kEpsilon > a.hi : a.lo + kEpsilon > b.hi;
  };
  // Outside the list there is a neighbour on one side only. A probe ahead of the first range has
  // that one after it and -1 before it; a probe that lies across a range normally gets -1 for
  // both.
  if (side == Beside::kAfter) return lies_before(probe, list.Front()) ? 0 : -1;
  return lies_before(list.Back(), probe) ? list.Count() - 1 : -1;
}

std::optional<Range> RangeListLocate(const CJXQDFLR_RangeList& list, const Range& probe, Beside side) {
  const int index = RangeListFindAdjacent(list, probe, side);
  return index < 0 ? std::nullopt : std::optional(list.At(index));
}

std::optional<RangeNeighbours> RangeListNeighbourValues(const CJXQDFLR_RangeList& list, const Range& probe) {
  const int index = list.FlipIndex(list.FindContainingRange(probe));
  // At the ends of the list index - 1 or index + 1 falls outside, and At turns that into the null
  // range.
  return index < 0 ? std::nullopt : std::optional(RangeNeighbours{list.At(index - 1), list.At(index + 1)});
}

std::optional<RangeNeighbours> RangeListNeighbours(const CJXQDFLR_RangeList& list, const Range& probe) {
  const int index = list.FlipIndex(list.FindContainingRange(probe));
  // The gap ahead of range i has the index i - 1, the one behind it the index i.
  return index < 0 ? std::nullopt : std::optional(RangeNeighbours{list.GapAt(index - 1), list.GapAt(index)});
}

std::optional<RangeNeighbours> RangeListGapNeighbours(const CJXQDFLR_RangeList& list, const Range& probe) {
  const int gap = list.FlipGapIndex(list.FindContainingGap(probe));
  return gap < 0 ? std::nullopt : std::optional(RangeNeighbours{list.GapAt(gap - 1), list.GapAt(gap + 1)});
}

int RangeListFindOverlapping(const CJXQDFLR_RangeList& list, const Range& probe, bool first) {
  const StoredRun run = StoredRunMeeting(list, probe);
  if (run.IsEmpty()) return -1;
  // The first in walking order is the stored first only when the list runs forward. For the run 1
  // to 3 of four ranges walked backward, it is storage index 2, which flips to 1.
  return list.FlipIndex(first == list.forward ? run.begin : run.end - 1);
}

int RangeListFindOverlappingGap(const CJXQDFLR_RangeList& list, const Range& probe, bool first) {
  int found = -1;
  ForEachGapMeeting(list, probe, [&](int index) {
    // The visits come in walking order, so the first hit is kept, or else each later one replaces
    // it.
    if (found < 0 || !first) found = index;
  });
  return found;
}

CJXQDFLR_IntRange RangeListIndexRangeOverlapping(const CJXQDFLR_RangeList& list, const Range& probe) {
  const int first = RangeListFindOverlapping(list, probe);
  if (first < 0) return {};
  // The result is half-open, hence the + 1. Once a first is found there is a last too, since both
  // come from the same run.
  return {first, RangeListFindOverlapping(list, probe, /*first=*/false) + 1};
}

// ---- Extremes and envelopes

Range RangeListExtremeRange(const CJXQDFLR_RangeList& list, Extreme which) {
  Range best;
  for (const Range& range : list) KeepExtreme(best, range, which);
  return best;
}

Range RangeListLargestGap(const CJXQDFLR_RangeList& list, Extreme which) {
  Range best;
  for (const RangeGap& gap : Gaps(list)) KeepExtreme(best, gap.range, which);
  return best;
}

Range RangeListGapOverlapping(const CJXQDFLR_RangeList& list, const Range& probe, Extreme which) {
  Range best;
  ForEachGapMeeting(list, probe, [&](int index) {
    const Range gap = list.GapAt(index);
    // The visited gaps include those that only touch the probe, which are dropped here.
    if (RangesOverlap(gap, probe, Touching::DoesNotCount)) KeepExtreme(best, gap, which);
  });
  return best;
}

Range RangeListGapEnvelope(const CJXQDFLR_RangeList& list) {
  Range all;
  for (const RangeGap& gap : Gaps(list)) all.Union(gap.range);
  return all;
}

Range RangeListSpanOverlapping(const CJXQDFLR_RangeList& list, const Range& probe) {
  const auto [begin, end] = StoredRunMeeting(list, probe);
  Range all;
  for (int i = begin; i < end; ++i) {
    if (RangesOverlap(list.Stored()[i], probe, Touching::DoesNotCount)) all.Union(list.Stored()[i]);
  }
  return all;
}

Range RangeListGrowByOverlapping(const CJXQDFLR_RangeList& list, const Range& probe, Touching touching) {
  const auto [begin, end] = StoredRunMeeting(list, probe);
  Range grown = probe;
  for (int i = begin; i < end; ++i) {
    // Compares with `probe`, not with `grown`. If touching does not count, {-1, 2} grows over {0,
    // 3} to {-1, 3} but leaves out {2, 6}, which would overlap the grown range.
    if (RangesOverlap(probe, list.Stored()[i], touching)) grown.Union(list.Stored()[i]);
  }
  return grown;
}

// ---- Tests and measures

bool RangeListAnyOverlaps(const CJXQDFLR_RangeList& list, const Range& probe, Touching touching) {
  const auto [begin, end] = StoredRunMeeting(list, probe);
  for (int i = begin; i < end; ++i) {
    if (RangesOverlap(probe, list.Stored()[i], touching)) return true;
  }
  return false;
}

bool LiesInOneOf(const CJXQDFLR_RangeList& list, const Range& range, float tolerance) {
  // A negative tolerance tightens the stored ranges, so that {0, 10} at -1 must contain the range
  // within {1, 9}. The search must not shrink its probe likewise, or it could miss candidates.
  const float reach = std::max(tolerance, 0.0f);
  const auto [begin, end] = StoredRunMeeting(list, range.Inflated(reach, reach));
  for (int i = begin; i < end; ++i) {
    if (list.Stored()[i].Inflated(tolerance, tolerance).Contains(range)) return true;
  }
  return false;
}

bool RangeListAnyGapNear(const CJXQDFLR_RangeList& list, const CJXQDFLR_RangeList& other, float tolerance) {
  return std::ranges::any_of(Gaps(list),
                             [&](const RangeGap& gap) { return RangeNearList(gap.range, other, tolerance); });
}

bool RangeFitsInGap(const CJXQDFLR_RangeList& list, const Range& probe, float width, BeyondEnds beyond_ends) {
  if (beyond_ends == BeyondEnds::kIsGap) {
    const Range extent = list.Extent();
    // The blank beyond an end has no length of its own, so only the probe's half counts against
    // `width`. For the probe {0, 10}, a width of 3 and a list starting at 4, the free part is 4 >
    // 3, and the probe fits.
    const float allowance = std::min(width, probe.Length() * 0.5f);
    if (extent.lo > probe.lo && std::min(probe.hi, extent.lo) - probe.lo > allowance) return true;
    if (probe.hi > extent.hi && probe.hi - std::max(probe.lo, extent.hi) > allowance) return true;
  }
  bool fits = false;
  ForEachGapMeeting(list, probe, [&](int index) {
    const Range gap = list.GapAt(index);
    if (gap.Length() >= width && ExceedsAllowance(gap.Intersection(probe), gap, probe, width)) fits = true;
  });
  return fits;
}

bool RangeListAnyGapWiderThan(const CJXQDFLR_RangeList& list, const CJXQDFLR_RangeList& other, float width) {
  return std::ranges::any_of(Gaps(list), [&](const RangeGap& gap) {
    // The gap of one list serves as probe in the other. At a width of 4, gaps of 6 and 5 must
    // share more than min(4, 2.5) = 2.5.
    return gap.Width() >= width && RangeFitsInGap(other, gap.range, width, BeyondEnds::kIsNoGap);
  });
}

bool RangeListAnyWideGapUnfit(const CJXQDFLR_RangeList& list, const CJXQDFLR_RangeList& other, float width,
                              BeyondEnds beyond_ends) {
  // The side-by-side pass applies the same measure as RangeFitsInGap without its blank beyond the
  // ends. A change to the measure has to be made in both.
  if (beyond_ends == BeyondEnds::kIsNoGap)
    return AnyWideGapLacksPartner(list.Stored(), other.Stored(), width);
  return std::ranges::any_of(Gaps(list), [&](const RangeGap& gap) {
    return gap.Width() >= width && !RangeFitsInGap(other, gap.range, width, beyond_ends);
  });
}

bool RangeListsShareGap(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float width,
                        float tolerance, Align align) {
  return std::ranges::any_of(Gaps(a), [&](const RangeGap& gap) {
    if (!(gap.Width() >= width)) return false;
    bool shares = false;
    // Widened so that gaps of `b` which are slightly displaced are visited too: {3, 5} with a
    // tolerance of 1 looks at all that meet {2, 6}. `width` is not asked of them.
    ForEachGapMeeting(b, gap.range.Inflated(tolerance, tolerance), [&](int index) {
      if (RangesWithinDistance(gap.range, b.GapAt(index), tolerance, align)) shares = true;
    });
    return shares;
  });
}

AverageGap RangeListAverageGap(const CJXQDFLR_RangeList& list, const Range& widths) {
  AverageGap average;
  for (const RangeGap& gap : Gaps(list)) {
    if (!(widths.lo <= gap.Width() && gap.Width() <= widths.hi)) continue;
    average.width += gap.Width();
    ++average.count;
  }
  // Until here `width` holds the sum. Gaps of 2, 4 and 9 within {1, 5} give 6 / 2 = 3; with no gap
  // counted, the test avoids dividing by zero.
  average.width = average.width > 0 ? average.width / static_cast<float>(average.count) : 0;
  return average;
}

AverageGap RangeListSmoothedGap(const CJXQDFLR_RangeList& list, const Range& widths) {
  constexpr float kOld = 0.75f, kNew = 0.25f;
  AverageGap average;
  for (const RangeGap& gap : Gaps(list)) {
    if (!(widths.lo <= gap.Width() && gap.Width() <= widths.hi)) continue;
    // An average not above kEpsilon counts as not yet begun. For gaps of 4 and 6 and a least width
    // of 2 it opens with 3 + 0.5 = 3.5 and goes on to 2.625 + 1.5 = 4.125. The order matters: 6
    // before 4 would give 4.75.
    average.width = average.width > kEpsilon ? kOld * average.width + kNew * gap.Width()
                                             : kOld * gap.Width() + kNew * widths.lo;
    ++average.count;
  }
  return average;
}

}  // namespace layout
