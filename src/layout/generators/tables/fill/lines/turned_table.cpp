// A table whose text runs up the page: a pass of line_passes.h.

#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/measure/content_boxes.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/separator_placement.h"
#include "layout/generators/tables/fill/table_layout.h"

namespace layout {
namespace {

constexpr std::string_view kTurnedText = "a gap between turned texts";

// The list merges what overlaps, so the gaps in it are stretches of the box that none of the texts
// covers along the axis.
CJXQDFLR_RangeList ExtentsIn(const Fill& fill, ElementSpan texts, const CJXQDFLR_Rect& box, Axis axis) {
  CJXQDFLR_RangeList extents;
  CollectExtentsInRect(fill.lines, texts, box, axis, extents);
  return extents;
}

// Gathers the borders of the rows and the gaps between texts inside them, then compares how the
// strips between these edges divide from left to right. The lines are proposed together or not at
// all.
void ProposeRowsBetweenTexts(Fill& fill, ElementSpan texts, const Area& table) {
  const std::vector<Area> rows = table.Rows();
  const std::vector<int>& columns = table.Lines(kColumnLines);
  if (columns.size() < 2 || rows.empty()) return;
  const Area inner = columns.size() > 2 ? table.Part(Axis::X, {columns[1], columns.back()}) : table;
  const std::optional<CJXQDFLR_Rect> inner_page = inner.PageBox();
  // Three rows need four row lines in the compared part as well.
  if (inner.Lines(kRowLines).size() != rows.size() + 1 || !inner_page) return;

  std::vector<float> edges;  // of all rows, from the foot of the table
  // Going from the last row up makes the edges rise in page units, so edges[i - 1] is the bottom
  // of a strip and edges[i] its top.
  for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
    const std::optional<CJXQDFLR_Rect> page = row->PageBox();
    if (!page) return;
    if (edges.empty()) edges.push_back(page->bottom);
    const CJXQDFLR_RangeList lines = ExtentsIn(fill, texts, *page, Axis::Y);
    for (const RangeGap& gap : Gaps(lines)) {
      if (gap.Width() < fill.lines.section_pixel()) continue;
      if (const auto edge = AddSeparatorBetweenBands(fill, *page, table.Span(Axis::X), gap.before, gap.after,
                                                     edges, /*check=*/false)) {
        edges.push_back(*edge);
      }
    }
    edges.push_back(page->top);
  }
  // One row without a usable gap gives two edges, its bottom and top, and nothing to divide.
  if (edges.size() < 3) return;
  std::vector<CJXQDFLR_RangeList> divisions;
  for (size_t i = 1; i < edges.size(); ++i) {
    divisions.push_back(
        ExtentsIn(fill, texts, {inner_page->left, inner_page->right, edges[i - 1], edges[i]}, Axis::X));
  }
  if (!NeighboursDivideAlike(divisions)) return;
  // The first and last edge bound the table and are left out. Borders between existing rows are
  // proposed along with the new ones.
  for (size_t i = 1; i + 1 < edges.size(); ++i)
    Propose(fill, kRowLines, edges[i], table.Span(Axis::X), kTurnedText);
  CommitSeparators(fill);
}

void ProposeColumnsBetweenTexts(Fill& fill, ElementSpan texts, const Area& table) {
  const std::vector<int> rows = table.Lines(kRowLines);
  if (rows.size() < 2) return;
  for (const Area& column : table.Columns()) {
    if (column.Lines(kRowLines).size() != rows.size()) return;
    std::vector<CJXQDFLR_RangeList> divisions;
    for (const Area& cell : column.Rows()) {
      const std::optional<CJXQDFLR_Rect> page = cell.PageBox();
      // Stopping here leaves fewer divisions than there are rows, so the count below fails and
      // this column is passed over. Four row lines call for three divisions.
      if (cell.Lines(kColumnLines).size() != 2 || !page) break;
      divisions.push_back(ExtentsIn(fill, texts, *page, Axis::X));
    }
    if (divisions.size() + 1 != rows.size() || !NeighboursDivideAlike(divisions)) continue;
    // A gap in the union is clear in each row of the column; text in a single row is enough to
    // close it.
    const CJXQDFLR_RangeList all = UnionOf(divisions);
    for (const RangeGap& gap : Gaps(all))
      Propose(fill, kColumnLines, gap.range.Center(), table.Span(Axis::Y), kTurnedText);
  }
  CommitSeparators(fill);
}

}  // namespace

void BuildSeparatorsFromTextGaps(Fill& fill, const Area& table) {
  const ElementList texts = CollectElementsInRect(fill.region(), table.box(), /*only_text=*/true);
  if (texts.empty()) return;
  // Row lines are committed before the column pass asks the table for its rows.
  ProposeRowsBetweenTexts(fill, texts, table);
  ProposeColumnsBetweenTexts(fill, texts, table);
}

}  // namespace layout
