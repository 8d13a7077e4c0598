// A header below a caption: a pass of line_passes.h.

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/lines/drawn_lines.h"
#include "layout/generators/tables/fill/region_checks.h"

namespace layout {

//  Table 3: Results
//  ------------------
//           Price          The rule below it belongs to the whole header.
//         ---------
void ExtendHeaderLinesBelowCaption(Fill& fill, const Area& table) {
  const std::vector<int> rows = table.Lines(kRowLines);
  if (rows.size() < 3) return;
  // The flag stays set for later passes, and once it is set the first row is not tested again.
  if (!fill.lines.has_caption) {
    if (!IsTableCaptionRow(table.Part(Axis::Y, {rows[0], rows[1]}))) return;
    fill.lines.has_caption = true;
  }
  const Area header = table.Part(Axis::Y, {rows[1], rows[2]});
  const CJXQDFLR_IntRange columns = table.Span(Axis::X);
  // A rule that starts or ends at the edge of the table leaves a side of no length, which counts
  // as blank.
  const auto is_blank = [&](CJXQDFLR_IntRange side) {
    return side.Length() <= 0 || header.Part(Axis::X, side).IsEmpty();
  };
  for (const DrawnLine& rule : DrawnLinesBetween(fill.lines, kRowLines, rows[1], rows[2])) {
    if (rule.runs.Count() != 1) continue;
    const CJXQDFLR_IntRange run = rule.runs.At(0);
    // Content beside one rule ends the whole pass, not just this step. Rules further up that were
    // already extended stay so.
    if (!is_blank({columns.begin, run.begin}) || !is_blank({run.end, columns.end})) return;
    AddRow(fill, rule.position, DrawnPlace(fill.lines, kRowLines, rule.position), columns,
           "a rule below the caption");
  }
}

}  // namespace layout
