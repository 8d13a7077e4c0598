/*
 * Compares how two lists of ranges are divided, in two ways. The strict one asks whether a piece
 * of one list bridges a gap of the other, and is used in both directions where the lists are
 * equals. The tolerant one first closes gaps below the tolerance and then compares edges, middles
 * and gaps, either to confirm that the pieces line up or to find a gap that is cut. The two
 * tolerant answers are separate tests and, but for one piece against one, not opposites.
 */
#include "layout/generators/tables/fill/gaps/divisions.h"

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"

namespace layout {
namespace {

// One piece is left whole by what lies inside it, around it or nearly on it. At its ends the outermost pieces
// of a longer line may stick out.
bool LeavesWhole(const CJXQDFLR_FloatRange& piece, const CJXQDFLR_RangeList& others) {
  constexpr float kNearlyAll = 0.8f, kHalf = 0.5f;
  const CJXQDFLR_IntRange near = RangeListIndexRangeOverlapping(others, piece);
  // Only the first piece that really meets this one is judged; the index range may also hold
  // pieces that do not.
  int index = near.begin;
  while (index < near.end && !others.At(index).Intersects(piece)) ++index;
  if (index == near.end) return true;
  const CJXQDFLR_FloatRange other = others.At(index);
  if (!other.HasLength() || piece.Contains(other) || other.Contains(piece)) return true;
  const float shared = piece.Intersection(other).Length();
  if (shared > kNearlyAll * piece.Length() && shared > kNearlyAll * other.Length()) return true;
  // With three or more pieces the outermost may stick out if it shares over half. Against a piece
  // from 0 to 100, a first piece from 40 to 130 shares 60 and passes; one from 60 to 130 shares 40
  // and does not.
  if (others.Count() <= 2 || shared <= kHalf * piece.Length()) return false;
  return (index == 0 && other.hi > piece.hi) || (index == others.Count() - 1 && other.lo > piece.lo);
}

// It covers most of the gap, and some of the piece before.
bool IsBridged(const RangeGap& gap, bool forward, const CJXQDFLR_RangeList& others) {
  // For a list that runs backwards the ends are swapped, so `start` is always beside the piece
  // before the gap.
  const float start = forward ? gap.range.lo : gap.range.hi, end = forward ? gap.range.hi : gap.range.lo;
  // For a gap from 100 to 200 these are 120 and 180. One piece must hold both and also reach the
  // piece before the gap; a word that merely stands in the gap does not bridge it.
  const float first = 0.8f * start + 0.2f * end, last = 0.2f * start + 0.8f * end;
  const int index = IndexOfRangeHolding(others, CJXQDFLR_FloatRange::At(first));
  return index >= 0 && others.At(index).ContainsValue(last) && others.At(index).Intersects(gap.before);
}

bool AreInLine(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b, float tolerance) {
  return a.Contains(b) || b.Contains(a) || tolerance > std::fabs(a.lo - b.lo) ||
         tolerance > std::fabs(a.hi - b.hi) || tolerance > std::fabs(a.Center() - b.Center());
}

// Measured by the shorter gap, so a narrow gap inside a wide one counts as shared.
bool ShareMostOfGap(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
  constexpr float kMost = 0.75f;
  return a.Intersection(b).Length() > kMost * std::min(a.Length(), b.Length());
}

bool EndsApart(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b, float distance) {
  return std::fabs(a.lo - b.lo) >= distance && std::fabs(a.hi - b.hi) >= distance;
}

// A piece that covers half of a gap belongs to the column beside it, or its neighbour belongs to the column
// on the other side.
bool IsMisplaced(const RangeGap& gap, const CJXQDFLR_RangeList& pieces, int index, float tolerance) {
  constexpr float kNear = 0.25f;
  const CJXQDFLR_FloatRange piece = pieces.At(index);
  // Take a gap from 100 to 200, a column after it to 300, a tolerance of 10 and a piece from 140
  // to 260. It belongs to the column after, but its middle is off by 50 and its ends by 60 and 40.
  // It is misplaced unless its left neighbour shares an end with the column before.
  const bool starts_in_gap = gap.range.ContainsValue(piece.lo);
  const CJXQDFLR_FloatRange column = starts_in_gap ? gap.after : gap.before,
                            opposite = starts_in_gap ? gap.before : gap.after;
  if (std::fabs(piece.Center() - column.Center()) < tolerance || !EndsApart(piece, column, kNear * tolerance))
    return false;
  const int neighbour = starts_in_gap ? index - 1 : index + 1;
  return neighbour < 0 || neighbour == pieces.Count() ||
         EndsApart(pieces.At(neighbour), opposite, kNear * tolerance);
}

}  // namespace

bool IsDivisionCompatible(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b) {
  if (a.IsEmpty() || b.IsEmpty()) return true;
  // A single piece has no gaps that could be bridged, so it needs its own test. Empty lists
  // contradict nothing.
  if (a.Count() == 1) return LeavesWhole(a.Front(), b);
  return std::ranges::none_of(Gaps(a), [&](const RangeGap& gap) { return IsBridged(gap, a.forward, b); });
}

bool NeighboursDivideAlike(std::span<const CJXQDFLR_RangeList> lists) {
  // No list, or just one, has no neighbours and passes.
  return std::ranges::adjacent_find(lists, [](const auto& a, const auto& b) { return !DivideAlike(a, b); }) ==
         lists.end();
}

bool AreRangeListsAligned(CJXQDFLR_RangeList a, CJXQDFLR_RangeList b, float tolerance) {
  MergeCloseRanges(a, tolerance);
  MergeCloseRanges(b, tolerance);
  if (a.Count() == 1 && b.Count() == 1) {
    const CJXQDFLR_FloatRange first = a.Front(), second = b.Front();
    // Two single pieces need to share only over half of the shorter one; if they do not, they may
    // still be in line below.
    if (first.Intersects(second) &&
        first.Intersection(second).Length() > 0.5f * std::min(first.Length(), second.Length())) {
      return true;
    }
  }
  const auto is_end = [](const CJXQDFLR_RangeList& list, int index) {
    return index == 0 || index == list.Count() - 1;
  };
  int matched = 0;
  for (int i = 0; i < a.Count(); ++i) {
    const CJXQDFLR_FloatRange piece = a.At(i);
    const CJXQDFLR_IntRange near = RangeListIndexRangeOverlapping(b, piece);
    bool found = false;
    for (int j = near.begin; j < near.end; ++j) {
      if (!piece.Intersects(b.At(j))) continue;
      // A piece out of line is excused only inside both lists, when the gaps after the two pieces
      // mostly agree. The ends are asked first because a last piece has no gap after it.
      if (!AreInLine(piece, b.At(j), tolerance) &&
          (is_end(a, i) || is_end(b, j) || !ShareMostOfGap(a.GapAt(i), b.GapAt(j)))) {
        return false;
      }
      found = true;
    }
    matched += found;
  }
  // More than half of the longer list must be matched: two of four are too few, and two empty
  // lists are not aligned.
  return 2 * matched > std::max(a.Count(), b.Count());
}

bool AreRangeListsMisaligned(CJXQDFLR_RangeList a, CJXQDFLR_RangeList b, float tolerance) {
  MergeCloseRanges(a, tolerance);
  MergeCloseRanges(b, tolerance);
  if (a.Count() == 1 && b.Count() == 1) return !AreRangeListsAligned(a, b, tolerance);
  // Two columns each, whose gaps hardly overlap, are divided at different places whatever the
  // pieces look like.
  if (a.Count() == 2 && b.Count() == 2 && a.GapAt(0).Intersection(b.GapAt(0)).Length() < 0.25f * tolerance) {
    return true;
  }
  // Only the gaps of `a` are looked at, so swapping the lists can change the answer.
  for (const RangeGap& gap : Gaps(a)) {
    if (b.ContainsRange(gap.range) || (b.Count() == 1 && gap.range.Contains(b.Front()))) return true;
    const CJXQDFLR_IntRange near = RangeListIndexRangeOverlapping(b, gap.range);
    for (int i = near.begin; i < near.end; ++i) {
      const bool covers_half = b.At(i).Intersection(gap.range).Length() > 0.5f * gap.Width();
      if (covers_half && IsMisplaced(gap, b, i, tolerance)) return true;
    }
  }
  return false;
}

bool AreExtentsCentred(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b) {
  const auto is_centred_in = [](const CJXQDFLR_FloatRange& inner, const CJXQDFLR_FloatRange& outer) {
    return outer.Contains(inner) && Middle(outer, 0.1f).Contains(Middle(inner, 0));
  };
  return is_centred_in(b.Extent(), a.Extent()) || is_centred_in(a.Extent(), b.Extent());
}

}  // namespace layout
