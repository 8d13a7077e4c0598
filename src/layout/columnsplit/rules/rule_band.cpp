/*
 * Relates a band of rules to the lines of text around it: how near text must be to belong to it,
 * how far the band reaches towards its neighbours, and whether a line heads its rules as a table's
 * caption does.
 */
#include "layout/columnsplit/rules/rule_band.h"

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/framework/characters/keywords.h"

namespace layout::ColumnSplit {

float GetLocalGapAllowance(const ColumnContext& context, const RuleBand& band, float unit) {
  const CJXQDFLR_RangeList& lines = context.text_extents.y;
  const int above = RangeListFindAdjacent(lines, band.element_extent, Neighbour::kBefore);
  if (above < 0) return 0.6f * unit;
  const float distance = FloatRangeGapBetween(lines.At(above), band.element_extent).Length();
  return std::clamp(std::min(0.75f * lines.At(above).Length(), distance + 0.2f * unit), 0.6f * unit, unit);
}

CJXQDFLR_FloatRange ReachOfRuleBand(const ColumnContext& context, const RuleBand& band, float unit) {
  const CJXQDFLR_RangeList& lines = context.text_extents.y;
  const auto distance_to = [&](Neighbour side) {
    // A side without a line gets the allowance, thus 0.6 to 1 unit, not the cap of 1.5.
    const int line = RangeListFindAdjacent(lines, band.extent, side);
    return line < 0 ? GetLocalGapAllowance(context, band, unit)
                    : std::min(FloatRangeGapBetween(lines.At(line), band.extent).Length(), 1.5f * unit);
  };
  return band.extent.Inflated(distance_to(Neighbour::kAfter), distance_to(Neighbour::kBefore));
}

bool DoesLineMatchProfile(const ColumnTextLine& line, const RuleBand& band) {
  const CJXQDFLR_RangeList texts = RangeListKeepOverlapping(line.profile, band.profile);
  // All texts over the rules must fit, but one table word is enough.
  return RangeListCoversAll(band.profile, texts, 0.2f * line.font_size) &&
         std::ranges::any_of(band.profile, [&](const CJXQDFLR_FloatRange& rule) {
           return MatchesTableWord(CollectLineItemsInSpan(line, rule), WideStringStartsOrEndsWithLower);
         });
}

}  // namespace layout::ColumnSplit
