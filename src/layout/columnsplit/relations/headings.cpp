// Does a heading stand above or below a gap?

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/relations/question_checks.h"
#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {
namespace {

// A line that is joined to none beside it.
bool IsLineOfItsOwn(const ColumnContext& context, const ColumnBlock& band) {
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, band.extent);
  return line && std::ranges::none_of(std::initializer_list<Neighbour>{Neighbour::kBefore, Neighbour::kAfter},
                                      [&](Neighbour side) {
                                        const ColumnTextLine* next = NeighbourLine(context, *line, side);
                                        return next && CanJoinLinesAcrossGap(context, *next, *line);
                                      });
}

// A short line in the middle of the region, over or under several columns.
//
//               Results
//   In the first year,    The second year
//   all went well.        was different.
bool IsBesideCentredLine(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const int index = bands.FindGap(gap);
  if (index < 0) return false;
  const float unit = GetContextMinUnit(context);
  const ColumnBlock &above = bands.items[index], &below = bands.items[index + 1];
  // A thin rule above belongs to what it stands over.
  const bool is_thin_rule =
      above.text_profile.IsEmpty() && above.extent.Length() < std::max(0.35f * unit, 3.0f);
  const ColumnBlock* over_rule =
      is_thin_rule ? FindAdjacentBlock(context, above.extent, Axis::Y, Neighbour::kBefore) : nullptr;
  if (is_thin_rule && (!over_rule || FloatRangeGapBetween(over_rule->extent, above.extent).Length() >
                                         std::max(0.75f * unit, 5.0f))) {
    return false;
  }
  const ColumnBlock& upper = is_thin_rule ? *over_rule : above;
  const ColumnBlock& heading = upper.cross_extent.Length() < below.cross_extent.Length() ? upper : below;
  if (heading.text_profile.IsEmpty() || !BlockIsOneLineThick(context, heading)) return false;

  const CJXQDFLR_FloatRange width = context.box.Horizontal(), place = heading.cross_extent;
  const float size = heading.font_size;
  const float margin = std::max(0.2f * width.Length(), 1.5f * size);
  const float word_gap = GetScaledGapTolerance(size, GapTolerance::kWide);
  if (!GapAtLeast(place, width, margin, Margin::Both) ||
      place.Length() > std::max(0.5f * width.Length(), 5 * size) || !place.ContainsValue(width.Center()) ||
      heading.profile.ExtremeGap(Extreme::kLargest) > word_gap || !IsLineOfItsOwn(context, heading)) {
    return false;
  }

  // The bands beyond, until they reach over the heading.
  CJXQDFLR_RangeList columns;
  CJXQDFLR_FloatRange reach, rows;
  const int step = &heading == &upper ? 1 : -1;
  for (int i = index + step;; i += step) {
    if (i < 0 || i >= bands.Count()) return false;
    columns.AddAll(bands.items[i].profile);
    reach.Union(bands.items[i].cross_extent);
    rows.Union(bands.items[i].extent);
    if (reach.Contains(place) && rows.Length() > 1.5f * size) break;
  }
  if (RangesWithinDistance(place, reach, size, Align::Centres) &&
      GapAtLeast(place, reach, margin, Margin::Both) && !WideGapsOfBands(context, rows).IsEmpty()) {
    return true;
  }
  RangeListCloseGapsBelow(columns, std::max(word_gap, 0.25f * columns.ExtremeGap(Extreme::kLargest)));
  return std::ranges::any_of(Gaps(columns), [&](const RangeGap& gutter) {
    return RangesWithinDistance(place, gutter.range, size, Align::Centres) || gutter.range.Contains(place) ||
           place.Contains(gutter.range);
  });
}

bool IsBesideTableHeader(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const int index = bands.FindGap(gap);
  return index >= 0 && (IsSectTBHeaderBlock(context, bands.items[index]) ||
                        IsSectTBHeaderBlock(context, bands.items[index + 1]));
}

// Larger text between rules, but not in the cells of a table, beside a band that stands alone.
bool IsBesideLargerText(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const int index = bands.FindGap(gap);
  if (index < 0 || !IsFontSizeDiffRelation(context, gap)) return false;
  const ColumnBlock *larger = &bands.items[index], *other = &bands.items[index + 1];
  if (other->font_size > larger->font_size) std::swap(larger, other);
  if (larger->line_profile.IsEmpty()) return false;

  const float size = larger->font_size;
  int rules = 0, sides = 0;
  for (const RuleBand& band : GetContextBlockList(context, Axis::X)) {
    if (!RangesOverlap(band.extent, larger->cross_extent, Touching::DoesNotCount)) continue;
    ++rules;
    if (band.extent.Length() > std::min(0.35f * size, 5.0f)) continue;
    const CJXQDFLR_RangeList side = RangesMeeting(band.profile, larger->extent);
    const bool is_whole = side.ExtremeGap(Extreme::kLargest) <= 0.2f * size &&
                          side.Extent().Length() >= 0.85f * larger->extent.Length();
    if (is_whole && ++sides > 1) return false;
  }
  return rules > 0 && IsExclusiveInBlockDirBlock(context, *other);
}

}  // namespace

bool IsBesideHeading(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return IsBesideCentredLine(context, gap) || IsBesideTableHeader(context, gap) ||
         IsBesideLargerText(context, gap);
}

}  // namespace layout::ColumnSplit
