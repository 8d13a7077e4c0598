#include "layout/columnsplit/filters/first/succession.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/space_checks.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"

namespace layout::ColumnSplit {
namespace {

constexpr float kSizeStep = 1;  // from which on two font sizes differ

bool CoverTheSameRows(const ColumnBlock& a, const ColumnBlock& b) {
  const auto correspond = [](const CJXQDFLR_RangeList& text, const CJXQDFLR_RangeList& all) {
    return RangeListsCorrespond(text, all, Counts::kMayDiffer, 0.55f, Unmatched::kAllowed);
  };
  return correspond(a.text_profile, b.profile) && correspond(a.profile, b.text_profile);
}

// Whether the blocks are pieces of the same few lines, whose glyphs reach into the next line as Arabic ones
// do. Such lines look like one, so that the rows tell nothing.
bool ArePiecesOfDenseLines(const ColumnBlock& a, const ColumnBlock& b) {
  const auto run_together = [](const ColumnBlock& block) {
    const CJXQDFLR_RangeList& lines = block.GetProfile(Profile::kMainText);
    return lines.Count() == 1 && lines.Extent().Length() > 2 * block.font_size;
  };
  return a.index_range.Intersects(b.index_range) && (run_together(a) || run_together(b));
}

// Blocks that stand at different heights have no line in common, unless they were written in turns.
bool MayShareLines(const ColumnBlock& a, const ColumnBlock& b) {
  return a.extent.Intersects(b.extent) || HaveCommonPart(a.profile, b.profile) ||
         (RangesOverlap(a.cross_extent, b.cross_extent) && !a.index_range.Intersects(b.index_range));
}

// Whether one line that was written across the gap is enough to close it.
bool IsLoneLineConvincing(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                          const LineGapPair& pair, const CJXQDFLR_FloatRange& gap) {
  if (TestInlineGap(context, pair, SpaceKind::kPartsTexts)) return false;
  const LineItem &left = pair.Left(), &right = pair.Right();
  const float narrower = std::min(a.extent.Length(), b.extent.Length());
  if (std::fabs(left.last_font_size - right.first_font_size) <= kSizeStep ||
      gap.Length() <= std::max(2.5f * GetContextMinUnit(context), narrower)) {
    return true;
  }
  const auto read_on = [&](const CJXQDFLR_IntRange& one, const CJXQDFLR_IntRange& next) {
    return AreRangesJoinedInFlow(context, one, next);
  };
  return read_on(left.index_range, right.index_range) ||
         AllAdjacentRangesSatisfy(context, pair.line->index_set, read_on);
}

// ---- When every gap of the region was written across

// Whether the lines beside this one have a gap inside one of its items. Then the line is a row of words, and
// no row of a table.
bool CoversGapOfNeighbours(const ColumnContext& context, const ColumnTextLine& line, Neighbour side) {
  constexpr int kMaxLines = 3;
  if (!LineHasRObjSucInlineGap(context, line)) return false;
  const ColumnTextLine* next = NeighbourLine(context, line, side);
  if (!next || CanJoinLinesAcrossGap(context, line, *next)) return false;

  CJXQDFLR_FloatRange band;
  CJXQDFLR_RangeList items;
  for (int i = 0; i < kMaxLines && next && !LineHasRObjSucInlineGap(context, *next); ++i) {
    band.Union(next->extent);
    items.AddAll(next->item_ranges);
    next = NeighbourLine(context, *next, side);
  }
  const float tolerance = 0.2f * GetContextMinUnit(context);
  return std::ranges::any_of(Gaps(items), [&](const RangeGap& gap) {
    return RangeNearList(gap.range, line.item_ranges, tolerance) &&
           IsGapCleanAcrossLines(context, band, gap.range);
  });
}

bool IsRowOfWords(const ColumnContext& context, const ColumnTextLine& line) {
  return AskOnce(context, line.kinds, LineKind::kCoversGapBelow,
                 [&] { return CoversGapOfNeighbours(context, line, Neighbour::kAfter); }) ||
         AskOnce(context, line.kinds, LineKind::kCoversGapAbove,
                 [&] { return CoversGapOfNeighbours(context, line, Neighbour::kBefore); });
}

}  // namespace

bool RObjIdxSuccessAcross(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                          const CJXQDFLR_FloatRange& gap, bool strict) {
  constexpr PerEdition<float> kLineOverlap{.full = 0.55f, .lite = 0.75f};
  if (IsWithoutText(a) || IsWithoutText(b) ||
      (!AreBlocksLineAligned(a, b, kLineOverlap[context.edition()],
                             {.allow_unmatched = true, .profile = Profile::kText}) &&
       !ArePiecesOfDenseLines(a, b))) {
    return false;
  }

  const CJXQDFLR_FloatRange rows = a.cross_extent.United(b.cross_extent);
  if (strict && !MayShareLines(a, b)) return std::fabs(a.font_size - b.font_size) <= kSizeStep;
  const LineGapPairs pairs = strict ? CollectLineGapsAtProbe(context, gap, a.extent.United(b.extent), rows)
                                    : CollectLinePairsAcrossGap(context, gap, rows);
  const MatchCount written_on = GetMatchingSegmentRatio(context, pairs, IsPairJoinedOrRObjSuc);
  if (written_on.Share() < 0.5f && (!pairs.empty() || !CoverTheSameRows(a, b))) return false;
  if (!strict || written_on.matched != 1) return true;

  if (pairs.size() == 1) return IsLoneLineConvincing(context, a, b, pairs.front(), gap);
  return GetMatchingSegmentRatio(context, pairs, IsPairJoinedInFlow).matched > 0 ||
         a.index_range.Intersects(b.index_range);
}

void CJXQDFLR_RltspRObjIdxSuccess_FOFilter(GapRun& run) {
  const ColumnContext& region = run.Region();
  const auto find_written_across = [&](bool strict) {
    return run.Find([&](const Gap& gap) {
      return RObjIdxSuccessAcross(region, gap.Before(), gap.After(), gap.Range(), strict);
    });
  };
  const auto are_all = [&](const std::vector<int>& gaps) {
    return static_cast<int>(gaps.size()) == run.Ranges().GapCount();
  };

  // A table, too, is often written row by row.
  const auto may_be_table = [&] {
    const std::vector<ColumnBlock>& blocks = run.Blocks();
    for (size_t i = 1; i < blocks.size(); ++i) {
      if (ArePiecesOfDenseLines(blocks[i - 1], blocks[i])) return false;
    }
    return std::ranges::none_of(CollectLinesOverlappingSpan(region, GetBlocksSpan(blocks)),
                                [&](const ColumnTextLine& line) { return IsRowOfWords(region, line); });
  };
  if (run.Ranges().GapCount() == 1 && may_be_table()) return;

  std::vector<int> gaps = find_written_across(/*strict=*/true);
  if (are_all(gaps)) gaps = find_written_across(/*strict=*/false);
  if (!are_all(gaps) || !may_be_table()) run.Close(gaps);
}

}  // namespace layout::ColumnSplit
