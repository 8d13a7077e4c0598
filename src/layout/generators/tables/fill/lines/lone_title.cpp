// Only the last column has a title: a pass of line_passes.h.

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/lines/drawn_lines.h"

namespace layout {

//                   Price    A title of the whole table would stand at its left, or in its middle.
//  ======================
//  Bolt    M8       12.50
void ExtendColumnsToLoneTitle(Fill& fill, const Area& table) {
  constexpr size_t kFewestColumns = 3;
  const std::vector<int> rows = table.Lines(kRowLines);
  if (rows.size() < 3) return;
  const Area head = table.Part(Axis::Y, {rows[0], rows[1]}), body = table.Part(Axis::Y, {rows[1], rows[2]});
  const std::vector<int> columns = body.Lines(kColumnLines);
  if (columns.size() <= kFewestColumns || head.Lines(kColumnLines).size() != 2 || head.Text().size() != 1)
    return;
  const std::optional<CJXQDFLR_Rect> last = body.Columns().back().PageBox();
  if (!last || head.Content(Axis::X).Extent().lo < last->left) return;
  for (size_t i = 1; i + 1 < columns.size(); ++i)
    AddColumn(fill, columns[i], DrawnPlace(fill.lines, kColumnLines, columns[i]), head.Span(Axis::Y),
              "the only title stands above the last column");
}

}  // namespace layout
