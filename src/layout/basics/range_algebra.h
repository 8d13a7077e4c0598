#pragma once

// Projections combined, compared and cleaned up. A list that is made from `a` is walked like `a`.

#include <span>
#include <vector>

#include "layout/basics/range_queries.h"

namespace layout {

// ---- New lists

// If only one has ranges, it is walked like that one.
CJXQDFLR_RangeList UniteRangeLists(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b);
// Returns what both cover. Ranges that only touch share nothing.
CJXQDFLR_RangeList IntersectRangeLists(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b);
// Returns whether that list would hold anything.
bool HaveCommonPart(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b);
// Returns what `b` leaves of `a`.
CJXQDFLR_RangeList RangeListSplitByGaps(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b);

// The ranges of `a`, each whole, that overlap one of `b`; those that overlap none; and those that are also in
// line with one that they overlap.
CJXQDFLR_RangeList RangeListKeepOverlapping(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b);
CJXQDFLR_RangeList RangeListKeepUnmatched(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b);
CJXQDFLR_RangeList RangeListKeepMatched(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b,
                                        float tolerance, Align align);

// The ranges, each whole, that intersect `range`.
CJXQDFLR_RangeList RangesMeeting(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& range);
inline CJXQDFLR_RangeList RangeListCopyClosingGaps(const CJXQDFLR_RangeList& list, float width) {
  return WithoutGapsBelow(list, width);
}
// Puts the ranges of `source` into `target`, with the gaps between them closed that are no wider than
// `limit`.
void CopyRangesBridgingGaps(const CJXQDFLR_RangeList& source, float limit, CJXQDFLR_RangeList& target);

// The smallest range that covers all.
CJXQDFLR_FloatRange FloatRangeVectorEnvelope(std::span<const CJXQDFLR_FloatRange> ranges);

// ---- Changes

// Returns the number of gaps that are left.
int RangeListCloseGapsBelow(CJXQDFLR_RangeList& list, float width);
inline void MergeCloseRanges(CJXQDFLR_RangeList& list, float width) { list.MergeCloserThan(width); }
inline void MergeCloseIndexRanges(CJXQDFLR_IntRangeSet& list, int width) { list.MergeCloserThan(width); }
inline void RangeListRemoveShorterThan(CJXQDFLR_RangeList& list, float length) {
  list.RemoveShorterThan(length);
}

// Joins the ranges around the gaps, or removes the ranges, that have these indices before the call. Indices
// outside the list, and repeated ones, change nothing.
void RangeListMergeByIndexSet(CJXQDFLR_RangeList& list, std::vector<int> gaps);
inline void RangeListMergeAtGaps(CJXQDFLR_RangeList& list, std::vector<int> gaps) {
  RangeListMergeByIndexSet(list, std::move(gaps));
}
void RangeListRemoveByIndexSet(CJXQDFLR_RangeList& list, std::vector<int> ranges);

// These serve loops that look at the same index again after a merge, which both report. The second spares a
// gap wider than `limit`.
bool RangeListMergeAtGap(CJXQDFLR_RangeList& list, int gap);
bool RangeListMergeNarrowGap(CJXQDFLR_RangeList& list, int gap, float limit);

// Narrows the first range that meets `range` to what they share, or adds it. False for an empty one.
bool RangeListNarrowOrAppend(std::vector<CJXQDFLR_FloatRange>& ranges, const CJXQDFLR_FloatRange& range);

// ---- Integers

// Returns what `b` leaves of `a`, without pieces of a single unit. A range that `b` does not touch stays as
// it is.
CJXQDFLR_IntRangeSet IntRangeListSubtract(const CJXQDFLR_IntRangeSet& a, const CJXQDFLR_IntRangeSet& b);

// ---- Do two projections have the same columns?

// Returns whether each range of `b` lies in one of `a`, give or take `tolerance`; gaps of `a` below it do not
// count.
bool RangeListCoversAll(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float tolerance);
bool IntRangeListContainsAll(const CJXQDFLR_IntRangeSet& a, const CJXQDFLR_IntRangeSet& b);

enum class Counts : uint8_t { kMayDiffer, kMustBeEqual };
enum class Unmatched : uint8_t { kRefused, kAllowed };

// Returns whether the ranges pair up: none overlaps two, and each shares more than `ratio` of the shorter
// with its partner. What of `b` lies between the ranges of `a` is never asked about.
bool RangeListsCorrespond(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, Counts counts,
                          float ratio, Unmatched unmatched);

// Returns whether each range of `a` is in line with one of `b` that it overlaps; `unmatched` are those that
// overlap none. False for an empty `a`.
bool RangeListsMatchAll(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float tolerance,
                        Align align, Unmatched unmatched = Unmatched::kRefused);
// Returns how many such pairs there are for each range of `a`. One that has two partners counts twice.
float RangeListMatchRatio(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float tolerance,
                          Align align);

// Returns whether the ranges before `probe` end in line, or those after it start in line. With `alike` the
// two must also have nearly the same length.
bool RangeListsAlignAt(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b,
                       const CJXQDFLR_FloatRange& probe, float tolerance, bool alike = false);

}  // namespace layout
