// Whether text, a formula or a bar code runs through a place: tests of local_checks.h.

#include "layout/basics/range_places.h"
#include "layout/basics/range_queries.h"
#include "layout/columnsplit/blocks/block_merge.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/blocks/kinds/kind_checks.h"
#include "layout/columnsplit/blocks/local/local_checks.h"
#include "layout/columnsplit/lines/space_checks.h"

namespace layout::ColumnSplit {

// Lines whose pieces do not reach across the whole probe have no vote. Of those that do, at least
// 0.66 must read on: with three lines two are enough (1.98), with two both are needed (1.32).
LocalAnswer FindRunningTextAt(const ColumnContext& context, const ColumnBlock& block,
                              const CJXQDFLR_FloatRange& probe) {
  constexpr float kMaxLines = 0.66f;
  int lines = 0, reading_on = 0;
  for (const ColumnTextLine& line : CollectLinesOverlappingSpan(context, block.extent)) {
    const CJXQDFLR_FloatRange part = RangeListSpanOverlapping(GetLinePieces(context, line), probe);
    if (!part.HasLength() || !part.Contains(probe)) continue;
    ++lines;
    bool reads_on = true;
    for (int i = 0; i < line.item_ranges.GapCount() && reads_on; ++i) {
      // A gap over the probe breaks the line unless IsSemanticSucInlineGapPair accepts it; a gap
      // that merely touches the probe is ignored.
      reads_on = !RangesOverlap(line.item_ranges.GapAt(i), probe, Touching::DoesNotCount) ||
                 IsSemanticSucInlineGapPair(context, {&line, i});
    }
    reading_on += reads_on;
  }
  // Without the test for more than zero, a place that no line covers would pass as 0 >= 0.
  return {probe, reading_on > 0 && reading_on >= kMaxLines * lines};
}

LocalAnswer FindFormulaAt(const ColumnContext& context, const ColumnBlock& block,
                          const CJXQDFLR_FloatRange& probe) {
  if (!block.cross_extent.Contains(probe)) return {};
  ColumnBlock there;
  for (const ColumnBlock& piece : block.sub_blocks) {
    // Touching counts, so a probe that is just the gap takes in the pieces on both sides, as for a
    // formula and its number. The answer is then given for the merged extent.
    if (RangesOverlap(piece.extent, probe, Touching::Counts)) MergeColumnBlockInto(context, there, piece);
  }
  if (!there.extent.IsValid()) return {};
  const CJXQDFLR_FloatRange judged = there.extent;
  return {judged, IsFormulaBlock(context, there)};
}

// Starts from the piece at the probe or the two beside its gap, which need graphics or rules, and
// refuses a gap there that is wider than one unit. The run then grows both ways over narrow gaps:
// with a unit of 12 up to 7.2 wide, with a unit of 8 up to 6.
LocalAnswer FindBarCodeAt(const ColumnContext& context, const ColumnBlock& block,
                          const CJXQDFLR_FloatRange& probe) {
  const float unit = GetContextMinUnit(context);
  if (!block.cross_extent.Contains(probe)) return {};
  int first = IndexOfRangeHolding(block.profile, probe), last = first;
  for (const RangeGap& gap : Gaps(block.profile)) {
    if (!RangesOverlap(gap.range, probe, Touching::Counts)) continue;
    if (gap.Width() > unit) return {};
    first = gap.index;
    last = gap.index + 1;
  }
  if (first < 0 || !HasGraphicsOrRules(block.sub_blocks[first]) ||
      !HasGraphicsOrRules(block.sub_blocks[last])) {
    return {};
  }

  // All that stands as close as the bars of a code do.
  const float narrow = std::max(0.6f * unit, 6.0f);
  while (first > 0 && block.profile.GapAt(first - 1).Length() <= narrow) --first;
  while (last < block.profile.GapCount() && block.profile.GapAt(last).Length() <= narrow) ++last;
  CJXQDFLR_FloatRange span;
  ElementList bars;
  for (int i = first; i <= last; ++i) {
    const ColumnBlock& piece = block.sub_blocks[i];
    span.Union(piece.extent);
    bars.insert(bars.end(), piece.line_elements.begin(), piece.line_elements.end());
    bars.insert(bars.end(), piece.graphic_elements.begin(), piece.graphic_elements.end());
  }
  return {span, AreBarsOfCode(context, bars)};
}

}  // namespace layout::ColumnSplit
