// Blocks that do not stand side by side: one ends where the other begins, and the gap between them divides
// nothing.

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/row_contents.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/relations/aligned_spans.h"
#include "layout/columnsplit/relations/gap_questions.h"

namespace layout::ColumnSplit {
namespace {

// Both directions must be below the size, so a long thin block such as a rule is no speck.
bool IsSpeck(const ColumnBlock& block, float size) {
  return block.extent.Length() < size && block.cross_extent.Length() < size;
}

}  // namespace

// A true answer closes the gap. Blocks that share rows keep theirs, so only pairs that lie one
// past the other are judged.
void CJXQDFLR_UnIntersectedGapFilter(GapRun& run) {
  const ColumnContext& region = run.Region();
  const float unit = GetContextMinUnit(region);
  run.CloseOneByOneIf([&](const Gap& gap) {
    const ColumnBlock &a = gap.Before(), &b = gap.After();
    if (BlocksShareRows(a, b)) return false;
    // Equal answers mean that both blocks have text or that neither has, and such a pair closes at
    // once. Text next to a textless block goes on to the stricter test, where the gap must lie
    // near a range of the context and one of the two must be a speck.
    if (a.text_profile.IsEmpty() == b.text_profile.IsEmpty()) return true;
    return RangeNearList(gap.Range(), GapContextRangesForAxis(region, Axis::X), 0.2f * unit) &&
           (IsSpeck(a, 0.5f * unit) || IsSpeck(b, 0.5f * unit));
  });
}

// True for two text blocks whose rows interlock at one place only: the lowest row of the upper
// block and the top row of the lower one overlap in part.
bool CJXQDFLR_InterlacedLine_UIGFilter(const Gap& gap) {
  constexpr PerEdition<float> kAlike{.full = 0.55f, .lite = 0.75f};
  if (gap.Before().text_profile.IsEmpty() || gap.After().text_profile.IsEmpty()) return false;
  // Larger values lie higher up. With equal tops the block before the gap counts as the upper one.
  const bool swap = gap.After().text_profile.Extent().hi > gap.Before().text_profile.Extent().hi;
  const ColumnBlock &upper = swap ? gap.After() : gap.Before(), &lower = swap ? gap.Before() : gap.After();
  // The lower block must also come later in index order. It may begin exactly where the upper one
  // ends.
  if (lower.index_range.begin < upper.index_range.end) return false;

  // The lists ascend.
  const CJXQDFLR_FloatRange last = upper.text_profile.Stored().front();
  const CJXQDFLR_FloatRange first = lower.text_profile.Stored().back();
  // With `last` at 100 to 112 and `first` at 95 to 107 the chain 95 < 100 < 107 < 112 holds. A row
  // that lies wholly within the other, or clear of it, breaks the chain.
  return first.lo < last.lo && last.lo < first.hi && first.hi < last.hi &&
         IntersectRangeLists(upper.profile, lower.profile).Count() == 1 &&
         !RangeListsCorrespond(upper.text_profile, lower.text_profile, Counts::kMayDiffer,
                               kAlike[gap.Region().edition()], Unmatched::kAllowed) &&
         !RangeListAnyOverlaps(GetAlignedSpans(gap.Region()), gap.RowsAcross(), Touching::Counts);
}

bool CJXQDFLR_UnIntersectedTLineGapFilter(const Gap& gap) {
  const ColumnContext& region = gap.Region();
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  if (a.text_profile.IsEmpty() || b.text_profile.IsEmpty() ||
      !RangeListKeepOverlapping(b.text_profile, a.text_profile).IsEmpty()) {
    return false;
  }
  // It has no length at first, so the first line is taken without a check. From then on a line
  // must not begin before the end of the one before, and the two must be joined by a known gap.
  CJXQDFLR_IntRange previous;
  for (const ColumnTextLine& line : CollectLinesOverlappingSpan(region, gap.RowsAcross())) {
    if (previous.HasLength() && (line.index_range.begin < previous.end ||
                                 !AreRangesJoinedByKnownGap(region, previous, line.index_range))) {
      return false;
    }
    previous = line.index_range;
  }
  // The baselines are asked only outside the Lite edition, where index order alone is enough.
  return region.edition() == Edition::Lite ||
         AreRowsBaselineAlignedAcrossGap(region, gap.RowsAcross(), gap.WithBlocks());
}

}  // namespace layout::ColumnSplit
