/*
 * Judges what the blocks over a stretch of the region show at a gap between columns, or behind
 * them as a highlight. Each question collects the blocks that overlap the stretch and looks at
 * them one by one, mostly by putting a local question to Recognize. They differ in how the votes
 * count: every block, a single one, or about two thirds. The icon question also reads the icons in
 * the block's local answers, so there the call to Recognize has to come first.
 */
#include "layout/columnsplit/blocks/row_contents.h"

#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/local/local_contents.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/elements/ink/color_distance.h"

namespace layout::ColumnSplit {
namespace {

// What has to stand in a line with the figure: the probe, or the nearest text on one side with it.
bool IsInlineFigureAt(const ColumnContext& context, const ColumnBlock& band, const CJXQDFLR_FloatRange& gap) {
  const auto recognize = [&](const CJXQDFLR_FloatRange& probe) {
    return Recognize(context, band, LocalQuestion::kInlineFigure, probe);
  };
  // Text inside the gap makes the gap itself a sufficient probe. Otherwise the probe grows to the
  // nearest text: for a gap 100 to 120 between texts at 50 to 90 and 130 to 180, it is tried as 50
  // to 120, then as 100 to 180.
  if (RangeListAnyOverlaps(band.text_profile, gap, Touching::DoesNotCount)) return recognize(gap);
  const auto recognize_with = [&](Neighbour side) {
    return recognize(gap.United(band.text_profile.At(RangeListFindAdjacent(band.text_profile, gap, side))));
  };
  return recognize_with(Neighbour::kBefore) || recognize_with(Neighbour::kAfter);
}

// Blue has to be nearly absent: FFFF00 passes, the paler FFFF99 does not.
bool IsYellow(Argb color) {
  return (color >> 16 & 0xFF) >= 200 && (color >> 8 & 0xFF) >= 200 && (color & 0xFF) <= 50;
}

// Two of the three channels above 199 are enough, so FFFF00 and FFFF99 both pass, but FF0000 does
// not.
bool IsLight(Argb color) {
  int bright = 0;
  for (const int shift : {0, 8, 16}) bright += (color >> shift & 0xFF) > 199;
  return bright >= 2;
}

}  // namespace

bool AreRowsBaselineAlignedAcrossGap(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                                     const CJXQDFLR_FloatRange& gap) {
  const std::span<const ColumnBlock> rows = CollectBlocksOverlapping(context, band, Axis::Y);
  // The check for an empty list is needed because all_of is true for one. A row that does not
  // reach into the gap counts as aligned.
  return !rows.empty() && std::ranges::all_of(rows, [&](const ColumnBlock& row) {
    return !RangesOverlap(row.cross_extent, gap, Touching::DoesNotCount) ||
           Recognize(context, row, LocalQuestion::kSharedBaselines, gap);
  });
}

bool IsInlineFigureAcross(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                          const CJXQDFLR_FloatRange& gap) {
  const bool is_full = context.edition() == Edition::Full;
  const float unit = GetContextMinUnit(context);
  bool is_found = false;
  for (const ColumnBlock& row : CollectBlocksOverlapping(context, band, Axis::Y)) {
    const CJXQDFLR_RangeList& content = is_full ? row.graphic_profile : row.profile;
    if (!RangeListAnyOverlaps(content, gap, Touching::DoesNotCount) &&
        !RangeListAnyOverlaps(row.line_profile, gap, Touching::DoesNotCount)) {
      continue;
    }
    // Such a band got here by its rules alone. With a unit of 10 it is passed over when 8 high,
    // but asked when 13 high.
    if (is_full && row.text_profile.IsEmpty() && row.graphic_profile.IsEmpty() &&
        IsBelowOneAndQuarterOf(unit, row.extent.Length())) {
      continue;
    }
    // One such row is enough; in the lite edition all must be.
    is_found = IsInlineFigureAt(context, row, gap);
    // The full edition stops at the first yes and the lite edition at the first no, so is_found
    // holds the verdict either way. Skipped rows leave it as it was, and it stays false if no row
    // was asked.
    if (is_found == is_full) break;
  }
  return is_found;
}

CJXQDFLR_FloatRange IconOrLinkGapAcross(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                                        const CJXQDFLR_FloatRange& gap, const CJXQDFLR_FloatRange& reach) {
  constexpr float kHair = 0.0001f;
  int rows = 0, rows_before = 0, rows_after = 0;
  CJXQDFLR_FloatRange all_before, all_after;
  for (const ColumnBlock& row : CollectBlocksOverlapping(context, band, Axis::Y)) {
    if (!row.cross_extent.Contains(gap)) continue;
    ++rows;
    if (!Recognize(context, row, LocalQuestion::kIconBesideText, gap)) continue;
    CJXQDFLR_FloatRange before, after;
    for (const CJXQDFLR_FloatRange& icon : row.local_answers.icons) {
      if (!RangesOverlap(icon, reach, Touching::DoesNotCount) ||
          RangesOverlap(icon, gap, Touching::DoesNotCount)) {
        continue;
      }
      // This relies on icons in ascending order: a later one replaces `before`, which so ends as
      // the nearest, and the first one past the gap ends the search. The hair lets in an icon that
      // just touches the gap.
      if (icon.hi < gap.lo + kHair) before = icon;
      if (icon.lo > gap.hi - kHair) {
        after = icon;
        break;
      }
    }
    rows_before += before.IsValid();
    rows_after += after.IsValid();
    all_before.Union(before);
    all_after.Union(after);
  }
  const int most = std::max(rows_before, rows_after);
  // Two rows of three are enough (2 against 1.98), but one of two is not (1 against 1.32). On a
  // tie the icons after the gap are returned.
  if (rows == 0 || most < 0.66f * rows) return {};
  return rows_before > rows_after ? all_before : all_after;
}

bool IsLightHighlightBackgroundSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& range,
                                    Axis axis) {
  constexpr float kSameColor = 30;
  const bool is_full = context.edition() == Edition::Full;
  const std::span<const ColumnBlock> blocks = CollectBlocksOverlapping(context, range, axis);
  std::optional<Argb> common;
  size_t count = 0;
  for (const ColumnBlock& block : blocks) {
    const std::optional<Argb> color = GetHighlightColorInSpan(context, block, block.graphic_profile.Extent());
    if (!color) continue;
    if (!common) common = color;
    // Colours are compared with the first one found, so a slow drift from block to block does not
    // pass. The first misfit ends the count, while a block without a highlight is merely not
    // counted.
    if (ColorDistance(*common, *color) > kSameColor) break;
    ++count;
  }
  // The share is taken of all blocks, also those without a highlight: of 10 blocks, 7 have to
  // match.
  if (!common || count < 0.66f * blocks.size() || !(is_full ? IsLight(*common) : IsYellow(*common)))
    return false;

  const ColumnStrips& bands = ColumnContextBuildSecondaryGaps(context);
  return std::ranges::all_of(bands.Over(range, Touching::DoesNotCount), [&](const ColumnBlock& block) {
    return BlockMergedRanges(context, block).IsEmpty();
  });
}

}  // namespace layout::ColumnSplit
