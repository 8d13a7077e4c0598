// Stripes begin with the second row: a pass of line_passes.h.

#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/line_passes.h"

namespace layout {

//   Item   Price
//                    The line that is missing
//   Bolt    12.5
//  ░Nut░░░░░12.7░
//   Screw   13.1
void DivideWhiteHead(Fill& fill, const Area& table) {
  constexpr float kEven = 0.08f;  // of the height of a row
  const std::vector<Area> rows = table.Rows();
  if (fill.region().kind != TableKind::kHalfShaded || rows.size() < 2) return;
  const TextRows lines = rows[0].Text();
  const std::optional<CJXQDFLR_Rect> stripe = rows[1].PageBox();
  if (lines.size() != 2 || !stripe || rows[1].Text().size() != 1) return;
  // Titles that wrap are closer to each other than rows, and seldom all of them do.
  const float step = lines[0].extent.Center() - lines[1].extent.Center();
  const auto count_columns = [](const TableGridBand& line) {
    return CountClearGaps(line.cross_extents, line.char_width) + 1;
  };
  const int columns = count_columns(rows[1].Text()[0]);
  if (std::fabs(step - stripe->Height()) > kEven * stripe->Height() || columns < 2 ||
      std::ranges::any_of(lines, [&](const TableGridBand& line) { return count_columns(line) < columns; }))
    return;
  AddLineAt(fill, kRowLines, stripe->top + stripe->Height(), table.Span(Axis::X),
            "the titles are as far from the next row as that is from the first shaded one");
}

}  // namespace layout
