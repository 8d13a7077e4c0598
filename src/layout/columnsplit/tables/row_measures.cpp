/*
 * Measures distances between rows and counts how well gaps, rules and texts agree with a table's
 * columns. Rows are linked from top to bottom through `previous` and `next`, and coordinates grow
 * upwards, so the row with the greater `lo` is the upper one. RowGapAllowance and RowProbeBeyond
 * derive their limits from the font size and from the distances already found to neighbouring
 * rows, so that loosely set tables are granted wider gaps than dense ones.
 */
#include "layout/columnsplit/tables/row_measures.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/relations/gap_limits.h"

namespace layout::ColumnSplit {
namespace {

// The neighbour of `a` on the side away from `b`, or null at the end of the list.
const TextTableRow* OuterNeighbour(const TextTableRow& a, const TextTableRow& b) {
  return a.extent.lo > b.extent.lo ? a.previous : a.next;
}

float Distance(const TextTableRow& a, const TextTableRow& b) {
  return FloatRangeGapBetween(a.extent, b.extent).Length();
}

}  // namespace

// ---- Between rows

float LineRecordGap(const TextTableRow& a, const TextTableRow& b, MeasureFrom from) {
  const bool a_is_upper = a.extent.lo > b.extent.lo;
  const TextTableRow &upper = a_is_upper ? a : b, &lower = a_is_upper ? b : a;
  // A rule belongs to the row above it, so the gap starts at the rule. With rows at 100–110 and
  // 80–90 and a rule at 96–97, the text is 10 apart but the rule only 6.
  if (from == MeasureFrom::kText || !upper.rule) return Distance(a, b);
  return FloatRangeGapBetween(upper.rule->extent, lower.extent).Length();
}

std::optional<float> OuterNeighbourGap(const TextTableRow& a, const TextTableRow& b, MeasureFrom from) {
  const TextTableRow* outer = OuterNeighbour(a, b);
  return outer ? std::optional(LineRecordGap(a, *outer, from)) : std::nullopt;
}

float RowGapAllowance(const ColumnContext& context, const TextTableRow& a, const TextTableRow& b, bool strict,
                      MeasureFrom from) {
  const float size = b.line->font_size;
  const float large = GetLargeGapThreshold(context);
  const bool is_phrase = b.phrases.Count() == 1;
  // With size 10 and a large gap of 12, the strict base is 12.5 for one phrase and 15 for more;
  // otherwise it is 15 and 30.
  const float base = strict      ? std::max((is_phrase ? 1.25f : 1.5f) * size, large)
                     : is_phrase ? std::max(1.5f * size, large)
                                 : std::max(3 * size, 2 * large);
  const std::optional<float> gap = OuterNeighbourGap(a, b, is_phrase ? from : MeasureFrom::kRules);
  if (!gap) return base;
  // A gap of 20 on the other side allows 23.5 when strict and 27 when not. The factor of 1.1 takes
  // over above gaps of 35 and 70.
  const float by_neighbour = std::max(1.1f * *gap, *gap + (strict ? 3.5f : 7.0f));
  // A single phrase may as well be a title or a note, so it must stand as near as the rows do.
  return strict && is_phrase ? std::min(base, by_neighbour) : std::max(base, by_neighbour);
}

CJXQDFLR_FloatRange RowProbeBeyond(const TextTableRow& row, Neighbour side) {
  if (!row.line) return {};
  const bool above = side == Neighbour::kBefore;
  const float size = row.line->font_size;
  const TextTableRow* inner = above ? row.next : row.previous;
  const TextTableRow* outer = above ? row.previous : row.next;
  const float inner_gap = inner ? Distance(row, *inner) : std::max(2.5f * size, 20.0f);
  const float outer_gap = outer ? Distance(row, *outer) : std::max(3.5f * size, 30.0f);
  // Size 10 with gaps of 10 inside and 20 outside wants 15, the greatest of 15, 11 and 15. The cap
  // at 0.9 of the outer gap, here 18, keeps the probe from reaching the next row.
  const float wanted = std::max({1.5f * size, 1.1f * inner_gap, 0.75f * outer_gap});
  const float reach = std::min({5 * size, 0.9f * outer_gap, wanted});
  return above ? CJXQDFLR_FloatRange{row.extent.hi, row.extent.hi + reach}
               : CJXQDFLR_FloatRange{row.extent.lo - reach, row.extent.lo};
}

// ---- Rows and columns

int CountSingleSeparatorGaps(const CJXQDFLR_RangeList& list, const TextTable& table) {
  int single = 0;
  // The iterator is never reset, so both lists must ascend, and a separator is used up by the
  // first gap that it meets. Gaps at 100–120 and 200–260 with separators at 105–115, 210–220 and
  // 240–250 give 1, as the second gap meets two.
  auto separator = table.separators.begin();
  for (const RangeGap& gap : Gaps(list)) {
    int met = 0;
    for (; separator != table.separators.end() && separator->lo <= gap.range.hi; ++separator) {
      if (separator->hi >= gap.range.lo) ++met;
    }
    if (met == 1) ++single;
  }
  return single;
}

std::optional<int> MatchBlockToSeparators(const ColumnContext& context, const TextTableRule& rule,
                                          const TextTable& table) {
  const float unit = GetContextMinUnit(context);
  const CJXQDFLR_RangeList& rules = rule.profile;
  const CJXQDFLR_RangeList at_columns = RangeListKeepOverlapping(rules, table.columns);
  // No value means that the rules do not follow the columns at all, while 0 below means that they
  // might but no line confirms it. Of six pieces, 0.66 * 6 is cut to 3 that must lie at columns.
  if (at_columns.IsEmpty() || at_columns.Count() < std::max(2, static_cast<int>(0.66f * rules.Count()))) {
    return std::nullopt;
  }
  const CJXQDFLR_RangeList columns = RangeListKeepOverlapping(table.columns, rules);
  if (RangeListCoversAll(at_columns, columns, 1.2f * unit)) return CountSingleSeparatorGaps(rules, table);

  // Where the columns do not fit, the line just above the rule may explain its pieces instead.
  const float reach = GetLocalGapAllowance(context, *rule.band, unit);
  const ColumnTextLine* line =
      FindSingleLineOverlappingSpan(context, {rule.extent.lo, rule.extent.hi + reach});
  if (!line) return 0;
  const CJXQDFLR_RangeList phrases = RangeListKeepOverlapping(GetLinePhraseSegments(context, *line), rules);
  const bool fits = !phrases.IsEmpty() && RangeListCoversAll(at_columns, phrases, unit);
  return fits ? CountSingleSeparatorGaps(rules, table) : 0;
}

// ---- Texts

int CountLineItemsMatching(std::span<const LineItem> items, TextTest test) {
  return static_cast<int>(std::ranges::count_if(
      items, [&](const LineItem& item) { return !item.text.IsEmpty() && test(item.text); }));
}

float ShareOfItemsMatching(std::span<const LineItem> items, TextTest test) {
  // Empty texts never match but still count in the divisor: two hits among four items, one of them
  // empty, give 0.5.
  return items.empty() ? 0 : static_cast<float>(CountLineItemsMatching(items, test)) / items.size();
}

float ShareOfLineItemsMatching(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                               const CJXQDFLR_FloatRange& span, TextTest test) {
  // The span comes before the band here, the reverse of this function's own parameters; both have
  // the same type, so a mix-up would compile.
  return ShareOfItemsMatching(CollectLinePartsInSpan(context, span, band), test);
}

}  // namespace layout::ColumnSplit
