/*
 * Puts a candidate table to a list of tests and rejects it at the first yes, so the tests further
 * down the list run only for what the earlier ones let pass. Options and names are told by the
 * share of rows that look like them, formulas by the last column and the blocks inside the table,
 * and upright rules by the rule bands of the region.
 */
#include "layout/columnsplit/tables/look_alikes.h"

#include <algorithm>

#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/kinds/option_lines.h"
#include "layout/columnsplit/lines/line_tests.h"
#include "layout/columnsplit/tables/row_measures.h"
#include "layout/columnsplit/tables/row_tests.h"

namespace layout::ColumnSplit {
namespace {

// Rounds down, so a few rows can give 0: 0.33 of two rows is none. The callers therefore need a
// lower limit of their own.
int ShareOf(float share, std::span<const TextTableRow> rows) { return static_cast<int>(share * rows.size()); }

// Formulas with their numbers in the margin:
//
//   a² + b² = c²        (3)
//   e = m c²            (4)
bool AreNumberedFormulas(ColumnContext& context, const TextTable& table) {
  const int columns = table.columns.Count();
  // The last row is included, so a difference below 6 means at most six rows.
  if (!IsContextHorizontal(context) || columns < 2 || columns > 4 || table.last_row - table.first_row >= 6) {
    return false;
  }
  const std::vector<LineItem> last = CollectLinePartsInSpan(context, table.columns.Back(), table.extent);
  return CountLineItemsMatching(last, EndsWithClass44Char) >= 2 &&
         std::ranges::any_of(GapContextVectorForAxis(context, Axis::Y), [&](ColumnBlock& block) {
           return table.extent.Contains(block.extent) && IsFormulaBlock(context, block);
         });
}

bool AreNames(ColumnContext& context, const TextTable& table) {
  const std::span<TextTableRow> rows = CollectLineRecordsInSpan(context, table.extent);
  const auto names =
      std::ranges::count_if(rows, [&](const TextTableRow& row) { return IsSurnameLine(context, *row.line); });
  return !rows.empty() && names >= std::max(1, ShareOf(0.5f, rows));
}

// Options of a question are mostly set in columns. Fewer are enough where the lines reach over all of these.
bool AreOptions(ColumnContext& context, const TextTable& table) {
  const std::span<TextTableRow> rows = CollectLineRecordsInSpan(context, table.extent);
  int options = 0;
  CJXQDFLR_FloatRange covered, covered_by_reading_on, inner;
  for (const TextTableRow& row : rows) {
    if (IsOptionLine(context, *row.line)) ++options;
    covered.Union(row.line->cross_extent);
    if (LineHasRObjSucInlineGap(context, *row.line)) covered_by_reading_on.Union(row.line->cross_extent);
  }
  // Leaves out the first and the last separator, which do not stand between two columns.
  for (size_t i = 1; i + 1 < table.separators.size(); ++i) inner.Union(table.separators[i]);
  // Of 10 rows, 2 must be options when the lines with such a gap cover the inner separators, 3
  // when all lines together do, and 5 otherwise.
  const int least = covered_by_reading_on.Contains(inner) ? std::max(1, ShareOf(0.25f, rows))
                    : covered.Contains(inner)             ? std::max(2, ShareOf(0.33f, rows))
                                                          : std::max(2, ShareOf(0.5f, rows));
  return options > 0 && options >= least;
}

// The table has rules after all: an upright one among the columns, or one beside them that ends at a rule
// over all of them.
bool HasUprightRule(ColumnContext& context, const TextTable& table) {
  const CJXQDFLR_FloatRange columns = table.columns.Extent();
  // A rule band may have no rule at one of its ends, and a missing one spans nothing.
  const auto spans_columns = [&](const RuleBand* level) {
    return level && FloatRangesOverlapByRatio(level->profile.Extent(), columns, 0.8f);
  };
  return std::ranges::any_of(GetContextBlockList(context, Axis::X), [&](const RuleBand& rules) {
    // A broken rule passes if four fifths of it are drawn, but it has to run along most of the
    // table, so a short stroke in one row does not count.
    return rules.profile.CoverageRatio() >= 0.8f &&
           FloatRangesOverlapByRatio(rules.profile.Extent(), table.extent, 0.8f) &&
           (rules.extent.Intersects(columns) ||
            ((rules.run == RuleBand::Run::kFirst || rules.run == RuleBand::Run::kLast) &&
             (spans_columns(rules.leading) || spans_columns(rules.trailing))));
  });
}

constexpr bool (*kLookAlikes[])(ColumnContext&, const TextTable&) = {
    IsContentsPage, AreOptions, AreNames, AreNumberedFormulas, HasUprightRule,
};

}  // namespace

bool RejectTable(ColumnContext& context, const TextTable& table) {
  return std::ranges::any_of(kLookAlikes, [&](auto is_look_alike) { return is_look_alike(context, table); });
}

}  // namespace layout::ColumnSplit
