/*
 * Decides whether two ranges of page object indices belong together, and whether that holds from
 * neighbour to neighbour through a set. Ranges leave out their end. The pair tests turn down empty
 * ranges, then settle the text-only mode of the lite edition, and only then look at what lies
 * between the two: a gap has to be accounted for, and ranges without one have to touch or share a
 * single object at their ends. The flow test builds on the known-gap test and can only be
 * stricter.
 */
#include "layout/columnsplit/context/index_joins.h"

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/flow/reading_flow.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout::ColumnSplit {
namespace {

// A way to run the lite edition in which only what is the same page object belongs together.
bool JoinsSingleObjectsOnly(const ColumnContext& context) {
  return context.edition() == Edition::Lite && context.job().options.lite_mode == LiteMode::kTextOnly;
}

bool AreSameSingleObject(const CJXQDFLR_IntRange& a, const CJXQDFLR_IntRange& b) {
  return a.begin == b.begin && a.Length() == 1 && b.Length() == 1;
}

// Whether one ends where the other begins, or they share that object.
bool MeetAtTheirEnds(const CJXQDFLR_IntRange& a, const CJXQDFLR_IntRange& b) {
  // {3, 5} and {5, 8} touch, {3, 5} and {4, 8} share object 4: both pairs join. {3, 6} and {4, 8}
  // share two objects and don't.
  return a.end == b.begin || a.end - 1 == b.begin || b.end == a.begin || b.end - 1 == a.begin;
}

// Inverted when the two overlap.
CJXQDFLR_IntRange Between(const CJXQDFLR_IntRange& a, const CJXQDFLR_IntRange& b) {
  // {3, 5} and {8, 9} give {5, 8} in either order. {3, 5} and {5, 8} give {5, 5}, which has no
  // length.
  return {std::min(a.end, b.end), std::max(a.begin, b.begin)};
}

}  // namespace

bool AreRangesJoinedByKnownGap(const ColumnContext& context, const CJXQDFLR_IntRange& a,
                               const CJXQDFLR_IntRange& b) {
  if (!a.HasLength() || !b.HasLength()) return false;
  if (JoinsSingleObjectsOnly(context)) return AreSameSingleObject(a, b);
  const CJXQDFLR_IntRange between = Between(a, b);
  return between.HasLength() ? context.text_indices.FindIntGap(between) >= 0 : MeetAtTheirEnds(a, b);
}

bool AreRangesJoinedInFlow(const ColumnContext& context, const CJXQDFLR_IntRange& a,
                           const CJXQDFLR_IntRange& b) {
  if (!AreRangesJoinedByKnownGap(context, a, b)) return false;
  const CJXQDFLR_IntRange between = Between(a, b);
  // Without a gap there is nothing to ask the flow about, and in text-only mode the first test has
  // settled it.
  return JoinsSingleObjectsOnly(context) || !between.HasLength() || IsGapInReadingFlow(context, between);
}

bool AreRangesJoinableByGap(const ColumnContext& context, const CJXQDFLR_IntRange& a,
                            const CJXQDFLR_IntRange& b) {
  if (!a.HasLength() || !b.HasLength()) return false;
  if (JoinsSingleObjectsOnly(context)) return AreSameSingleObject(a, b);
  const CJXQDFLR_IntRange between = Between(a, b);
  // The region's `text_indices` are not asked here, so the answer rests on the job's set-aside
  // objects alone.
  if (between.HasLength()) return ArtifactIndices(context.job()).ContainsRange(between);
  return !a.Intersects(b) || a.end - 1 == b.begin || a.begin == b.end - 1;
}

bool AllAdjacentRangesSatisfy(
    const ColumnContext& context, const CJXQDFLR_IntRangeSet& ranges,
    base::FunctionRef<bool(const CJXQDFLR_IntRange&, const CJXQDFLR_IntRange&)> test) {
  if (ranges.IsEmpty()) return false;
  // `test` is not called in this mode: more than one range can't be a single object.
  if (JoinsSingleObjectsOnly(context)) return ranges.Count() == 1 && ranges.Front().Length() == 1;
  for (int i = 0; i < ranges.GapCount(); ++i) {
    if (!test(ranges.At(i), ranges.At(i + 1))) return false;
  }
  return true;
}

bool AreAllJoinedByKnownGaps(const ColumnContext& context, const CJXQDFLR_IntRangeSet& ranges) {
  return AllAdjacentRangesSatisfy(context, ranges,
                                  [&](const CJXQDFLR_IntRange& a, const CJXQDFLR_IntRange& b) {
                                    return AreRangesJoinedByKnownGap(context, a, b);
                                  });
}

}  // namespace layout::ColumnSplit
