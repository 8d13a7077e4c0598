// Blocks that stand in a ruled table, or are a row of one: tests of kind_checks.h.

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/kind_checks.h"
#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {
namespace {

// Expects at least one rule, so an empty block does not qualify.
bool HoldsOnlyRules(const ColumnBlock& block) {
  return !block.line_profile.IsEmpty() && block.text_profile.IsEmpty() && block.graphic_profile.IsEmpty();
}

// The narrow pieces of a row that are vertical rules of one height.
struct CellBorders {
  CJXQDFLR_FloatRange span;  // from the first to the last
  CJXQDFLR_FloatRange shortest, longest;
  int count = 0;
};

// A piece counts as a border if it is narrow, has no large breaks and spans the row apart from a
// fifth of the font size at each end. Shorter rules, such as strokes within the text, are passed
// over.
CellBorders FindCellBorders(const ColumnBlock& row, float narrow) {
  const float margin = 0.2f * row.font_size;
  const CJXQDFLR_FloatRange inside = row.extent.Deflate(margin, margin);
  CellBorders borders;
  for (const ColumnBlock& piece : row.sub_blocks) {
    if (!HoldsOnlyRules(piece) || piece.extent.Length() > narrow ||
        piece.line_profile.ExtremeGap(Extreme::kLargest) > margin) {
      continue;
    }
    const CJXQDFLR_FloatRange height = piece.line_profile.Extent();
    if (!height.Contains(inside)) continue;
    // The first border sets both ranges, as no height could be shorter than a range that is still
    // empty.
    if (borders.count++ == 0) borders.shortest = borders.longest = height;
    if (height.Length() < borders.shortest.Length()) borders.shortest = height;
    if (height.Length() > borders.longest.Length()) borders.longest = height;
    borders.span.Union(piece.extent);
  }
  return borders;
}

}  // namespace

bool IsRowBetweenRules(const ColumnContext& context, const ColumnBlock& block) {
  const float size = block.font_size;
  // The limit follows the font size but does not fall below 2: a size of 10 gives 4.5, a size of 4
  // gives 2 and not 1.8.
  const float narrow = std::max(0.45f * size, 2.0f);
  if (!IsBandOfLines(block) || block.text_profile.IsEmpty() || block.line_profile.Count() < 2 ||
      block.profile.ExtremeLength(Extreme::kSmallest) > narrow) {
    return false;
  }
  const ColumnBlock& divided = Divided(context, block);
  const CellBorders borders = FindCellBorders(divided, narrow);
  // Comparing the shortest border with the longest stands for comparing them all. Their span must
  // also contain the whole row, so text that sticks out beyond the outer borders fails the test.
  if (borders.count < 2 ||
      !RangesWithinDistance(borders.shortest, borders.longest, 0.2f * size, Align::StartsAndEnds) ||
      !borders.span.Contains(divided.cross_extent)) {
    return false;
  }
  // A rule on one side is enough, since the other side may be missing at the edge of a table. It
  // must end where the borders end, to within half a font size, and be nearly unbroken. Without a
  // neighbour on a side, that side fails.
  const auto is_ruled_towards = [&](Neighbour side) {
    const ColumnBlock* rule = FindAdjacentBlock(context, divided.extent, divided.axis, side);
    return rule && HoldsOnlyRules(*rule) &&
           RangesWithinDistance(rule->cross_extent, borders.span, 0.5f * size, Align::StartsAndEnds) &&
           rule->line_profile.ExtremeGap(Extreme::kLargest) < 0.2f * size;
  };
  return is_ruled_towards(Neighbour::kBefore) || is_ruled_towards(Neighbour::kAfter);
}

bool IsInRuledTable(const ColumnContext& context, const ColumnBlock& block) {
  // A single line is left out here, however it is framed.
  if (IsBandOfLines(block) && BlockIsOneLineThick(context, block)) return false;
  const float touching = 0.2f * GetContextMinUnit(context);
  const CJXQDFLR_RangeList drawn = GraphicsAndRulesOf(block);
  // The graphics and rules must run on almost without gaps and reach as far as the text, since
  // text outside them would not be inside a table.
  if (drawn.IsEmpty() || drawn.ExtremeGap(Extreme::kLargest) > touching ||
      !RangeListCoversAll(drawn, block.text_profile, touching)) {
    return false;
  }

  CJXQDFLR_RangeList across, along;
  // Frame bands that run along the block are sought in the other axis. Each must meet the block
  // and be at least 85 percent as long, so 170 for a block of 200.
  for (const RuleBand& band : GetContextBlockList(context, base::Other(block.axis))) {
    const bool is_frame = band.kind == RuleBand::Kind::kFrameOpen || band.kind == RuleBand::Kind::kFrameClose;
    if (!is_frame || !RangesOverlap(band.extent, block.cross_extent, Touching::Counts) ||
        band.profile.TotalLength() < 0.85f * block.extent.Length()) {
      continue;
    }
    across.InsertRange(band.extent);
    along.AddAll(band.profile);
    // A frame band is itself narrow, so the rules that cross it at its two ends show how far the
    // table reaches sideways. Either one may be absent.
    for (const RuleBand* crossing : {band.leading, band.trailing}) {
      if (crossing) across.AddAll(crossing->profile);
    }
  }
  // Only the outer limits are compared, with a tolerance of a fifth of a unit at each end, and the
  // block must lie within them in both directions.
  return across.Extent().Inflated(touching, touching).Contains(block.cross_extent) &&
         along.Extent().Inflated(touching, touching).Contains(block.extent);
}

}  // namespace layout::ColumnSplit
