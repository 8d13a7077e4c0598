// Rows that turned text covers: a pass of line_passes.h.

#include "layout/generators/tables/fill/line_passes.h"

namespace layout {

//  +---+--------+
//  | N |        |   A turned label beside the rows that it belongs to is usual. Anywhere else, turned text
//  | a | Bolt   |   shows that the row is a whole.
//  | m |        |
//  +---+--------+
void MarkRotatedTextRows(Fill& fill, const Area& table) {
  std::vector<PixelRect> texts;
  for (const PlacedElement& text : fill.turned_texts) {
    if (table.box().Contains(text.box)) texts.push_back(text.box);
  }
  if (texts.empty()) return;
  for (const Area& row : table.Rows()) {
    const std::vector<int>& columns = row.Lines(kColumnLines);
    const bool has_turned_text = std::ranges::any_of(texts, [&](const PixelRect& text) {
      if (!row.box().Contains(text)) return false;
      return columns.size() < 3 || text.x < columns[0] || text.Columns().end > columns[1];
    });
    if (has_turned_text) fill.finished[kRowLines].Mark(row.Span(Axis::Y), table.Span(Axis::X));
  }
}

}  // namespace layout
