// The edges of shaded columns become lines: a pass of line_passes.h.

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/shading/fill_boxes.h"
#include "layout/generators/tables/fill/shading/shading_mask.h"

namespace layout {
namespace {

// Shaded cells of one column, from the top, as one box, if they reach over nearly all of the table.
std::optional<FillBoxes> JoinShadedColumn(FillBoxes cells, int least_height) {
  constexpr float kTouching = 2;  // on the page
  SortBoxesByTop(cells);
  // There is at least one cell here, because FindShadedColumns makes a group only together with
  // its first box.
  PixelRect column = cells.pixels.front();
  CJXQDFLR_Rect page = cells.page.front();
  for (size_t i = 1; i < cells.pixels.size(); ++i) {
    const float gap = page.bottom - cells.page[i].top;
    // In pixels the cells may overlap or leave one row between them. On the page, where y grows
    // upwards, the space from the bottom of one to the top of the next must lie between 0 and 2.
    // One cell that fails drops the whole column.
    if (cells.pixels[i].y - column.Rows().end > 1 || !(gap > 0 && gap < kTouching)) return std::nullopt;
    column.Union(cells.pixels[i]);
    page.Union(cells.page[i]);
  }
  return column.height > least_height ? std::optional(FillBoxes{{column}, {page}}) : std::nullopt;
}

FillBoxes FindShadedColumns(const FillBoxes& boxes, int least_height) {
  std::vector<std::pair<CJXQDFLR_IntRange, FillBoxes>> columns;  // in the order of their first boxes
  // Gives the place in `columns` for a span. Only boxes with the very same pixel columns are
  // joined: 10 to 50 and 10 to 51 make two groups.
  SpanTable<size_t> index;
  for (size_t i = 0; i < boxes.pixels.size(); ++i) {
    const auto [column, is_new] = index.emplace(boxes.pixels[i].Columns(), columns.size());
    if (is_new) columns.push_back({column->first, {}});
    columns[column->second].second.pixels.push_back(boxes.pixels[i]);
    columns[column->second].second.page.push_back(boxes.page[i]);
  }
  FillBoxes found;
  for (auto& [span, cells] : columns) {
    const std::optional<FillBoxes> column = JoinShadedColumn(std::move(cells), least_height);
    if (!column) continue;
    found.pixels.push_back(column->pixels.front());
    found.page.push_back(column->page.front());
  }
  return found;
}

// From the line above the shading to the one below it.
CJXQDFLR_IntRange RowsAround(const std::vector<int>& rows, const PixelRect& box) {
  // Shading that starts at or above the first line, or ends at or below the last, keeps that line
  // as its limit. Otherwise a strip two pixels high at the edge is looked up, and the edge itself
  // serves when no lines enclose it.
  CJXQDFLR_IntRange reach{rows.front(), rows.back()};
  if (rows.front() < box.y) {
    const auto above = FindEnclosingPositions(rows, kRowLines, {box.x, box.y, box.width, 2});
    reach.begin = above ? above->begin : box.y;
  }
  if (rows.back() > box.Rows().end) {
    const auto below = FindEnclosingPositions(rows, kRowLines, {box.x, box.Rows().end - 1, box.width, 2});
    reach.end = below ? below->end : box.Rows().end;
  }
  return reach;
}

}  // namespace

void CompleteColumnBandRulings(Fill& fill) {
  constexpr float kMost = 0.8f, kSome = 0.2f, kNearlyAll = 0.9f;
  constexpr size_t kManyColumns = 5;
  constexpr std::string_view kRule = "the edge of a shaded column of cells";
  const TableRegion& region = fill.region();
  const CJXQDFLR_BorderInfoData& lines = fill.lines;
  // These are references into the fill, so what AddColumn changes there is seen by the tests for
  // the next box.
  const std::vector<int>&rows = lines.Separators(kRowLines), &columns = lines.Separators(kColumnLines);
  if (rows.empty() || columns.empty() || columns.size() >= kManyColumns) return;

  const auto width = static_cast<float>(region.width());
  const LineSample sample = CountPixelsOnThreeLines(region.picture(), kRowLines);
  // With a width of 500 the sample must have 3 to 400 painted pixels and at least 100 blank ones,
  // so a picture painted nearly all across is left alone.
  if (sample.painted < 3 || sample.painted > static_cast<int>(kMost * width) ||
      sample.blank < static_cast<int>(kSome * width)) {
    return;
  }
  // Where no row could be shaded, only rectangles count.
  if (!fill.path_boxes) fill.path_boxes = MergeFillElementRects(region, /*only_boxes=*/true);
  const FillBoxes shaded =
      FindShadedColumns(*fill.path_boxes, static_cast<int>(kNearlyAll * static_cast<float>(region.height())));
  const auto is_free = [&](int begin, int end, CJXQDFLR_IntRange reach) {
    const PixelRect strip{begin, reach.begin, end - begin, reach.Length()};
    // A strip without width, as when the shading starts right at the outer line, counts as free
    // and is not looked up.
    return strip.IsEmpty() || PaintedAt(fill, strip).IsEmpty();
  };
  for (size_t i = 0; i < shaded.pixels.size(); ++i) {
    const PixelRect& box = shaded.pixels[i];
    if (!IsRectMostlyLight(region.picture(), box, Axis::Y)) continue;
    const CJXQDFLR_IntRange reach = RowsAround(rows, box);
    const int right = box.Columns().end;
    // The outer column line already bounds the first shaded column if nothing is painted between
    // them, and a second line would cut off an empty column.
    const bool at_left = i == 0 && is_free(columns.front(), box.x, reach);
    if (!at_left && !lines.HasLineNear(kColumnLines, box.x))
      AddColumn(fill, box.x, shaded.page[i].left, reach, kRule);
    // The same holds for the last one at its right. Shading that runs to the end of the picture
    // gets no line either, since `right` is then the width, one past the last pixel column.
    const bool at_right = i + 1 == shaded.pixels.size() && is_free(right, columns.back(), reach);
    if (!at_right && right < region.width() && !lines.HasLineNear(kColumnLines, right))
      AddColumn(fill, right, shaded.page[i].right, reach, kRule);
  }
}

}  // namespace layout
