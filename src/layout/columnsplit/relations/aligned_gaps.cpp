// Do both sides of a gap have the same columns?

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/aligned_spans.h"
#include "layout/columnsplit/relations/question_checks.h"

namespace layout::ColumnSplit {
namespace {

// Whether the first and the last band over a stretch have the same drawn columns, and all between them stays
// within these.
bool AreDrawnColumnsAligned(const ColumnContext& context, const CJXQDFLR_FloatRange& range) {
  const std::span<const ColumnBlock> bands = CollectBlocksOverlapping(context, range, Axis::Y);
  // With fewer than two bands there would be no second one to compare, and a lone band would match
  // itself.
  if (bands.size() < 2) return false;
  // Breaks in a drawn line that are shorter than a fifth of the unit are closed first, so with a
  // unit of 10 a break of 1.5 does not count as a border between columns.
  const float tolerance = 0.2f * GetContextMinUnit(context);
  const CJXQDFLR_RangeList first = WithoutGapsBelow(GraphicsAndRulesOf(bands.front()), tolerance);
  const CJXQDFLR_RangeList last = WithoutGapsBelow(GraphicsAndRulesOf(bands.back()), tolerance);
  if (first.IsEmpty() || last.IsEmpty()) return false;

  // The list with more ranges goes in first, whichever side it comes from: with 2 ranges in the
  // first band and 3 in the last, the last one leads. Equal counts leave the first band in front.
  const bool last_has_more = last.Count() > first.Count();
  if (!RangeListsMatchAll(last_has_more ? last : first, last_has_more ? first : last, tolerance,
                          Align::StartsAndEnds)) {
    return false;
  }
  // Matching ends say nothing about the bands between, so their profiles are gathered too and must
  // fit within the united columns. A single column is turned down, as it has no gap to line up.
  CJXQDFLR_RangeList content;
  for (const ColumnBlock& band : bands) content.AddAll(band.profile);
  const CJXQDFLR_RangeList columns = UniteRangeLists(first, last);
  return columns.Count() >= 2 && RangeListCoversAll(columns, content, tolerance);
}

// The lines from one on, up to the first at which their phrases show a gap; nothing when they show none.
std::optional<CJXQDFLR_RangeList> PhrasesWithGap(const ColumnContext& context, const ColumnTextLine& first,
                                                 Neighbour direction) {
  // The phrases of all lines walked so far are put together, so a gap must stay open in each of
  // them. One line with text at 0 to 30 and the next at 60 to 90 give two ranges, and the walk
  // ends there.
  CJXQDFLR_RangeList phrases;
  int walked = 0;
  for (const ColumnTextLine* line = &first; line && walked < kFarthestLine; ++walked) {
    phrases.AddAll(GetLinePhraseSegments(context, *line));
    if (phrases.Count() >= 2) return phrases;
    line = NeighbourLine(context, *line, direction);
  }
  return std::nullopt;
}

// Only gaps in the united ranges are tried, which are free of text on both sides. One that lines
// up is enough.
bool AlignAtSomeGap(const CJXQDFLR_RangeList& above, const CJXQDFLR_RangeList& below, float tolerance) {
  const CJXQDFLR_RangeList both = UniteRangeLists(above, below);
  return std::ranges::any_of(
      Gaps(both), [&](const RangeGap& gap) { return RangeListsAlignAt(above, below, gap.range, tolerance); });
}

// The same, at a gap that lies within the text of both.
bool AlignAtCommonGap(const CJXQDFLR_RangeList& above, const CJXQDFLR_RangeList& below, float tolerance) {
  const CJXQDFLR_RangeList both = UniteRangeLists(above, below);
  // With text at 0 to 100 above and 50 to 200 below, only gaps within 50 to 100 count. A gap at
  // 120 to 140 has text around it on one side alone and proves nothing.
  const CJXQDFLR_FloatRange common = above.Extent().Intersection(below.Extent());
  return std::ranges::any_of(Gaps(both), [&](const RangeGap& gap) {
    return common.Contains(gap.range) && RangeListsAlignAt(above, below, gap.range, tolerance);
  });
}

}  // namespace

bool IsValueAligned(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const int above = bands.FindGap(gap);
  if (above < 0) return false;
  // The two bands right at the gap are tried first. Only if these fail is the larger span between
  // rules that holds the gap looked up.
  if (AreDrawnColumnsAligned(context, bands.ranges.At(above).United(bands.ranges.At(above + 1)))) return true;
  const CJXQDFLR_RangeList& spans = GetEnclosingSpans(context);
  const int around = IndexOfRangeHolding(spans, gap);
  return around >= 0 && AreDrawnColumnsAligned(context, spans.At(around));
}

bool AreBlanksAligned(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const int above = LineAbove(context, gap);
  if (above < 0) return false;
  const ColumnTextLine &upper = context.lines[above], &lower = context.lines[above + 1];
  // The floor of 3 takes over for units under 15: a unit of 10 gives 3 rather than 2, a unit of 20
  // gives 4.
  const float tolerance = std::max(0.2f * GetContextMinUnit(context), 3.0f);

  const PlainLineBox upwards = FindFirstPlainLineBox(context, upper, Neighbour::kBefore);
  const PlainLineBox downwards = FindFirstPlainLineBox(context, lower, Neighbour::kAfter);
  // One closed box is enough to try this, as the ranges of both sides are then compared in full. A
  // failure here is not final, since two looser comparisons follow.
  if ((upwards.is_closed || downwards.is_closed) &&
      AlignAtSomeGap(BuildLineRangesInSpan(context, upwards.extent),
                     BuildLineRangesInSpan(context, downwards.extent), tolerance)) {
    return true;
  }

  const auto phrases_above = PhrasesWithGap(context, upper, Neighbour::kBefore);
  // The walk downwards is left out when the lines above show no gap, since there would be nothing
  // to compare it with.
  const auto phrases_below = phrases_above ? PhrasesWithGap(context, lower, Neighbour::kAfter) : std::nullopt;
  if (phrases_below && AlignAtCommonGap(*phrases_above, *phrases_below, tolerance)) return true;

  // Last resort: whole runs of lines up to the next large gap, on both sides. If either run is
  // missing the answer is no.
  const CJXQDFLR_FloatRange run_above = ExtendLineRunToLargeGap(context, gap, Neighbour::kBefore);
  const CJXQDFLR_FloatRange run_below = ExtendLineRunToLargeGap(context, gap, Neighbour::kAfter);
  return run_above.IsValid() && run_below.IsValid() &&
         AlignAtCommonGap(CollectSpanPhraseSegments(context, run_above),
                          CollectSpanPhraseSegments(context, run_below), tolerance);
}

}  // namespace layout::ColumnSplit
