/*
 * Decides whether a region as a whole is one table that only its text shows, and gives back that
 * table or nothing. The region must have a valid box, meet no accepted table box and hold enough
 * columns and lines before a table is built from its text. The result then stands only if enough
 * rows fit its separators and RejectTable does not object.
 */
#include "layout/columnsplit/tables/whole_region.h"

#include <algorithm>
#include <cmath>

#include "layout/basics/range_queries.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/tables/detected/candidate_boxes.h"
#include "layout/columnsplit/tables/look_alikes/look_alikes.h"
#include "layout/columnsplit/tables/row_checks.h"
#include "layout/columnsplit/tables/row_measures.h"

namespace layout::ColumnSplit {
namespace {

// Rounding up makes the share a true minimum: half of 5 lines asks for 3, not 2.
int ShareRoundedUp(float share, int count) { return static_cast<int>(std::ceil(share * count)); }

// Boxes that only share an edge do not meet, unless one is a line or a point.
bool AcceptedBoxMeetsRect(const ColumnContext& context) {
  const auto is_flat = [](const CJXQDFLR_Rect& box) {
    return !Along(box, Axis::X).HasLength() || !Along(box, Axis::Y).HasLength();
  };
  return std::ranges::any_of(GetAcceptedTableBoxes(context), [&](const TableBox& found) {
    const CJXQDFLR_FloatRange along = Along(found.box, Axis::X).Intersection(Along(context.box, Axis::X));
    const CJXQDFLR_FloatRange across = Along(found.box, Axis::Y).Intersection(Along(context.box, Axis::Y));
    return along.IsValid() && across.IsValid() &&
           ((along.HasLength() && across.HasLength()) || is_flat(found.box) || is_flat(context.box));
  });
}

// Half of the lines or more read on across their blanks, over all columns.
bool TextBlockLinesQualify(const ColumnContext& context, const CJXQDFLR_FloatRange& band) {
  const CJXQDFLR_RangeList columns = BuildOverlappingBlockProfile(context, band, Axis::Y);
  if (columns.Count() < 3) return false;
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context, band);
  if (lines.size() < 3) return false;
  int reading_on = 0;
  CJXQDFLR_FloatRange covered;
  for (const ColumnTextLine& line : lines) {
    if (!LineHasRObjSucInlineGap(context, line)) continue;
    ++reading_on;
    // Counting lines is not enough: the joined extents of those that read on must also contain the
    // gap envelope of the columns.
    covered.Union(line.cross_extent);
  }
  return reading_on >= ShareRoundedUp(0.5f, static_cast<int>(lines.size())) &&
         covered.Contains(RangeListGapEnvelope(columns));
}

// Whether the row has most of the table's separators, and no phrase that runs over the blank between columns.
bool IsAligned(const TextTableRow& row, const TextTable& table, int least) {
  // One phrase that contains a whole gap joins two columns, so it rules the row out however many
  // separators fit.
  return CountSingleSeparatorGaps(row.phrases, table) >= least &&
         std::ranges::none_of(Gaps(table.columns),
                              [&](const RangeGap& gap) { return row.phrases.ContainsRange(gap.range); });
}

}  // namespace

std::vector<TextTable> FindTableOfWholeRegion(const ColumnContext& context) {
  const CJXQDFLR_FloatRange band = Along(context.box, Axis::Y);
  if (!band.IsValid() || !Along(context.box, Axis::X).IsValid() || AcceptedBoxMeetsRect(context) ||
      !TextBlockLinesQualify(context, band)) {
    return {};
  }
  std::optional<TextTable> table = BuildBorderlessTable(context, band);
  // Both margins are among the separators, so four of them mean three columns with two inner
  // blanks.
  if (!table || table->separators.size() < 4) return {};

  // The margins are taken off first. Four separators leave 2, and ceil(1.32) asks for both; six
  // leave 4, and ceil(2.64) asks for 3.
  const int least = ShareRoundedUp(0.66f, static_cast<int>(table->separators.size()) - 2);
  const std::span<const TextTableRow> rows = CollectLineRecordsInSpan(context, band);
  const auto aligned =
      std::ranges::count_if(rows, [&](const TextTableRow& row) { return IsAligned(row, *table, least); });
  // Without rows the least count would be 0 and pass, hence the separate test. Of 10 rows, 7 must
  // be aligned.
  if (rows.empty() || aligned < ShareRoundedUp(0.66f, static_cast<int>(rows.size())) ||
      RejectTable(context, *table)) {
    return {};
  }
  return {std::move(*table)};
}

}  // namespace layout::ColumnSplit
