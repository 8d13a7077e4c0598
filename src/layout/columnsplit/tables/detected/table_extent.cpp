// Rules and shading around a table belong to it, so that a cut does not part them from it.

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/columnsplit/tables/detected/row_fit.h"
#include "layout/columnsplit/tables/row_checks.h"

namespace layout::ColumnSplit {
namespace {

// The strips above the first row and below the last one in which rules are looked for, from the middles of
// these rows on.
CJXQDFLR_FloatRange StripAbove(const RowFit& fit, const TextTableRow& first) {
  // Without a following row the gap counts as zero, so the strip still reaches 0.75 of a unit past
  // the row. With a unit of 10, a gap of 12 gives a reach of 12, and a gap of 4 gives 7.5.
  const float to_next = first.next ? FloatRangeGapBetween(first.extent, first.next->extent).Length() : 0;
  // Beginning at the middle of the row, not at its edge, also catches rules that touch or cut its
  // upper half.
  return {first.extent.Center(), first.extent.hi + std::max(0.75f * fit.unit, to_next)};
}
CJXQDFLR_FloatRange StripBelow(const RowFit& fit, const TextTableRow& last) {
  const float least = 0.85f * fit.unit;
  if (last.next) {
    const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(last.extent, last.next->extent);
    // The strip goes down by `least` without entering the next row, but at least to the middle of
    // the gap. With a unit of 10 and the row's lower edge at 100, a next row topping out at 96
    // ends it at 96, one at 90 ends it at 91.5, and one at 80 ends it at 90.
    return {std::min(gap.Center(), std::max(gap.lo, last.extent.lo - least)), last.extent.Center()};
  }
  const float to_previous =
      last.previous ? FloatRangeGapBetween(last.extent, last.previous->extent).Length() : 0;
  // With nothing below, the gap to the row before serves as the measure of the row spacing.
  return {last.extent.lo - std::max(least, to_previous), last.extent.Center()};
}

bool MeetsWidth(const RowFit& fit, const CJXQDFLR_RangeList& pieces) {
  return !RangesMeeting(pieces, fit.width()).IsEmpty();
}

bool BelongsToFirstRow(const RowFit& fit, std::span<const RuleBand> bands, size_t i,
                       const CJXQDFLR_RangeList& pieces) {
  const TextTableRow& first = fit.rows[fit.table.first_row];
  // One unbroken rule is enough if it covers all columns; the tolerance is one unit, but no more
  // than 10.
  if (pieces.Count() == 1 && RangeListCoversAll(pieces, fit.columns(), std::min(fit.unit, 10.0f))) {
    return true;
  }
  // A broken rule needs one piece for each column and each phrase of the row, at least three, and
  // no row above that it could belong to.
  if (!first.previous && pieces.Count() >= 3 && pieces.Count() == fit.columns().Count() &&
      pieces.Count() == first.phrases.Count()) {
    return true;
  }
  // Any other band counts only as the upper one of a parallel pair whose second band already
  // overlaps the table.
  return i + 1 < bands.size() &&
         RangesOverlap(bands[i + 1].extent, fit.table.extent, Touching::DoesNotCount) &&
         AreBlockRecordsParallel(fit.context, bands[i], bands[i + 1]);
}

// How far below the rules more may follow; nothing when these don't belong to the last row.
std::optional<float> ReachBelowLastRow(const RowFit& fit, const CJXQDFLR_RangeList& pieces) {
  const CJXQDFLR_RangeList& phrases = fit.rows[fit.table.last_row].phrases;
  const float in_line = std::min(0.55f * fit.unit, 6.5f);
  const auto covers = [&](const CJXQDFLR_RangeList& list) {
    return RangeListCoversAll(pieces, list, in_line);
  };
  if (pieces.Count() == 1 && covers(phrases)) return std::max(0.5f * fit.unit, 5.0f);
  // Pieces that miss some phrases are compared only with the phrases or columns they overlap, so a
  // rule under the last two columns alone can still belong to the row.
  if (covers(RangeListKeepOverlapping(phrases, pieces)) ||
      covers(RangeListKeepOverlapping(fit.columns(), pieces))) {
    return std::max(0.55f * fit.unit, 6.5f);
  }
  return {};
}

// A rule over the whole width next to the first row, and those near it.
void ExtendExtentOverBlockRecords(RowFit& fit) {
  const TextTableRow& first = fit.rows[fit.table.first_row];
  constexpr float kSmallestText = 5.5f;  // in points
  const float size = first.line->font_size;
  if (size < kSmallestText) return;
  // The strip lies under the first row: at a font size of 10 it runs from 20 to 10 points below
  // the row's lower edge.
  CJXQDFLR_FloatRange strip{first.extent.lo - std::min(2.25f * size, 20.0f), first.extent.lo - size};
  const auto belongs = [&](const TextTableRule& rule) {
    return rule.extent.Intersects(strip) && rule.profile.Count() == 1 &&
           rule.profile.Front().Inflated(size, size).Contains(fit.width());
  };
  const std::vector<TextTableRule>& rules = GetContextCommonANAData(fit.context).rules;
  const auto nearest = std::ranges::find_if(rules, belongs);
  if (nearest == rules.end()) return;
  const float distance = FloatRangeGapBetween(nearest->extent, first.extent).Length();
  if (distance < 1) return;
  const float more = std::max(1.1f * distance, distance + 1.5f);
  // `belongs` holds the strip by reference, so the loop below tests against the widened one. A
  // distance of 12 widens it by 13.5 on both sides; from a distance of 15 on, the factor 1.1
  // decides.
  strip = strip.Inflated(more, more);
  for (const TextTableRule& rule : rules) {
    if (belongs(rule)) fit.table.extent.Union(rule.extent);
  }
}

// The strips of the region in which the table begins and ends, unless they hold other lines.
void ExtendExtentOverContentRanges(RowFit& fit) {
  const CJXQDFLR_RangeList& strips = GapContextRangesForAxis(fit.context, Axis::Y);
  // This is a copy, so that adding the first strip does not change the test for the last one.
  const CJXQDFLR_FloatRange extent = fit.table.extent;
  const CJXQDFLR_IntRange met = RangeListIndexRangeOverlapping(strips, extent);
  if (!met.HasLength()) return;
  const CJXQDFLR_FloatRange first = strips.At(met.begin), last = strips.At(met.end - 1);
  const auto holds = [](const CJXQDFLR_FloatRange& strip, const TextTableRow* row) {
    return row && row->extent.Intersects(strip);
  };
  const bool is_first_free = !holds(first, fit.rows[fit.table.first_row].previous);
  const bool is_last_free = !holds(last, fit.rows[fit.table.last_row].next);
  // A single strip holds both ends of the table, so a foreign row at either end rules it out.
  if (met.Length() == 1) {
    if (is_first_free && is_last_free) fit.table.extent.Union(first);
    return;
  }
  if (is_first_free && IsMostlyWithin(extent, first, fit.unit)) fit.table.extent.Union(first);
  if (is_last_free && IsMostlyWithin(extent, last, fit.unit)) fit.table.extent.Union(last);
}

}  // namespace

void ExtendExtentOverBlocks(RowFit& fit) {
  const std::span<const RuleBand> bands = GetContextBlockList(fit.context, Axis::Y);
  const CJXQDFLR_FloatRange above = StripAbove(fit, fit.rows[fit.table.first_row]);
  CJXQDFLR_FloatRange below = StripBelow(fit, fit.rows[fit.table.last_row]);
  // Additions are gathered apart because BelongsToFirstRow compares bands with the table's extent,
  // which must not grow during the loop.
  CJXQDFLR_FloatRange added;
  for (size_t i = 0; i < bands.size(); ++i) {
    const CJXQDFLR_FloatRange& extent = bands[i].extent;
    const bool is_above = above.HasLength() && RangesOverlap(extent, above);
    const bool is_below = below.HasLength() && RangesOverlap(extent, below);
    if (!is_above && !is_below) continue;
    // Tiny gaps are closed first, since the number of pieces decides which tests a rule has to
    // pass.
    const CJXQDFLR_RangeList pieces = RangeListCopyClosingGaps(bands[i].profile, 0.1f);
    if (!MeetsWidth(fit, pieces)) continue;
    if (is_above && BelongsToFirstRow(fit, bands, i, pieces)) added.Union(extent);
    if (!is_below) continue;
    if (const std::optional<float> reach = ReachBelowLastRow(fit, pieces)) {
      added.Union(extent);
      // The search goes on from the rule just accepted, so stacked rules are followed one by one.
      // This can also shorten the strip: a rule ending at 98 with a reach of 5 moves its end to
      // 93, even if it was at 90 before.
      below.lo = extent.lo - *reach;
    }
  }
  if (added.HasLength()) fit.table.extent.Union(added);
}

// The order matters: the last step picks its strips by the table's extent, which has to include
// the rules added before.
void WidenOverContent(RowFit& fit) {
  ExtendExtentOverBlocks(fit);
  ExtendExtentOverBlockRecords(fit);
  ExtendExtentOverContentRanges(fit);
}

}  // namespace layout::ColumnSplit
