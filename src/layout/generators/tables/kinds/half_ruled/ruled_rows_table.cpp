/*
 * Recognises a table of ruled rows among the elements of an attempt, and treats it by what else is
 * there. FindStackedParts sorts the elements into above, inside and below, and each entry point
 * starts from it. A table that stands alone can have its open top or bottom closed with a rule in
 * an enlarged picture; one with content above or below is split off by RuledRowsCut. For the same
 * elements only one of the two applies.
 */
#include "layout/generators/tables/kinds/half_ruled/ruled_rows_table.h"

#include "layout/elements/scans/ruled_edges.h"
#include "layout/elements/scans/ruled_rows.h"
#include "layout/generators/layer_plan.h"

namespace layout {
namespace {

// Where the table is, and what lies above it, in it, and below.
struct StackedParts {
  RuledRows rows;
  ElementList above, inside, below;

  bool HasOnlyTable() const { return above.empty() && below.empty(); }
};

// Nothing when something stands beside the table, or reaches into it.
std::optional<StackedParts> FindStackedParts(const Attempt& attempt) {
  constexpr float kTolerance = 2;  // points
  const std::optional<RuledRows> rows = FindRuledRows(attempt.elements());
  if (!rows) return std::nullopt;
  StackedParts parts{*rows, {}, {}, {}};
  const CJXQDFLR_Rect around = rows->box.Inflated(kTolerance, kTolerance);
  for (CJXQDFLR_ContentElement* element : attempt.elements()) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    // Tested first, so that what sticks out of the table by up to two points still counts as
    // inside.
    if (around.Contains(box)) {
      parts.inside.push_back(element);
    } else if (box.bottom > rows->box.top - kTolerance) {
      // The y axis points up. With the table's top at 700, an element whose bottom is above 698
      // belongs here.
      parts.above.push_back(element);
    } else if (box.top < rows->box.bottom + kTolerance) {
      parts.below.push_back(element);
    } else {
      // One element beside the table, or across its border, ends the whole search.
      return std::nullopt;
    }
  }
  return parts;
}

// Between text and the rule that closes its row a row of pixels stays blank. Column lines reach the rule.
int RoomForRule(const KeyBitmap& picture, int edge) {
  // If rulings already reach the edge, the new rule joins them directly; otherwise a blank row is
  // left between.
  return picture.Any<IsRulePixel>(picture.Line(Axis::X, edge)) ? 1 : 2;
}

}  // namespace

bool IsRuledRowsTable(const Attempt& attempt) {
  const std::optional<StackedParts> parts = FindStackedParts(attempt);
  return parts && parts->HasOnlyTable();
}

bool CloseOpenRows(TableRegion& region) {
  const KeyBitmap picture = region.picture();
  const std::optional<StackedParts> parts = FindStackedParts(region.attempt);
  if (!parts || !parts->HasOnlyTable()) return false;
  // From here on the answer is true even when nothing is changed, for it tells that this is such a
  // table.
  if (FindRuledOppositeEdges(picture, /*lenient=*/false)) return true;
  const int above = parts->rows.is_open_above ? RoomForRule(picture, 0) : 0,
            below = parts->rows.is_open_below ? RoomForRule(picture, picture.height() - 1) : 0;
  // With 100 rows, 2 above and 1 below, the new picture has 103: the old row 0 moves to 2, and the
  // rules are at 0 and 102.
  LayerBitmap closed = CreateLayerBitmap(picture.width(), picture.height() + above + below);
  if (!closed) return true;
  const KeyBitmap larger = *closed;
  larger.Paste(picture, {0, above});
  if (above > 0) MarkRectRuling(larger, larger.Line(Axis::X, 0));
  if (below > 0) MarkRectRuling(larger, larger.Line(Axis::X, larger.height() - 1));

  CJXQDFLR_PixelGrid grid = region.grid();
  // The rectangle grows by as many pixels as the picture, so the size of a pixel stays the same.
  grid.rect.top += static_cast<float>(above) * grid.cell;
  grid.rect.bottom -= static_cast<float>(below) * grid.cell;
  // Marks are held in pixels and must shift with the pasted picture.
  region.marks.Move({0, above});
  region.SetPicture(std::move(closed), grid, region.offset());
  return true;
}

bool RuledRowsCut::Run(Attempt& attempt) {
  const std::optional<StackedParts> parts = FindStackedParts(attempt);
  if (!parts || parts->HasOnlyTable()) return false;
  return SplitIntoStack(attempt, {parts->above, parts->inside, parts->below});
}

}  // namespace layout
