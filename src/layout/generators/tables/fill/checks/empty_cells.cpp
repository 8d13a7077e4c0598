// What a cell tells that holds one column, or nothing.

#include "layout/basics/range_gaps.h"
#include "layout/basics/typical_size.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/element_parts.h"
#include "layout/elements/text_element.h"
#include "layout/generators/tables/fill/checks/cell_checks.h"
#include "layout/generators/tables/fill/measure/content_boxes.h"
#include "layout/generators/tables/fill/region_checks.h"

namespace layout {

// Measures gaps in a cell's content against its typical character size, and compares the column
// lines above and below an empty cell. The first test gathers sizes and horizontal extents entry
// by entry, and only then sets the threshold, since that depends on the typical size and on the
// number of filled rows. The second looks at lines alone and needs no sizes. Neither changes the
// areas it is given.
bool IsSingleColumnCell(const Area& cell) {
  const std::optional<CJXQDFLR_Rect> page = cell.PageBox();
  if (!page) return true;
  const CJXQDFLR_BorderInfoData& lines = cell.lines();
  const float unit = lines.section_pixel();
  std::vector<WeightedSample> widths, heights;
  CJXQDFLR_RangeList columns;
  CJXQDFLR_IntRangeSet filled_rows;
  for (const RowContent::Entry& entry : cell.content().In(cell.Span(Axis::Y))) {
    // The rows an entry takes are its weight, so a tall entry counts for more in the typical size
    // than a low one.
    const int weight = entry.rows.Length();
    CharMetrics metrics;
    if (const CJXQDFLR_TextElement* const text = AsTextElement(entry.element)) {
      lines.probe().CollectCharMetrics(*text, page, metrics);
      for (const float width : metrics.widths) widths.push_back({width, weight});
      for (const float height : metrics.heights) heights.push_back({height, weight});
    } else {
      const CJXQDFLR_Rect box = ContentBoxOf(lines, *entry.element);
      if (page->Contains(box)) metrics.extents[Axis::X].InsertRange(box.Horizontal());
      if (HasPathOrImageParts(*entry.element)) {
        const auto count = static_cast<float>(entry.element->FindPartList()->Count());
        // A box lower than one unit, such as a thin rule, would give a useless size, so the unit
        // stands in for both measures. Otherwise the width is shared among the parts: 60 wide with
        // 6 parts gives samples of 10.
        const bool is_low = unit > box.Height();
        widths.push_back({is_low ? unit : box.Width() / count, weight});
        heights.push_back({is_low ? unit : box.Height(), weight});
      }
    }
    if (metrics.extents[Axis::X].IsEmpty()) continue;
    columns.AddAll(metrics.extents[Axis::X]);
    filled_rows.Insert(entry.rows);
  }
  // With nothing to measure there is no sign of a second column; samples without a typical size
  // give the opposite answer.
  if (widths.empty() || heights.empty()) return true;
  const std::optional<float> width = Typical(std::move(widths)), height = Typical(std::move(heights));
  if (!width || !height) return false;
  // A few rows of pixels are one or two lines of text, which may well leave a gap by accident.
  const int rows = filled_rows.TotalLength();
  const float factor = rows <= 2 ? 4.0f : rows <= 4 ? 2.0f : 1.0f;
  const float threshold = factor * CharSize{*width, *height}.Gap();
  return std::ranges::none_of(Gaps(columns),
                              [&](const RangeGap& gap) { return gap.Padded(*width) > threshold; });
}

bool HasColumnChangeAroundEmptyCell(const Area& whole, const Area& cell) {
  constexpr int kLeastHeight = 3;  // pixels
  const CJXQDFLR_IntRange rows = whole.Span(Axis::Y), columns = whole.Span(Axis::X),
                          cell_rows = cell.Span(Axis::Y), cell_columns = cell.Span(Axis::X);
  // The cell must touch the left or right side of the whole, but neither its top nor its foot.
  if (cell_rows.begin == rows.begin || cell_rows.end == rows.end ||
      (cell_columns.begin != columns.begin && cell_columns.end != columns.end) || !cell.IsEmpty() ||
      whole.Lines(kRowLines).size() < 4 || cell_rows.begin - rows.begin < kLeastHeight ||
      rows.end - cell_rows.end < kLeastHeight) {
    return false;
  }
  const std::vector<int> above = whole.Part(Axis::Y, {rows.begin, cell_rows.begin}).Lines(kColumnLines),
                         below = whole.Part(Axis::Y, {cell_rows.end, rows.end}).Lines(kColumnLines);
  // Two lines are just the sides. If one part has only these and the other has more, the columns
  // change; if both have only these, they do not.
  if (above.size() == 2 && below.size() >= 2) return below.size() > 2;
  if (above.size() > 2 && below.size() == 2) return true;
  return std::ranges::any_of(above, [&](int line) {
    return line != columns.begin && line != columns.end && !std::ranges::binary_search(below, line);
  });
}

}  // namespace layout
