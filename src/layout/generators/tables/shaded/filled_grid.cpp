#include "layout/generators/tables/shaded/filled_grid.h"

#include "layout/generators/tables/cells/grid_cells.h"
#include "layout/generators/tables/grid/drawn_segments.h"
#include "layout/generators/tables/grid/grid_review.h"
#include "layout/generators/tables/grid/ruling_positions.h"

namespace layout {
namespace {

void FindLongRules(TableRegion& region, PerAxis<float> least_run) {
  const PerSide<int> insets = region.frame_insets;
  const auto least = [&](Axis axis) {
    const auto length = static_cast<float>(LineLength(region.picture(), axis));
    return least_run[axis] > 0 ? std::max(static_cast<int>(least_run[axis] * length), 1) : kShortestRuling;
  };
  region.rulings_extracted = false;
  ExtractRulingLines(region, {.least_run = {least(Axis::X), least(Axis::Y)}, .accept_single_lines = true});
  region.frame_insets = insets;
}

// A pixel may be half as high as a line of text, so the edges of the table are known better than those of its
// picture.
void AddBitmapEdgeRulings(TableRegion& region) {
  const KeyBitmap picture = region.picture();
  const CJXQDFLR_Rect& table = region.content_rect;
  for (const Axis axis : base::kAxes) {
    const CJXQDFLR_FloatRange across = Along(table, Other(axis));
    const int last = LastLine(picture, axis);
    // Rows are counted from the top.
    const float first_place = axis == Axis::X ? across.hi : across.lo,
                last_place = axis == Axis::X ? across.lo : across.hi;
    for (const auto& [line, place] : {std::pair{0, first_place}, std::pair{last, last_place}}) {
      region.rulings.MergeLineIntoAxisBucket(axis, RulingRecord(line, {0, LineLength(picture, axis)}, place),
                                             LineCount(picture, axis), /*sort_again=*/true);
    }
  }
}

// A title above a row of texts makes no table, nor does a row above a title: at least two rows have columns.
bool HasRowsWithColumns(const SegmentGrid& segments) {
  constexpr int kFewestRows = 2;
  int rows = 0;
  for (int row = 0; row + 1 < segments.rows(); ++row) {
    for (int column = 1; column + 1 < segments.columns(); ++column) {
      if (!segments.IsDrawn(Axis::Y, row, column)) continue;
      ++rows;
      break;
    }
  }
  return rows >= kFewestRows;
}

}  // namespace

bool BuildFilledGrid(TableRegion& region, const FillPlan& plan) {
  FindLongRules(region, plan.least_run);
  AddBitmapEdgeRulings(region);
  plan.fill(region);
  if (plan.review) ReviewRulingGrid(region, /*check_adjacency=*/false);
  MarkRulingLinesInBitmap(region);
  RebuildSegments(region);
  return std::min(region.rulings.rows().size(), region.rulings.columns().size()) >= plan.least_lines &&
         HasRowsWithColumns(region.segments) && BuildGridCells(region);
}

}  // namespace layout
