// Regions whose kind is known from elsewhere. What these filters leave open stays a gutter: no other filter
// is asked.

#include "layout/basics/value_clusters.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/line_checks.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/tables/found_tables.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout::ColumnSplit {
namespace {

// "第 5 页", "共 12 页"
bool IsPageWord(std::u16string_view text) {
  // The size is tested first because front() and back() need a text that is not empty.
  return text.size() > 1 && (text.front() == u'第' || text.front() == u'共') && text.back() == u'页';
}

// The gap before a page number at the end of the row; -1 when there is none.
int GapBeforePageWord(const GapRun& run) {
  constexpr float kHair = 0.001f;  // points
  const ColumnContext& region = run.Region();
  const CJXQDFLR_RangeList& ranges = run.Ranges();
  const float unit = GetContextMinUnit(region), widest = ranges.ExtremeGap(Extreme::kLargest);
  float wide = 0.6f * unit;
  // A run whose widest gap is too narrow can hold no page number, so the costlier steps are
  // spared.
  if (widest < wide) return -1;

  const CJXQDFLR_FloatRange row = GetBlocksSpan(run.Blocks());
  const CJXQDFLR_FloatRange page = region.frame.Turn(region.job().GetPageRect()).Vertical();
  // A page from 0 to 600 gives a margin of 150, and the whole row must then lie above 450 or below
  // 150. From a length of 800 on, the margin stays at 200.
  const float margin = std::min(0.25f * page.Length(), 200.0f);
  if (!(row.lo > page.hi - margin) && !(row.hi < page.lo + margin)) return -1;
  // Where one gap width prevails, the gap before the page number must be wider than that. With a
  // unit of 10 and usual gaps of up to 8 the limit rises from 6 to 8.001, so a gap of exactly 8
  // still counts as usual.
  if (const std::optional<CJXQDFLR_FloatRange> usual = RangeListDominantGapRange(ranges, 0.45f * unit)) {
    wide = std::max(usual->hi + kHair, wide);
  }

  CJXQDFLR_RangeList rows;
  CJXQDFLR_FloatRange extent;
  // The walk goes from the last block backwards. With three gaps it takes block 3 and tests gap 2,
  // then takes block 2 and tests gap 1, until a gap is wide enough. It gives up when the blocks
  // taken have text on more than one row or when no gap is left.
  int gap = ranges.GapCount();
  do {
    rows.AddAll(run.Blocks()[gap].text_profile);
    extent.Union(run.Blocks()[gap].extent);
    if (rows.Count() > 1 || --gap < 0) return -1;
  } while (ranges.GapAt(gap).Length() < wide);
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(region, rows.Extent());
  return line && IsPageWord(CollectLineItemsInSpan(*line, extent)) ? gap : -1;
}

}  // namespace

// Gaps within one phrase of the heading are closed and those between phrases stay. The early
// returns do not settle the run, so it remains open to the other filters.
void CJXQDFLR_MultHeader_Outline_FOFilter(GapRun& run) {
  const ColumnContext& region = run.Region();
  const CJXQDFLR_FloatRange row = GetBlocksSpan(run.Blocks());
  if (!IsBelowOneAndQuarterOf(GetContextMinUnit(region), row.Length()) ||
      FindAncestor(region.region, StructureType::kTable)) {
    return;
  }
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(region, row);
  if (!line || !IsOutlineHeaderLine(*line)) return;
  const CJXQDFLR_RangeList& headings = GetLinePhraseSegments(region, *line);
  run.CloseIf([&](const Gap& gap) { return headings.ContainsRange(gap.Range()); });
  run.Settle();
}

// Without borderless columns the run is left unsettled. Otherwise the gaps near a column range
// close and the answer for the rest is final.
void CJXQDFLR_NBTBKey_FOFilter(GapRun& run) {
  const CJXQDFLR_RangeList columns = GetRegionBorderlessTableRanges(run.Region());
  if (columns.IsEmpty()) return;
  const float tolerance = 0.2f * GetContextMinUnit(run.Region());
  run.CloseIf([&](const Gap& gap) { return RangeNearList(gap.Range(), columns, tolerance); });
  run.Settle();
}

void CJXQDFLR_FlowChartKey_FOFilter(GapRun& run) {
  const ColumnContext& region = run.Region();
  // Both tests come before any measuring, so runs outside flow charts are left as they are.
  if (!region.CutsSingleLines() || !IsInFlowChart(region)) return;
  const float unit = GetContextMinUnit(region);
  const std::vector<int> open = run.Find([&](const Gap& gap) {
    // Above ten units the width alone is enough, and neither shared rows nor straight edges are
    // asked for.
    if (gap.Width() > 10 * unit) return true;
    const ColumnBlock &a = gap.Before(), &b = gap.After();
    const auto is_straight = [&](const ColumnBlock& text, Align edge) {
      return AreLineEdgesAligned(region, text.extent, text.cross_extent, ClipToPhraseSegments, edge);
    };
    // A narrower gap needs straight text edges on both sides: line ends before it and line starts
    // after it.
    return BlocksShareRows(a, b) && is_straight(a, Align::Ends) && is_straight(b, Align::Starts) &&
           GetBlockPairGapTolerance(region, a, b, GapTolerance::kWide, unit) <= gap.Width();
  });
  // Only the first gap found is claimed, even if several pass.
  if (!open.empty()) run.Claim(run.Ranges().GapAt(open.front()));
}

void CJXQDFLR_PageWord_FOFilter(GapRun& run) {
  const int open = GapBeforePageWord(run);
  if (open < 0) return;
  // Taken before the closing, so that it counts the gaps as the run came in. A run with a single
  // gap has nothing to close and is not settled.
  const bool has_others = run.Ranges().GapCount() > 1;
  run.CloseIf([&](const Gap& gap) { return gap.Index() != open; });
  if (has_others) run.Settle();
}

}  // namespace layout::ColumnSplit
