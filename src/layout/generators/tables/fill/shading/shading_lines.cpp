/*
 * Turns the shading of a table into lines where none are near. CollectFillBands has to run first:
 * it sorts the shaded areas into `fill_bands`, which the three Add functions read, and they add
 * nothing while it is empty. Two of them get row edges proposed from the bands and pass them
 * through AddProposedRows. The third goes through the shaded boxes one by one and can add column
 * lines as well.
 */
#include "layout/generators/tables/fill/shading/shading_lines.h"

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/shading/fill_boxes.h"
#include "layout/generators/tables/fill/shading/fill_edges.h"
#include "layout/generators/tables/fill/shading/shading_bands.h"

namespace layout {
namespace {

bool LiesWithinPixel(CJXQDFLR_IntRange a, CJXQDFLR_IntRange b) {
  return std::abs(a.begin - b.begin) <= 1 && std::abs(a.end - b.end) <= 1;
}

// Drops the shading of a row that is all shaded: it tells nothing about its cells.
void DropShadedRow(const Area& row, int least_cover, FillBandMap& bands) {
  const CJXQDFLR_IntRange rows = row.Span(Axis::Y), around{rows.begin - 1, rows.end + 1};
  std::vector<CJXQDFLR_IntRange> inside;
  CJXQDFLR_IntRangeSet covered;
  for (const auto& [band, runs] : bands) {
    // A band may be shifted by one pixel against the row: for a row 20–40, the bands 19–39 and
    // 21–41 belong to it, but 19–41 does not.
    const bool belongs = rows.Contains(band) ||
                         (band.begin == around.begin && band.end >= rows.begin && band.end < rows.end) ||
                         (band.end == around.end && band.begin >= rows.begin && band.begin < rows.end);
    if (!belongs) continue;
    inside.push_back(band);
    if (runs.TotalLength() >= least_cover) covered.Insert(band);
  }
  // The bands of nearly full width have to form a single stretch that matches the row to within a
  // pixel at both ends. Otherwise the shading marks only a part of the row and is kept.
  if (covered.Count() != 1 || !LiesWithinPixel(covered.At(0), rows) || !IsSingleColumnCell(row)) return;
  if (inside.size() == 2) {
    std::vector<Area> parts;
    for (const CJXQDFLR_IntRange& band : inside) parts.push_back(row.Part(Axis::Y, band));
    if (!DoCellRowsShareColumns(parts)) return;
  }
  // Narrower bands inside the row go as well, not just those that count as covering it. Erasing
  // waits until here because the loop above still walks the map.
  for (const CJXQDFLR_IntRange& band : inside) bands.erase(band);
}

void AddProposedRows(Fill& fill, const PixelRect& box, const std::set<int>& rows, std::string_view rule) {
  for (const int row : rows) {
    // Keeps lines off the edges of the box: with rows 0–100, only positions from 3 to 97 pass.
    if (row - box.y > 2 && box.Rows().end - row > 2 && !fill.lines.HasLineNear(kRowLines, row))
      AddRow(fill, row, PixelLineCoordinate(fill, kRowLines, row), box.Columns(), rule);
  }
}

}  // namespace

void CollectFillBands(Fill& fill, const Area& table) {
  constexpr float kNearlyAll = 0.95f;
  constexpr int kSlit = 2, kDoubleLine = 5;  // pixels
  fill.fill_bands = MergeRectsIntoSpanMap(fill.shaded_areas, table.box());
  // Slits are closed before anything is measured, so they count towards the cover that
  // DropShadedRow asks for. In a table 410 pixels wide that is 389 pixels.
  for (auto& band : fill.fill_bands) band.second.MergeCloserThan(kSlit);
  const int least_cover = static_cast<int>(kNearlyAll * static_cast<float>(fill.table_box.width));
  for (const Area& row : table.Rows()) {
    if (row.Height() > kDoubleLine) DropShadedRow(row, least_cover, fill.fill_bands);
  }
}

void AddWideFillRowRulings(Fill& fill, const Area& table) {
  const FillBandMap& bands = fill.fill_bands;
  const std::vector<int>& rows = table.Lines(kRowLines);
  if (bands.empty() || rows.size() < 2) return;
  AddProposedRows(fill, table.box(), CollectFillBandBoundaries(table.box(), rows, GetPathBoxes(fill), bands),
                  "a row shaded from side to side");
}

void AddHalfFillRowRulings(Fill& fill, const Area& table) {
  const FillBandMap& bands = fill.fill_bands;
  const std::vector<int>& rows = table.Lines(kRowLines);
  if (bands.empty() || rows.size() < 2) return;
  const std::vector<PixelRect>& fills = GetFillBoxes(fill).pixels;
  AddProposedRows(fill, table.box(), CollectMergedFillBandBoundaries(table.box(), rows, fills, bands),
                  "two shaded rows on each other");
}

void AddBoxFillRulings(Fill& fill, const Area& table) {
  constexpr int kLow = 6;  // pixels
  constexpr std::string_view kRule = "a shaded box with rows of its own";
  const FillBandMap& bands = fill.fill_bands;
  // A copy, so that each box is judged by the rulings there were at the start, even after lines
  // were added for an earlier box.
  const std::vector<int> rows = table.Lines(kRowLines);
  if (bands.empty() || rows.size() < 2) return;
  const CJXQDFLR_IntRange sides = table.Span(Axis::X);
  for (const PixelRect& box : GetFillBoxes(fill).pixels) {
    if (box.height < kLow || !LiesWithinPixel(box.Columns(), sides)) continue;
    const std::optional<FullWidthRows> found = ExtractFullWidthFillRows(rows, box, bands);
    if (!found || !found->lines.HasLength()) continue;
    // Gives up on the box if a row between the two rulings has other than two column lines, since
    // the columns found here are meant for undivided rows.
    const bool is_divided = std::ranges::any_of(table.Rows(), [&](const Area& row) {
      return found->lines.Contains(row.Span(Axis::Y)) && row.Lines(kColumnLines).size() != 2;
    });
    if (is_divided) continue;
    const auto add = [&](Axis axis, const CJXQDFLR_IntRangeSet& ranges, CJXQDFLR_IntRange span) {
      for (const CJXQDFLR_IntRange& range : ranges) {
        for (const int edge : {range.begin, range.end}) {
          if (!fill.lines.HasLineNear(axis, edge))
            AddLine(fill, axis, edge, PixelLineCoordinate(fill, axis, edge), span, kRule);
        }
      }
    };
    add(kRowLines, found->rows, sides);
    // Column lines run only from the ruling above to the ruling below, while the row lines reach
    // from side to side of the table.
    add(kColumnLines, found->columns, found->lines);
  }
}

}  // namespace layout
