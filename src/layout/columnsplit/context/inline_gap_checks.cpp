/*
 * Asks text lines about gaps: how many break at one with a blank that passes a test, and whether
 * two lines have their wide blanks in matching places. The count for two blocks hands the space
 * between them to the count for a gap. The comparison of two lines walks through both in step, so
 * their items have to be in rising order. A separate check looks up the tree for whether the
 * region begins its row.
 */
#include "layout/columnsplit/context/inline_gap_checks.h"

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/elements/tree/section_neighbours.h"

namespace layout::ColumnSplit {

MatchCount CountLinePairsPassing(const ColumnContext& context, const CJXQDFLR_FloatRange& gap,
                                 const CJXQDFLR_FloatRange& band, GapWidthTest test) {
  return GetMatchingSegmentRatio(
      context, CollectLinePairsAcrossGap(context, gap, band),
      [&](const ColumnContext&, const LineGapPair& pair) { return test(pair.Range()); });
}

int CountLinePairsBetweenBlocks(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                                GapWidthTest test) {
  return CountLinePairsPassing(context, FloatRangeGapBetween(a.extent, b.extent),
                               a.cross_extent.United(b.cross_extent), test)
      .matched;
}

bool AreWideLineGapsMatched(const ColumnContext& context, const ColumnTextLine& line,
                            const ColumnTextLine& other, bool by_edges) {
  const float size = line.font_size;
  const float wide_gap = GetSizeScaledGapLimit(size);
  const float size_here = context.edition() == Edition::Full ? GetContextMinUnit(context) : size;
  const float tolerance = by_edges ? 0.3f * size : GetScaledGapTolerance(size_here, GapTolerance::kWide);

  int cursor = 0;
  const Gaps others(other.item_ranges);
  for (const RangeGap& gap : Gaps(line.item_ranges)) {
    const float longest = std::max(gap.before.Length(), gap.after.Length());
    // At font size 10, one of the two neighbours has to be at least 15 long. Blanks among shorter
    // pieces ask nothing of the other line.
    if (longest < 1.5f * size || gap.Width() < wide_gap) continue;
    // The cursor is not reset, as later gaps of this line lie further on. A match leaves it in
    // place, so one broad gap of the other line can answer several here.
    for (; cursor < others.Count(); ++cursor) {
      const CJXQDFLR_FloatRange there = others.At(cursor).range;
      if (there.hi <= gap.range.lo) continue;
      if (there.lo >= gap.range.hi) {
        if (cursor > 0) return false;
        break;
      }
      if (by_edges) {
        if (!RangesWithinDistance(gap.range, there, tolerance, Align::StartsOrEnds)) return false;
        break;
      }
      // A smaller overlap is no match yet; the other line's next gap gets its chance.
      if (gap.range.Intersection(there).Length() >= tolerance) break;
    }
    // Past its last gap, the other line runs on here.
    if (cursor >= others.Count() && other.item_ranges.At(cursor).Contains(gap.range)) return false;
  }
  return true;
}

bool IsLeadingSpanCell(const ColumnContext& context, bool fallback) {
  const CJXQDFLR_IntRange own = GetRowColSpanRange(context.region, Axis::X);
  if (!own.HasLength()) return fallback;
  if (own.begin != 0) return false;

  const WritingMode mode = context.region.GetAttr(attr::kColumnWritingMode);
  // Owners are asked only while they share the region's writing mode. The first one that differs
  // or is no column ends the climb with a yes; the fallback is for the region alone.
  for (const CJXQDFLR_StructureElement* section = context.region.GetOwner();
       section && HasCode(*section, attr::kColumnWritingMode, mode); section = section->GetOwner()) {
    const CJXQDFLR_IntRange columns = GetRowColSpanRange(*section, Axis::X);
    if (!columns.HasLength()) break;
    if (columns.begin != 0) return false;
  }
  return true;
}

}  // namespace layout::ColumnSplit
