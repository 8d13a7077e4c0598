// Answers to choose from, names, formulas and titles that look like a table: see candidate.h.

#include <algorithm>

#include "layout/basics/geometry.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/lines/kinds/option_lines.h"
#include "layout/columnsplit/lines/line_checks.h"
#include "layout/columnsplit/tables/look_alikes/candidate.h"
#include "layout/columnsplit/tables/row_checks.h"

namespace layout::ColumnSplit {
namespace {

// A rule of a frame has others across its ends, which may reach over the table although it does not itself.
bool ReachesOverColumns(const RuleBand* across, const CJXQDFLR_FloatRange& columns) {
  if (!across || !columns.IsValid()) return false;
  const CJXQDFLR_FloatRange reach = across->profile.Extent();
  if (reach.Contains(columns)) return true;
  const CJXQDFLR_FloatRange common = reach.Intersection(columns);
  const float margin = std::max(0.2f * columns.Length(), 2.5f);
  return common.HasLength() && common.lo - columns.lo <= margin && columns.hi - common.hi <= margin;
}

// Lines that could be headings, larger than the text below them or alone over all columns.
enum class TitleKind : uint8_t { kNone, kHeading, kSpanning };
TitleKind TitleKindOf(const Candidate& table, const TextTableRow& row) {
  const ColumnTextLine& line = *row.line;
  if (IsListHeadingOverIndentedLine(table.context, line) && line.cross_extent.Contains(table.inside)) {
    return TitleKind::kHeading;
  }
  constexpr float kClearlyLarger = 2.75f;  // points between font sizes
  const ColumnTextLine* below = NeighbourLine(table.context, line, Neighbour::kAfter);
  if (!below || line.font_size <= below->font_size + kClearlyLarger) return TitleKind::kNone;
  const float size = std::max(line.font_size, 10.0f);
  if (below->cross_extent.lo - line.cross_extent.lo >= size &&
      FloatRangeGapBetween(line.extent, below->extent).Length() > size) {
    return TitleKind::kHeading;
  }
  const bool stands_apart =
      row.rule && row.rule->profile.Count() == 1 && row.rule->profile_extent.Contains(table.width) &&
      row.previous &&
      LineRecordGap(row, *row.previous, MeasureFrom::kRules) > std::max(2.5f * line.font_size, 30.0f);
  return stands_apart ? TitleKind::kSpanning : TitleKind::kNone;
}

}  // namespace

// Options of a question are mostly set in columns. Fewer are enough where the lines reach over all of these.
bool AreOptions(const Candidate& table) {
  int options = 0;
  CJXQDFLR_FloatRange covered, covered_by_reading_on, inner;
  for (const TextTableRow& row : table.rows) {
    options += IsOptionLine(table.context, *row.line);
    covered.Union(row.line->cross_extent);
    if (LineHasRObjSucInlineGap(table.context, *row.line)) {
      covered_by_reading_on.Union(row.line->cross_extent);
    }
  }
  for (int i = 1; i <= table.InnerSeparatorCount(); ++i) inner.Union(table.table.separators[i]);
  const int least = covered_by_reading_on.Contains(inner) ? table.RowShare(0.25f, 1)
                    : covered.Contains(inner)             ? table.RowShare(0.33f, 2)
                                                          : table.RowShare(0.5f, 2);
  return options > 0 && options >= least;
}

bool AreNames(const Candidate& table) {
  const auto names = std::ranges::count_if(
      table.rows, [&](const TextTableRow& row) { return IsSurnameLine(table.context, *row.line); });
  return !table.rows.empty() && names >= table.RowShare(0.5f, 1);
}

// Formulas with their numbers in the margin:
//
//   a² + b² = c²        (3)
//   e = m c²            (4)
bool AreNumberedFormulas(const Candidate& table) {
  const int columns = table.ColumnCount();
  if (!IsContextHorizontal(table.context) || columns < 2 || columns > 4 ||
      table.table.last_row - table.table.first_row >= 6 ||
      table.CountTexts(table.table.columns.Back(), EndsWithClosingBracket) < 2) {
    return false;
  }
  return std::ranges::any_of(GapContextVectorForAxis(table.context, Axis::Y), [&](const ColumnBlock& block) {
    return table.table.extent.Contains(block.extent) && IsFormulaBlock(table.context, block);
  });
}

// Tables with upright rules are recognised by these.
bool HasUprightRule(const Candidate& table) {
  return std::ranges::any_of(GetContextBlockList(table.context, Axis::X), [&](const RuleBand& rules) {
    if (!(rules.profile.CoverageRatio() >= 0.8f) ||
        !FloatRangesOverlapByRatio(rules.profile.Extent(), table.table.extent, 0.8f)) {
      return false;
    }
    const bool ends_run = rules.run == RuleBand::Run::kFirst || rules.run == RuleBand::Run::kLast;
    return rules.extent.Intersects(table.width) ||
           (ends_run && (ReachesOverColumns(rules.leading, table.width) ||
                         ReachesOverColumns(rules.trailing, table.width)));
  });
}

// Headings, or large type.
bool AreTitles(const Candidate& table) {
  constexpr float kHighestRow = 100, kLargestType = 40;  // points
  int headings = 0, spanning = 0;
  for (const TextTableRow& row : table.rows) {
    if (row.extent.Length() > kHighestRow || row.line->font_size > kLargestType) return true;
  }
  for (const TextTableRow& row : table.rows) {
    const TitleKind kind = TitleKindOf(table, row);
    headings += kind == TitleKind::kHeading;
    spanning += kind == TitleKind::kSpanning;
  }
  return headings > 2 || spanning > 1;
}

}  // namespace layout::ColumnSplit
