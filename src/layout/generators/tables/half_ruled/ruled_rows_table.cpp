/*
 * Recognizes a section that is one table with rules between its rows, completes the rules in its
 * picture, or cuts the section around the table. Each entry point repeats the same search on the
 * attempt, and the number of parts decides: one part is the table itself, several call for a cut.
 * When rows are added, picture, grid and marks change together so that they keep describing the
 * same pixels.
 */
#include "layout/generators/tables/half_ruled/ruled_rows_table.h"

#include "layout/elements/scans/ruled_edges.h"
#include "layout/generators/layer_plan.h"
#include "layout/generators/tables/half_ruled/ruled_rows.h"

namespace layout {
namespace {

struct TableWithParts {
  RuledRows rows;
  StackedParts parts;
};

// Nothing when something stands beside the table, or reaches into it.
std::optional<TableWithParts> FindTable(const Attempt& attempt) {
  const std::optional<RuledRows> rows = FindRuledRows(attempt.elements());
  if (!rows) return std::nullopt;
  std::optional<StackedParts> parts = FindStackedParts(attempt.elements(), rows->box);
  if (!parts) return std::nullopt;
  return TableWithParts{*rows, std::move(*parts)};
}

// Between text and the rule that closes its row a row of pixels stays blank. Column lines reach the rule.
int RoomForRule(const KeyBitmap& picture, int edge) {
  // Without a rule pixel on the edge two rows are added, one blank and one for the rule; a column
  // line there leaves room for the rule alone.
  return picture.Any<IsRulePixel>(picture.Line(Axis::X, edge)) ? 1 : 2;
}

// Leads the rules of a grid on to its left edge, below the names of its rows.
void LeadRulesToNames(TableRegion& region, const RuledRows& rows) {
  constexpr float kAcross = 0.95f;
  const KeyBitmap picture = region.picture();
  const std::optional<PixelRect> grid =
      region.PixelBox({*rows.grid_left, rows.box.right, rows.box.bottom, rows.box.top});
  if (!grid) return;
  for (int y = 0; y < picture.height(); ++y) {
    const int drawn = CountOnLine<IsRulePixel>(picture, Axis::X, y);
    // Counted over the whole line but measured against the grid: at a grid width of 200, more than
    // 190 rule pixels are needed.
    if (static_cast<float>(drawn) <= kAcross * static_cast<float>(grid->width)) continue;
    MarkRectRuling(picture, picture.Line(Axis::X, y));
    region.painted.push_back(region.PageBox(picture.Line(Axis::X, y)));
  }
}

}  // namespace

bool IsRuledRowsTable(const Attempt& attempt) {
  const std::optional<TableWithParts> table = FindTable(attempt);
  return table && table->parts.IsOnePart();
}

bool CloseOpenRows(TableRegion& region) {
  const KeyBitmap picture = region.picture();
  const std::optional<TableWithParts> table = FindTable(region.attempt);
  if (!table || !table->parts.IsOnePart()) return false;
  if (table->rows.grid_left) LeadRulesToNames(region, table->rows);
  if (FindRuledOppositeEdges(picture, /*lenient=*/false)) return true;
  const int above = table->rows.is_open_above ? RoomForRule(picture, 0) : 0,
            below = table->rows.is_open_below ? RoomForRule(picture, picture.height() - 1) : 0;
  LayerBitmap closed = CreateLayerBitmap(picture.width(), picture.height() + above + below);
  // The answer stays true without the larger bitmap, since it tells what the section is, not
  // whether rules were drawn.
  if (!closed) return true;
  const KeyBitmap larger = *closed;
  larger.Paste(picture, {0, above});
  if (above > 0) MarkRectRuling(larger, larger.Line(Axis::X, 0));
  if (below > 0) MarkRectRuling(larger, larger.Line(Axis::X, larger.height() - 1));

  CJXQDFLR_PixelGrid grid = region.grid();
  // Page y grows upward and pixel rows downward: two rows added above raise the top by two cells
  // and move the marks down by two.
  grid.rect.top += static_cast<float>(above) * grid.cell;
  grid.rect.bottom -= static_cast<float>(below) * grid.cell;
  region.marks.Move({0, above});
  region.SetPicture(std::move(closed), grid, region.offset());
  return true;
}

bool RuledRowsCut::Run(Attempt& attempt) {
  const std::optional<TableWithParts> table = FindTable(attempt);
  return table && !table->parts.IsOnePart() && SplitIntoStack(attempt, table->parts);
}

}  // namespace layout
