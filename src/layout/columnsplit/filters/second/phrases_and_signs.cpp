// Short texts that are no sections of their own: phrases set apart, and characters that stand in a grid or
// run across the lines.

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/basics/turns.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/element_runs.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/elements/content_element.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

// ---- Phrases

bool IsMarkedlyWide(const GapRun& run, const CJXQDFLR_FloatRange& gap) {
  const bool is_wide = run.edition() == Edition::Lite ? gap.Length() > 2 * GetWideGapThreshold(run.Region())
                                                      : IsLargeGapRelation(run.Region(), gap);
  // Being wide is not enough: the gap must also stand out against those beside it, so evenly
  // spaced phrases are not kept apart by their large spacing.
  return is_wide && TestSpanAgainstProfile(run.Ranges(), gap, GapSides::kEither, 2, /*fallback=*/true);
}

bool IsRowOfPhrases(const GapRun& run, const ColumnBlock& band) {
  const ColumnContext& context = run.Region();
  // The height limit lets through about one line: with a unit of 10 the band may be 12 high.
  return band.extent.Length() <= 1.2f * run.Unit() && !IsMusicChordsBlock(context, band) &&
         IsPhraseBlock(context, band);
}

// Whether a line there ends a sentence, and does not read on across its blanks.
bool HoldsSentence(const ColumnContext& context, const CJXQDFLR_FloatRange& rows) {
  return std::ranges::any_of(CollectLinesOverlappingSpan(context, rows), [&](const ColumnTextLine& line) {
    // A line that reads on across its blanks is left out, whatever marks it holds. In the others
    // one closing or separating mark is enough.
    return !LineHasRObjSucInlineGap(context, line) &&
           std::ranges::any_of(line.items,
                               [](const LineItem& item) { return IsCjkClosingOrSeparatorText(item.text); });
  });
}

// ---- Single characters

// Whether each item is about one character, well apart from the next.
bool IsLineOfSigns(const ColumnTextLine& line) {
  // A line with fewer than two items has no gap to measure, so just the size of the items counts.
  // At a font size of 10 an item may be 12 long, which two full-width characters side by side
  // exceed.
  return (line.item_ranges.Count() < 2 || line.item_ranges.ExtremeGap(Extreme::kSmallest) >=
                                              GetScaledGapTolerance(line.font_size, GapTolerance::kWide)) &&
         line.item_ranges.ExtremeLength(Extreme::kLargest) <= 1.2f * line.font_size;
}

bool DoSignsStandInColumns(const ColumnTextLine& above, const ColumnTextLine& below) {
  const auto [smaller, larger] = std::minmax({above.font_size, below.font_size});
  // The lines must be close and alike in size. For sizes 10 and 10.5 a blank of up to 5 passes;
  // sizes 10 and 12 are refused whatever the blank.
  if (FloatRangeGapBetween(above.extent, below.extent).Length() > 0.5f * smaller ||
      larger - smaller > 0.1f * smaller || !IsLineOfSigns(above) || !IsLineOfSigns(below)) {
    return false;
  }
  const bool above_has_more = above.item_ranges.Count() > below.item_ranges.Count();
  // The line with fewer items goes first, so that it is matched against the fuller one, which may
  // have signs over blanks. With equal counts the upper line goes first.
  const ColumnTextLine &fewer = above_has_more ? below : above, &more = above_has_more ? above : below;
  return RangeListsCorrespond(fewer.item_ranges, more.item_ranges, Counts::kMayDiffer, 0.85f,
                              Unmatched::kRefused);
}

}  // namespace

void CJXQDFLR_Phrase_SOFilter(GapRun& run) {
  const ColumnContext& context = run.Region();
  if (!context.single_line_bands) return;
  // Two passes: pairs of neighbouring phrase rows are first gathered into runs, and then each run
  // is tested for sentences as a whole.
  CJXQDFLR_RangeList phrases, rows;
  for (const RangeGap& gap : Gaps(run.Ranges())) {
    ColumnBlock &above = run.EditBlocks()[gap.index], &below = run.EditBlocks()[gap.index + 1];
    if (IsMarkedlyWide(run, gap.range) || !IsRowOfPhrases(run, above) || !IsRowOfPhrases(run, below))
      continue;
    for (ColumnBlock* band : {&above, &below}) {
      // Both bands keep these segments even if their run is refused below.
      band->phrase_profile = CollectSpanPhraseSegments(context, band->extent);
    }
    // Pairs that share a row merge. Rows at 0 to 10, 15 to 25 and 30 to 40 become one run from 0
    // to 40.
    phrases.InsertRange(above.extent.United(below.extent));
  }
  for (const CJXQDFLR_FloatRange& range : phrases) {
    // One sentence anywhere in a run keeps the gaps of the entire run open.
    if (!HoldsSentence(context, range)) rows.InsertRange(range);
  }
  run.CloseIf([&](const Gap& gap) { return rows.ContainsRange(gap.Range()); });
}

void CJXQDFLR_MixWM_SOFilter(GapRun& run) {
  const std::vector<ColumnTextLine>& lines = run.Region().lines;
  CJXQDFLR_RangeList blanks;
  for (size_t i = 1; i < lines.size(); ++i) {
    if (DoSignsStandInColumns(lines[i - 1], lines[i])) {
      // What is kept is the blank between the two lines, so a gap of the run closes if it lies
      // wholly inside such a blank.
      blanks.InsertRange(FloatRangeGapBetween(lines[i - 1].extent, lines[i].extent));
    }
  }
  if (!blanks.IsEmpty()) run.CloseIf([&](const Gap& gap) { return blanks.ContainsRange(gap.Range()); });
}

// Looks for turned text that crosses the gap: in each fitting column, the elements that follow one
// another in the flow are grouped, and one group that spans the gap is enough.
bool CJXQDFLR_RotationOfDiffWM_SOFilter(const Gap& gap) {
  constexpr int kLeastAngle = 30, kMaxAngle = 330;
  const ColumnContext& context = gap.Region();
  const auto joins = [&](const CJXQDFLR_IntRange& a, const CJXQDFLR_IntRange& b) {
    return AreRangesJoinedInFlow(context, a, b);
  };
  for (const ColumnBlock& column : CollectBlocksOverlapping(context, gap.RowsAcross(), Axis::X)) {
    if (!IsDiffWMBlock(context, column)) continue;
    for (const ElementList& run :
         GroupElementsByIndexRuns(ElementsOver(context, column.elements, gap.WithBlocks(), Axis::Y), joins)) {
      // A single element cannot show that text goes on, and a group on one side of the gap says
      // nothing about it.
      if (run.size() < 2 || !BoxOf(context, run).Vertical().Contains(gap.Range())) continue;
      // The first element speaks for its group. Angles near upright do not count on either side of
      // zero: 10 and 350 are left out, 90 and 270 are taken.
      const int angle = MatrixQuarterTurnAngle(run.front()->GetMatrix());
      if (kLeastAngle <= angle && angle <= kMaxAngle) return true;
    }
  }
  return false;
}

}  // namespace layout::ColumnSplit
