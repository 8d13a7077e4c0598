// Two columns under one title, with no line between them:
//
//   Item                2021
//   1   Bolt              12
//   2   Nut                7

#include "layout/generators/tables/fill/column_rules.h"
#include "layout/generators/tables/fill/columns/column_votes.h"
#include "layout/generators/tables/fill/region_checks.h"

namespace layout {
namespace {

// A line of text without gaps that are clearly wider than a character.
bool IsOneTitle(const Area& cell) {
  const TextRows& text = cell.Text();
  // This also rules out a cell without text, so front() below has a line to return.
  if (text.size() != 1) return false;
  const float width = text.front().char_width;
  return std::ranges::none_of(Gaps(text.front().cross_extents),
                              [&](const RangeGap& gap) { return gap.Padded(width) > width; });
}

// What the gaps of both have in common, where that is wider than `width`.
CJXQDFLR_RangeList CommonGaps(const CJXQDFLR_RangeList& gaps, const CJXQDFLR_RangeList& row, float width) {
  CJXQDFLR_RangeList common;
  for (const RangeGap& gap : Gaps(row)) {
    for (const CJXQDFLR_FloatRange& other : gaps) {
      // With a width of 5, gaps at 20 to 40 and 30 to 50 share 10 units and are kept as 30 to 40;
      // if the second began at 36, the shared 4 would be dropped.
      const CJXQDFLR_FloatRange shared = other.Intersection(gap.range);
      if (shared.Length() > width) common.InsertRange(shared);
    }
  }
  return common;
}

}  // namespace

void SplitFirstColumn(Fill& fill, const Area& table) {
  constexpr int kDoubleLine = 6;  // pixels
  const std::vector<Area> columns = table.Columns();
  if (columns.size() < 2) return;
  const Area& first = columns.front();
  const std::vector<Area> rows = first.Rows();
  if (rows.size() < 2) return;
  // A first row higher than 6 pixels is accepted only after a divided header has been recorded in
  // fill.
  if (rows.front().Height() > kDoubleLine && !fill.divided_header.HasLength()) return;
  if (!IsSingleColumnCell(first) || !IsOneTitle(rows.front())) return;
  const float width = rows.front().Text().front().char_width;

  const Area body = first.Part(Axis::Y, {rows[1].box().y, rows.back().box().Rows().end});
  const std::vector<Area> body_rows = body.Rows();
  // Cut out by itself, the body must show the same rows as before without the title: 4 rows have
  // to leave 3. Otherwise the rows compared below would not be those of the table.
  if (body_rows.size() + 1 != rows.size()) return;
  CJXQDFLR_RangeList common;
  for (const Area& row : body_rows) {
    const CJXQDFLR_RangeList content = WithoutGapsBelow(row.Content(Axis::X), width);
    // This holds for the first row only, because a list that runs empty later returns at once.
    // That row supplies all its gaps, and each further row can only narrow or remove them.
    if (common.IsEmpty()) {
      for (const RangeGap& gap : Gaps(content)) common.InsertRange(gap.range);
    } else {
      common = CommonGaps(common, content, width);
    }
    if (common.IsEmpty()) return;
  }
  // Two common gaps would mean three columns, so exactly one must be left. The width is tested
  // again for a body of one row, whose gaps never went through CommonGaps.
  if (common.Count() != 1 || !(common.Front().Length() > width)) return;
  fill.single_split = true;
  // Only the body is handed over, so the title stays in one piece above both columns. The flag is
  // on for this search alone.
  DetectColumnSeparators(fill, body);
  fill.single_split = false;
}

}  // namespace layout
