// Rules that belong to the text around them: underlines, the rows of a table with few rules, rows of dots.

#include <algorithm>

#include "layout/basics/range_places.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/filters/second/columns_go_on.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/relations/aligned_spans.h"
#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {

void CJXQDFLR_Underline_SOFilter(GapRun& run) {
  // The indices are gathered first and the gaps closed together at the end, so each index still
  // fits the ranges it was read from.
  std::vector<int> gaps;
  for (const RuleBand& rules : GetContextBlockList(run.Region(), Axis::Y)) {
    if (rules.kind != RuleBand::Kind::kOfText) continue;
    const int band = IndexOfRangeHolding(run.Ranges(), rules.element_extent);
    if (band < 0) continue;
    // Strokes of vertical text may stand before its first line.
    const int gap = band > 0 ? band - 1 : 0;
    if (gap >= run.Ranges().GapCount() || (band == 0 && IsContextHorizontal(run.Region()))) continue;
    const ColumnBlock& underline = run.Blocks()[band];
    // The band must hold the rule and nothing else: no text, and with a unit of 10 at most 3 high.
    if (underline.extent.Length() <= 0.3f * run.Unit() && underline.text_profile.IsEmpty() &&
        run.Ranges().GapAt(gap).Length() <= GetLocalGapAllowance(run.Region(), rules, run.Unit())) {
      gaps.push_back(gap);
    }
  }
  run.CloseIf([&](const Gap& gap) { return std::ranges::find(gaps, gap.Index()) != gaps.end(); });
}

void CJXQDFLR_HalfTable_SOFilter(GapRun& run) {
  const ColumnContext& context = run.Region();
  CJXQDFLR_RangeList tables;
  for (const CJXQDFLR_FloatRange& span : CJXQDFLR_RangeList(GetEnclosingSpans(context))) {
    // An enclosed span counts as a table if its blocks leave a common gutter between them. One
    // without gutters has no columns, and its gaps are left alone.
    if (!MergeBlocksRangesInto(context, CollectBlocksOverlapping(context, span, Axis::Y)).IsEmpty()) {
      tables.InsertRange(span);
    }
  }
  if (!tables.IsEmpty()) run.CloseIf([&](const Gap& gap) { return tables.ContainsRange(gap.Range()); });
}

bool CJXQDFLR_DotArtifact_SOFilter(const Gap& gap) {
  const ColumnContext& context = gap.Region();
  // Three things must hold together: the gap is at most half a unit wide, a rule along the other
  // axis covers it without a break, and the lines on both sides can be joined.
  if (gap.Width() > 0.5f * GetContextMinUnit(context)) return false;
  const bool is_crossed =
      std::ranges::any_of(GetContextBlockList(context, Axis::X),
                          [&](const RuleBand& rules) { return rules.profile.ContainsRange(gap.Range()); });
  if (!is_crossed) return false;
  const std::optional<LinesBeside> lines = LinesBesideGap(context, gap.Range());
  return lines && CanJoinLinesAcrossGap(context, lines->above, lines->below);
}

}  // namespace layout::ColumnSplit
