#pragma once

// How far apart are rows, how many blanks of a row stand at the table's separators, and how much of the text
// in an area reads a certain way?

#include <string_view>

#include "base/function_ref.h"
#include "layout/columnsplit/tables/text_table.h"

namespace layout::ColumnSplit {

// ---- Between rows. Rows that overlap have a negative distance.

enum class MeasureFrom : uint8_t {
  kText,
  kRules,  // from the rule under the upper row, if it has one
};
float LineRecordGap(const TextTableRow& a, const TextTableRow& b, MeasureFrom from);
// Returns the gap from `a` to the row on its other side, away from `b`; nothing at the ends.
std::optional<float> OuterNeighbourGap(const TextTableRow& a, const TextTableRow& b, MeasureFrom from);
// Up to which distance does `b` count as a row next to `a`?
float RowGapAllowance(const ColumnContext& context, const TextTableRow& a, const TextTableRow& b, bool strict,
                      MeasureFrom from);
// The strip above or below a row in which another one may be looked for.
CJXQDFLR_FloatRange RowProbeBeyond(const TextTableRow& row, Neighbour side);

// ---- Rows and columns

// Returns how many gaps of the list meet exactly one separator. One that meets two gaps counts for the first.
int CountSingleSeparatorGaps(const CJXQDFLR_RangeList& list, const TextTable& table);
// The same for rules, if they or the line above them fit the columns, and 0 if not. Nothing when hardly any
// stands at a column.
std::optional<int> MatchBlockToSeparators(const ColumnContext& context, const TextTableRule& rule,
                                          const TextTable& table);

// ---- Texts. Empty ones never pass.

using TextTest = base::FunctionRef<bool(std::u16string_view)>;

int CountLineItemsMatching(std::span<const LineItem> items, TextTest test);
float ShareOfItemsMatching(std::span<const LineItem> items, TextTest test);
// What each line has over `span` counts as one.
float ShareOfLineItemsMatching(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                               const CJXQDFLR_FloatRange& span, TextTest test);

}  // namespace layout::ColumnSplit
