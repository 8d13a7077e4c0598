/*
 * Turns findings about a region into proposals for cutting it, with one function for each kind of
 * finding. The usual path is to collect strips or sets of element indexes in a ColumnCut and hand
 * it to ProposeCut, which groups the region's elements by it and drops a cut that gives no groups.
 * SplitAtBorderlessTable can also answer without a cut, when the region is one whole table; it
 * then sets attributes on the region and is_whole_table on the result, which therefore has to be
 * checked before its cut is used.
 */
#include "layout/generators/columns/splitters.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/figures/covers/figure_record.h"
#include "layout/columnsplit/figures/figure_cuts.h"
#include "layout/columnsplit/filters/chains.h"
#include "layout/columnsplit/relations/page_corners.h"
#include "layout/columnsplit/rules/rule_cuts.h"
#include "layout/columnsplit/tables/found_tables.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/generators/columns/plain_gaps.h"

namespace layout {

using namespace ColumnSplit;

ColumnSplitProposal ProposeCut(const ColumnContext& context, SplitKind kind, std::optional<ColumnCut> cut) {
  // The groups must be made before the cut is moved into the result. A missing cut gives no
  // groups, so callers can pass on an optional without testing it.
  std::optional<ElementGroups> groups = cut ? cut->Groups(context, context.elements) : std::nullopt;
  if (!groups) return std::nullopt;
  ColumnSplitResult result;
  result.kind = kind;
  result.cut = std::move(cut);
  result.groups = std::move(*groups);
  return result;
}

ColumnSplitProposal SplitAtGap(const ColumnContext& context, Axis axis) {
  if (!context.box.HasArea() || IsRuledDrawingSection(context)) return std::nullopt;
  // SplitAtPlainGaps takes the strips by changeable reference, so what the band filters do stays
  // in the object that ColumnContextBuildGaps refers to. The columns below are a local object
  // instead.
  if (axis == Axis::Y) return SplitAtPlainGaps(context, ColumnContextBuildGaps(context), axis);
  ColumnStrips columns = GapContextStrips(context, Axis::X);
  // Ranges and items are filtered in one call because they belong together by index: gap i lies
  // between items i and i + 1.
  RunGapFilters(context, columns.ranges, columns.items, GetContextMinUnit(context), FirstOrderChain::kFull);
  return SplitAtPlainGaps(context, columns, axis);
}

ColumnSplitProposal SplitAtArtifact(const ColumnContext& context, Axis axis) {
  return ProposeCut(context, SplitKind::kArtifact,
                    IsContextInTableBlock(context) ? SplitArtifactRuns(context, axis)
                                                   : SplitArtifactByPatterns(context, axis));
}

ColumnSplitProposal SplitAtFigure(const ColumnContext& context, Axis axis) {
  return ProposeCut(context, SplitKind::kFigure, EmitFigureBandSplits(context, axis));
}

ColumnSplitProposal SplitOffPageCorner(const ColumnContext& context, Axis axis) {
  const CJXQDFLR_RangeList corner = StripsOfPageCorners(context, axis);
  const CJXQDFLR_RangeList& content = GapContextRangesForAxis(context, axis);
  const CJXQDFLR_FloatRange extent = content.Extent();
  // The content must reach beyond the gap and beyond either corner strip. With strips 0 to 50 and
  // 550 to 600, content from 60 to 540 lies wholly in the gap and gives nothing, while content
  // from 20 to 580 goes on.
  if (corner.Count() != 2 || corner.GapAt(0).Contains(extent) || corner.At(0).Contains(extent) ||
      corner.At(1).Contains(extent)) {
    return std::nullopt;
  }
  ColumnCut cut;
  cut.axis = axis;
  for (const RangeGap& gap : Gaps(content)) {
    if (IsGapBetweenCornerMarks(context, gap.range, axis)) {
      cut.strips.push_back({gap.range, CutStrip::Edges::kNarrowed, /*is_section=*/false});
    }
  }
  return ProposeCut(context, SplitKind::kCorner, std::move(cut));
}

ColumnSplitProposal SplitAtBorderlessTable(const ColumnContext& context) {
  if (IsContextInTableBlock(context)) return std::nullopt;
  const CJXQDFLR_RangeList& bands = GapContextRangesForAxis(context, Axis::Y);
  const CJXQDFLR_FloatRange extent = bands.Extent();
  // The tolerance never falls below 5: a unit of 8 gives 5 and one of 14 gives 7.
  const float margin = std::max(0.5f * GetContextMinUnit(context), 5.0f);
  for (const CJXQDFLR_FloatRange& table : TablesToCutOut(context)) {
    if (!extent.Inflated(margin, margin).Contains(table)) continue;
    // Both tests are needed for a whole table: it fills the extent but for the margins, and the
    // bands it touches span all of it. With an extent of 100 to 500 and a margin of 5, a table
    // from 103 to 498 passes the first test; one from 150 to 498 does not and is cut out instead.
    if (table.Contains(extent.Deflate(margin, margin)) &&
        RangeListSpanOverlapping(bands, table).Contains(extent)) {
      context.region.SetAttr(attr::kDecoration, Decoration::kBorderlessTable);
      context.region.SetAttr(attr::kColumnBlockType, kTableBlock);
      ColumnSplitResult whole;
      whole.kind = SplitKind::kBorderlessTable;
      whole.is_whole_table = true;
      return whole;
    }
    ColumnCut cut;
    cut.axis = Axis::Y;
    cut.strips = {{table, CutStrip::Edges::kWidened}};
    cut.mark = ColumnCut::Mark::kBorderlessTable;
    // A table that cannot be separated does not end the search; the next one is tried.
    if (auto found = ProposeCut(context, SplitKind::kBorderlessTable, std::move(cut))) return found;
  }
  return std::nullopt;
}

ColumnSplitProposal SplitOffFloatingFigures(const ColumnContext& context) {
  if (context.base_unit < kEpsilon) return std::nullopt;
  ColumnCut cut;
  for (const FigureRecord* figure :
       CollectFigureCoversByFlags(context, FigureKind::kFloatsInText, /*only_confirmed=*/true)) {
    cut.index_sets.push_back(CollectElementIndexRanges(figure->elements));
    // One figure without element indexes gives up the whole proposal, including the figures
    // already collected.
    if (cut.index_sets.back().IsEmpty()) return std::nullopt;
  }
  return ProposeCut(context, SplitKind::kFigureFloat, std::move(cut));
}

ColumnSplitProposal SplitOffCoveringFigures(const ColumnContext& context) {
  CJXQDFLR_IntRangeSet covers;
  for (const FigureRecord* figure :
       CollectFigureCoversByFlags(context, FigureKind::kCoversColumns, /*only_confirmed=*/true)) {
    covers.AddAll(CollectElementIndexRanges(figure->elements));
  }
  // If the figures have all the content, there is nothing that they cover.
  if (covers.IsEmpty() || IntRangeListContainsAll(covers, CollectElementIndexRanges(context.elements))) {
    return std::nullopt;
  }
  ColumnCut cut;
  // Each range of the union becomes a set of its own, whichever figures it came from, whereas
  // floating figures keep one set each.
  for (const CJXQDFLR_IntRange& range : covers) cut.index_sets.push_back({range});
  return ProposeCut(context, SplitKind::kFigureCover, std::move(cut));
}

}  // namespace layout
