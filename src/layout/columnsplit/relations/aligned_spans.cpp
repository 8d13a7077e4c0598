/*
 * Finds the stretches of lines between two bands of rules that cover the same parts of the line.
 * CollectSpans pairs a possible first band with the later ones, from the far end inwards, and
 * keeps the first pair that passes. The public functions share this search and differ only in the
 * test they hand to it. KeptSpans stores each result with the context, so callers get a reference
 * to a kept list and later calls do not search again.
 */
#include "layout/columnsplit/relations/aligned_spans.h"

#include <algorithm>
#include <array>
#include <optional>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/kinds/table_rows.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/question_checks.h"
#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {
namespace {

// Two bands of rules, and what both cover of the lines between them.
struct AlignedPair {
  // The members are references to the bands and to a list that lives for one turn of the loop in
  // CollectSpans, so a test must not keep the pair.
  const RuleBand &first, &last;
  const CJXQDFLR_RangeList& common;
  CJXQDFLR_FloatRange span;
};
using PairTest = bool(const ColumnContext& context, const AlignedPair& pair);

bool IsUnbroken(const AlignedPair& pair) {
  return pair.first.profile.Count() == 1 && pair.last.profile.Count() == 1;
}

bool CoversContentOver(const ColumnContext& context, const CJXQDFLR_FloatRange& rules, float margin,
                       const CJXQDFLR_FloatRange& span) {
  // The rules may fall short of the content by this much at either end. With a unit of 10 and a
  // margin of 0.25, content from 8 to 102 is still covered by a rule from 10 to 100.
  const float reach = margin * GetContextMinUnit(context);
  return rules.Inflated(reach, reach)
      .Contains(GetBlocksSpan(CollectBlocksOverlapping(context, span, Axis::Y)));
}

bool IsEnclosing(const ColumnContext& context, const AlignedPair& pair) {
  // Unbroken rules that do not reach over the content do not settle it: the pair can still pass
  // through the wide gaps below.
  if (IsUnbroken(pair)) {
    const bool is_full = context.edition() == Edition::Full;
    CJXQDFLR_FloatRange rules = pair.last.profile.Extent();
    // In the full edition the two rules are taken together and get the larger margin; otherwise
    // the last rule must cover the content by itself.
    if (is_full) rules.Union(pair.first.profile.Extent());
    if (CoversContentOver(context, rules, is_full ? 0.35f : 0.25f, pair.span)) return true;
  }
  return !WideGapsOfBands(context, pair.span, JoinedLook::kThorough).IsEmpty();
}

bool HasTableRows(const ColumnContext& context, const AlignedPair& pair) {
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context, pair.span);
  // One common stretch with enough rows is sufficient. A share of two thirds, 0.667, just passes.
  return std::ranges::any_of(pair.common, [&](const CJXQDFLR_FloatRange& columns) {
    return ReadTableRows(context, lines, columns).share > 0.66f;
  });
}

bool IsBetweenUnbrokenRules(const ColumnContext& context, const AlignedPair& pair) {
  return IsUnbroken(pair) && CoversContentOver(context, pair.last.profile.Extent(), 0.25f, pair.span);
}

CJXQDFLR_RangeList CollectSpans(const ColumnContext& context, PairTest* accepts) {
  constexpr int kMaxParts = 3;
  // Each test reads all lines between two rules. As many as 32 rules need; in a longer form the rules that
  // stand farthest apart are tried for each.
  constexpr int kMaxTests = 512, kMaxTestsOfOne = 32;
  const std::span<const RuleBand> bands = GetContextBlockList(context, Axis::Y);
  const float unit = GetContextMinUnit(context);
  CJXQDFLR_RangeList spans;
  int tests = 0;
  // The total is checked only between first bands, so the last of them can carry it somewhat past
  // 512. All pairs of 32 rules are 32 * 31 / 2 = 496 and fit.
  for (size_t i = 0; i < bands.size() && tests < kMaxTests; ++i) {
    const RuleBand& first = bands[i];
    int tests_of_one = 0;
    const bool may_begin = (first.kind == RuleBand::Kind::kPlain || first.kind == RuleBand::Kind::kOfText) &&
                           first.run != RuleBand::Run::kMiddle && first.profile.Count() <= kMaxParts;
    if (!may_begin) continue;
    // Starting at the far end makes the first accepted pair the longest one for this first band,
    // and the break below then leaves out the shorter ones.
    for (size_t j = bands.size() - 1; j > i && tests_of_one < kMaxTestsOfOne; --j) {
      const CJXQDFLR_FloatRange span = first.extent.United(bands[j].extent);
      if (spans.ContainsRange(span)) continue;
      // When the budget is used up the spans found so far are returned, and KeptSpans keeps them
      // as the result.
      if (!context.job().budget.Spend()) return spans;
      const CJXQDFLR_RangeList common = RangeListKeepOverlapping(first.profile, bands[j].profile);
      // At least one common stretch must be 2.5 units long, and the starts and ends must agree
      // within a quarter of a unit: 25 and 2.5 for a unit of 10.
      if (common.IsEmpty() || common.ExtremeLength(Extreme::kLargest) < 2.5f * unit ||
          !RangeListsMatchAll(common, bands[j].profile, 0.25f * unit, Align::StartsAndEnds)) {
        continue;
      }
      if (accepts && !accepts(context, {first, bands[j], common, span})) {
        // Only pairs turned down by the test count towards the limits; pairs whose stretches do
        // not match cost budget alone.
        ++tests_of_one;
        ++tests;
        continue;
      }
      spans.InsertRange(span);
      break;
    }
  }
  return spans;
}

// Each list is worked out once; while that goes on it is empty.
const CJXQDFLR_RangeList& KeptSpans(const ColumnContext& context, size_t which, PairTest* accepts) {
  struct Kept {
    std::array<std::optional<CJXQDFLR_RangeList>, 4> lists;
  };
  // Each caller needs a slot of its own below the array's size, as two with the same number would
  // share one result.
  std::optional<CJXQDFLR_RangeList>& kept = context.Keep<Kept>().lists[which];
  if (!kept) {
    // The empty list must be in place before the search starts. A test that asks for the same list
    // meanwhile gets this one instead of starting the search again without end.
    kept.emplace();
    CJXQDFLR_RangeList spans = CollectSpans(context, accepts);
    *kept = std::move(spans);
  }
  return *kept;
}

}  // namespace

const CJXQDFLR_RangeList& GetAlignedSpans(const ColumnContext& context) {
  return KeptSpans(context, 0, nullptr);
}
const CJXQDFLR_RangeList& GetEnclosingSpans(const ColumnContext& context) {
  return KeptSpans(context, 1, IsEnclosing);
}
const CJXQDFLR_RangeList& GetTableLineSpans(const ColumnContext& context) {
  return KeptSpans(context, 2, HasTableRows);
}
const CJXQDFLR_RangeList& GetSingleRangeSpans(const ColumnContext& context) {
  return KeptSpans(context, 3, IsBetweenUnbrokenRules);
}

}  // namespace layout::ColumnSplit
