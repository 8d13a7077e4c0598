/*
 * Combines, compares and edits projections, mostly by sweeping two ascending lists side by side so
 * that neither is searched again from its start. Functions that build a list read the stored,
 * ascending order and give the result the walking direction of `a`. The comparisons and the
 * filters step through `a` with an OverlapWalk and look at the partners of each item in `b`. Edits
 * by index count in walking order instead.
 */
#include "layout/basics/range_algebra.h"

namespace layout {
namespace {

using Range = CJXQDFLR_FloatRange;

// Ascending, each once.
void SortIndexSet(std::vector<int>& indices) {
  // Repeats must go because an index is used up by its first merge or removal: a second use would
  // hit the range that moved into its place. {3, 1, 3} becomes {1, 3}.
  std::ranges::sort(indices);
  const auto repeated = std::ranges::unique(indices);
  indices.erase(repeated.begin(), repeated.end());
}

// `keeps` gets the walk itself, not a copy, so a predicate may drop partners and thereby move the
// walk on for the items that follow.
template <class Keeps>
CJXQDFLR_RangeList KeepItems(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, Keeps keeps) {
  CJXQDFLR_RangeList kept(a.forward);
  for (OverlapWalk walk(a, b); walk.Next();) {
    if (keeps(walk)) kept.InsertRange(walk.Item());
  }
  return kept;
}

// Whether the item is in line with one of its partners. The last of them may be the next item's too.
bool HasAlignedPartner(OverlapWalk& walk, float tolerance, Align align) {
  while (const std::optional<Range> partner = walk.Partner()) {
    if (RangesWithinDistance(walk.Item(), *partner, tolerance, align)) return true;
    // A partner that reaches the item's end is left in the walk instead of being dropped, so that
    // the next item can still be compared with it.
    if (walk.Overhang() >= 0) return false;
    walk.DropPartner();
  }
  return false;
}

}  // namespace

// ---- New lists

CJXQDFLR_RangeList UniteRangeLists(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b) {
  // Returning `b` whole also takes over its direction. Otherwise the copy of `a` sets the
  // direction, which AddAll does not change.
  if (a.IsEmpty()) return b;
  CJXQDFLR_RangeList both = a;
  both.AddAll(b);
  return both;
}

bool HaveCommonPart(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b) {
  const std::span<const Range> first = a.Stored(), second = b.Stored();
  // The range that ends first can meet nothing further on in the other list, so it is the one to
  // step past. This needs both lists to ascend without overlaps.
  for (size_t i = 0, j = 0; i < first.size() && j < second.size(); ++(first[i].hi < second[j].hi ? i : j)) {
    if (first[i].Intersection(second[j]).HasLength()) return true;
  }
  return false;
}

CJXQDFLR_RangeList IntersectRangeLists(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b) {
  CJXQDFLR_RangeList common(a.forward);
  const std::span<const Range> first = a.Stored(), second = b.Stored();
  // With 0..10 and 20..30 against 5..25, the first step yields 5..10 and moves on in `a`, the
  // second yields 20..25 and moves on in `b`, which ends the sweep.
  for (size_t i = 0, j = 0; i < first.size() && j < second.size();) {
    const Range shared = first[i].Intersection(second[j]);
    if (shared.HasLength()) common.InsertRange(shared);
    ++(first[i].hi < second[j].hi ? i : j);
  }
  return common;
}

CJXQDFLR_RangeList RangeListSplitByGaps(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b) {
  CJXQDFLR_RangeList rest(a.forward);
  const std::span<const Range> covers = b.Stored();
  // Covers before `next` end below the current item and so below the later ones too. The inner
  // loop uses its own index because a long cover may reach into several items.
  size_t next = 0;
  for (const Range& item : a.Stored()) {
    while (next < covers.size() && covers[next].hi < item.lo) ++next;
    // Everything of the item below `uncovered` is settled. For 0..10 under covers 2..4 and 8..12
    // the pieces are 0..2 and 4..8, and then `uncovered` is 12, past the end, so nothing follows.
    float uncovered = item.lo;
    bool is_touched = false;
    for (size_t i = next; i < covers.size() && covers[i].lo <= item.hi; ++i) {
      if (uncovered < covers[i].lo) rest.InsertRange({uncovered, covers[i].lo});
      uncovered = std::max(uncovered, covers[i].hi);
      is_touched = true;
    }
    // An item without length has nothing left to compare, so `is_touched` decides: it stays if no
    // cover reached it and goes otherwise.
    if (uncovered < item.hi || !is_touched) rest.InsertRange({uncovered, item.hi});
  }
  return rest;
}

CJXQDFLR_RangeList RangeListKeepOverlapping(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b) {
  return KeepItems(a, b, [](const OverlapWalk& walk) { return walk.Partner().has_value(); });
}

CJXQDFLR_RangeList RangeListKeepUnmatched(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b) {
  return KeepItems(a, b, [](const OverlapWalk& walk) { return !walk.Partner(); });
}

CJXQDFLR_RangeList RangeListKeepMatched(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b,
                                        float tolerance, Align align) {
  return KeepItems(a, b, [&](OverlapWalk& walk) { return HasAlignedPartner(walk, tolerance, align); });
}

CJXQDFLR_RangeList RangesMeeting(const CJXQDFLR_RangeList& list, const Range& range) {
  CJXQDFLR_RangeList kept(list.forward);
  for (const Range& item : list.Stored()) {
    if (item.Intersects(range)) kept.Append(item);
  }
  return kept;
}

void CopyRangesBridgingGaps(const CJXQDFLR_RangeList& source, float limit, CJXQDFLR_RangeList& target) {
  Range run;
  for (const Range& item : source.Stored()) {
    // A gap exactly as wide as `limit` is closed, unlike in MergeCloserThan. With limit 2, the
    // ranges 0..5, 7..9 and 12..15 become 0..9 and 12..15.
    if (item.lo - run.hi <= limit) {
      run.Union(item);
    } else {
      target.InsertRange(run);
      run = item;
    }
  }
  // The last run has no gap after it to trigger its insertion. InsertRange also unites a run with
  // ranges of `target` that it meets.
  target.InsertRange(run);
}

Range FloatRangeVectorEnvelope(std::span<const Range> ranges) {
  Range all;
  for (const Range& range : ranges) all.Union(range);
  return all;
}

// ---- Changes

int RangeListCloseGapsBelow(CJXQDFLR_RangeList& list, float width) {
  list.MergeCloserThan(width);
  return list.GapCount();
}

// From the last on, so that the others keep their indices.
void RangeListMergeByIndexSet(CJXQDFLR_RangeList& list, std::vector<int> gaps) {
  SortIndexSet(gaps);
  // With three ranges and gaps {0, 1}, closing gap 1 first leaves gap 0 where it was. The other
  // way round, gap 1 would no longer exist after the first merge and one range would stay apart.
  while (!gaps.empty()) {
    list.MergeWithNext(gaps.back());
    gaps.pop_back();
  }
}

void RangeListRemoveByIndexSet(CJXQDFLR_RangeList& list, std::vector<int> ranges) {
  SortIndexSet(ranges);
  while (!ranges.empty()) {
    list.RemoveAt(ranges.back());
    ranges.pop_back();
  }
}

bool RangeListMergeAtGap(CJXQDFLR_RangeList& list, int gap) {
  // The same bounds as in MergeWithNext, which ignores a bad index silently; here the caller
  // learns that nothing changed and can move on.
  if (gap < 0 || gap >= list.GapCount()) return false;
  list.MergeWithNext(gap);
  return true;
}

bool RangeListMergeNarrowGap(CJXQDFLR_RangeList& list, int gap, float limit) {
  // The index is tested before GapAt reads the list. A gap of exactly `limit` is merged.
  return gap >= 0 && gap < list.GapCount() && !(list.GapAt(gap).Length() > limit) &&
         RangeListMergeAtGap(list, gap);
}

bool RangeListNarrowOrAppend(std::vector<Range>& ranges, const Range& range) {
  if (range.IsEmpty()) return false;
  for (Range& item : ranges) {
    const Range common = item.Intersection(range);
    // A single shared point is enough: 0..5 narrowed by 5..9 becomes 5..5. Only the first range
    // that meets is narrowed, so the order of the vector matters.
    if (!common.IsValid()) continue;
    item = common;
    return true;
  }
  ranges.push_back(range);
  return true;
}

// ---- Integers

CJXQDFLR_IntRangeSet IntRangeListSubtract(const CJXQDFLR_IntRangeSet& a, const CJXQDFLR_IntRangeSet& b) {
  // With nothing to subtract, `a` comes back as it is, single units included.
  if (a.IsEmpty() || b.IsEmpty()) return a;
  CJXQDFLR_IntRangeSet rest;
  const auto keep = [&rest](CJXQDFLR_IntRange piece) {
    // Drops single units, and also the pieces that come out empty or inverted where covers meet,
    // overlap or begin before the item.
    if (piece.Length() > 1) rest.Insert(piece);
  };
  const std::span<const CJXQDFLR_IntRange> covers = b.Stored();
  for (const CJXQDFLR_IntRange& item : a.Stored()) {
    if (!item.IsValid()) continue;
    const auto ends_before = [&item](const CJXQDFLR_IntRange& cover) { return cover.end <= item.begin; };
    // Ends are exclusive, so a cover that ends where the item begins does not touch it. The binary
    // search needs covers whose ends ascend.
    auto cover = std::ranges::partition_point(covers, ends_before);
    if (cover == covers.end() || cover->begin >= item.end) {
      rest.Insert(item);
      continue;
    }
    int uncovered = item.begin;
    // For 0..10 without 3..5 and 6..8, the piece 0..3 is kept, 5..6 is dropped as a single unit,
    // and 8..10 is kept after the loop.
    for (; cover != covers.end() && cover->begin < item.end; ++cover) {
      keep({uncovered, cover->begin});
      uncovered = std::max(uncovered, cover->end);
    }
    keep({uncovered, item.end});
  }
  return rest;
}

// ---- Do two projections have the same columns?

bool RangeListCoversAll(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float tolerance) {
  // A range may span a small gap of `a`: with tolerance 2, 3..8 lies in neither 0..5 nor 6..10,
  // but it does lie in the joined 0..10. An empty `b` counts as covered.
  const CJXQDFLR_RangeList joined = WithoutGapsBelow(a, tolerance);
  return std::ranges::all_of(b.Stored(),
                             [&](const Range& range) { return LiesInOneOf(joined, range, tolerance); });
}

bool IntRangeListContainsAll(const CJXQDFLR_IntRangeSet& a, const CJXQDFLR_IntRangeSet& b) {
  return std::ranges::all_of(b.Stored(),
                             [&a](const CJXQDFLR_IntRange& range) { return a.ContainsRange(range); });
}

bool RangeListsCorrespond(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, Counts counts,
                          float ratio, Unmatched unmatched) {
  if (counts == Counts::kMustBeEqual && a.Count() != b.Count()) return false;
  // Remembering one index is enough: both lists ascend, so a partner shared by two items is shared
  // by neighbours.
  int taken = -1;  // the partner of the item before
  for (OverlapWalk walk(a, b); walk.Next();) {
    const Range item = walk.Item();
    bool has_partner = false, is_paired = false;
    while (const std::optional<Range> partner = walk.Partner()) {
      const Range common = item.Intersection(*partner);
      if (common.HasLength()) {
        // Refuses an item with a second partner, and a partner that the item before already has.
        // Ranges that merely touch do not get here.
        if (has_partner || walk.PartnerIndex() == taken) return false;
        has_partner = true;
        taken = walk.PartnerIndex();
        // 0..10 and 4..20 share 6, which is 0.6 of the shorter one. The divisor cannot be zero,
        // since both contain a common part that has length.
        is_paired = common.Length() / std::min(item.Length(), partner->Length()) > ratio;
      }
      // A partner that ends level with the item is dropped as finished; one that reaches further
      // stays, so that the next item can find it taken.
      if (walk.Overhang() > 0) break;
      walk.DropPartner();
    }
    // An overlap that is too small fails even with kAllowed, which excuses only items that overlap
    // nothing.
    if (!is_paired && (has_partner || unmatched == Unmatched::kRefused)) return false;
  }
  return true;
}

bool RangeListsMatchAll(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float tolerance,
                        Align align, Unmatched unmatched) {
  if (a.IsEmpty()) return false;
  for (OverlapWalk walk(a, b); walk.Next();) {
    // This value survives only if the item has no partner at all; the first partner overwrites it,
    // so an overlapped item has to be in line even with kAllowed.
    bool matches = unmatched == Unmatched::kAllowed;
    while (const std::optional<Range> partner = walk.Partner()) {
      matches = RangesWithinDistance(walk.Item(), *partner, tolerance, align);
      if (matches) break;
      walk.DropPartner();
    }
    if (!matches) return false;
  }
  return true;
}

float RangeListMatchRatio(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float tolerance,
                          Align align) {
  int pairs = 0;
  for (OverlapWalk walk(a, b); walk.Next();) {
    while (const std::optional<Range> partner = walk.Partner()) {
      if (RangesWithinDistance(walk.Item(), *partner, tolerance, align)) ++pairs;
      if (walk.Overhang() >= 0) break;
      walk.DropPartner();
    }
  }
  // The ratio can exceed 1: a single item in line with two partners gives 2. Testing `pairs` also
  // keeps an empty `a` from dividing by zero.
  return pairs == 0 ? 0 : static_cast<float>(pairs) / static_cast<float>(a.Count());
}

bool RangeListsAlignAt(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, const Range& probe,
                       float tolerance, bool alike) {
  constexpr float kNearlyTheSame = 0.85f;
  const auto aligns = [&](Beside side, Align edge) {
    // The ranges nearest to `probe` on one side are compared at the edge that faces it. Walked
    // backwards, what comes before lies higher, so its start faces the probe. The direction of `a`
    // decides for both lists.
    const std::optional<Range> first = RangeListLocate(a, probe, side);
    const std::optional<Range> second = RangeListLocate(b, probe, side);
    if (!first || !second || !RangesWithinDistance(*first, *second, tolerance, edge)) return false;
    // The braces matter: this overload of std::minmax returns values, while the one with two
    // arguments would return references to temporaries that are already gone.
    const auto [shorter, longer] = std::minmax({first->Length(), second->Length()});
    // Lengths 9 and 10 pass, since 9 > 8.5; 8 and 10 do not.
    return !alike || shorter > longer * kNearlyTheSame;
  };
  return aligns(Beside::kBefore, a.forward ? Align::Ends : Align::Starts) ||
         aligns(Beside::kAfter, a.forward ? Align::Starts : Align::Ends);
}

}  // namespace layout
