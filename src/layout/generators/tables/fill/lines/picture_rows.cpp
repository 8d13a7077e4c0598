// A row with a picture is cut out before columns are sought in the text: a pass of line_passes.h.

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/lines/drawn_lines.h"

namespace layout {

//   Name   Main page
//   -------------------
//   View   [ picture ]     The row between has the columns of the other two.
//   -------------------
//   Type   Window
void ExtendColumnsBesidePictures(Fill& fill, const Area& table) {
  const std::vector<Area> rows = table.Rows();
  for (size_t i = 1; i + 1 < rows.size(); ++i) {
    const Area& row = rows[i];
    const std::vector<int> columns = rows[i - 1].Lines(kColumnLines);
    if (columns.size() < 3 || row.Lines(kColumnLines).size() != 2 ||
        rows[i + 1].Lines(kColumnLines) != columns) {
      continue;
    }
    CJXQDFLR_RangeList content = row.Content(Axis::X);
    bool has_picture = false;
    for (const PlacedElement& image : fill.images) {
      if (!row.box().Contains(image.box)) continue;
      content.InsertRange(BoxOf(*image.element).Horizontal());
      has_picture = true;
    }
    if (!has_picture) continue;
    std::map<int, float> places;
    for (const int column : std::span(columns).subspan(1, columns.size() - 2)) {
      const std::optional<float> place = fill.lines.PagePosition(kColumnLines, column);
      if (place && IsInGap(content, *place)) places.emplace(column, *place);
    }
    if (places.size() + 2 != columns.size()) continue;
    for (const auto& [column, place] : places)
      AddColumn(fill, column, place, row.Span(Axis::Y), "columns go on beside a picture");
  }
}

}  // namespace layout
