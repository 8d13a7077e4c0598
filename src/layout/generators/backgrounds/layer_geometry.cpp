/*
 * Measures how elements fill an area: it lays a pixel grid over a box, looks for gaps in the
 * elements' projections on each axis, weighs areas, and sorts elements into text and graphics. The
 * functions share no state. In the run search the grid feeds the ink measurement, and the gap test
 * rejects runs that fall into blocks.
 */
#include "layout/generators/backgrounds/layer_geometry.h"

#include <algorithm>
#include <cmath>

#include "layout/elements/layers/thumbnail_profile.h"
#include "layout/elements/scans/element_grids.h"

namespace layout {

std::optional<CJXQDFLR_PixelGrid> MakeThumbnailGrid(const CJXQDFLR_Rect& box, float cell) {
  constexpr double kFewestCells = 200, kMostCells = 1000;
  constexpr float kCellsAlongLongSide = 35;
  if (!box.HasArea()) return std::nullopt;
  if (cell > kEpsilon) {
    // A cell that gives too few cells is halved once: a box of 100 by 50 with cell 10 has 10 * 5 =
    // 50 cells, with cell 5 it has 20 * 10 = 200, which is enough. If neither count fits, the long
    // side decides below.
    for (const double finer : {1.0, 2.0}) {
      const double cells = std::trunc(finer * box.Width() / cell) * std::trunc(finer * box.Height() / cell);
      if (kFewestCells <= cells && cells <= kMostCells) {
        return CJXQDFLR_PixelGrid{box, cell / static_cast<float>(finer)};
      }
    }
  }
  return CJXQDFLR_PixelGrid{box, std::max(box.LongSide() / kCellsAlongLongSide, 1.0f)};
}

bool HasFewWideGaps(ElementSpan elements, float cell) {
  constexpr float kLeastCell = 2, kWideGap = 0.25f;  // of a cell
  constexpr int kMaxGaps = 3;
  if (elements.size() < 2) return false;
  // Cells under 2 count as 2, so a gap must exceed at least 0.5; with a cell of 10 it must exceed
  // 2.5.
  const float wide = kWideGap * std::max(cell, kLeastCell);
  return std::ranges::any_of(base::kAxes, [&](Axis axis) {
    const CJXQDFLR_RangeList covered = ProjectBoxes(elements, axis);
    int gaps = 0;
    for (int i = 0; i < covered.GapCount(); ++i) gaps += covered.GapAt(i).Length() > wide;
    return gaps >= 1 && gaps <= kMaxGaps;
  });
}

bool IsMostlyGridMarked(ElementSpan elements, float cell) {
  constexpr double kMostOfArea = 0.75;
  CJXQDFLR_ThumbnailColourProfile profile;
  if (elements.empty() || !ElementsRenderAsTable(elements, cell, &profile)) return false;
  float all = 0, marked = 0;
  for (const CJXQDFLR_ContentElement* element : elements) all += BoxOf(*element).Area();
  for (const CJXQDFLR_ThumbnailColourRecord& record : profile.records) {
    if (record.segment_source != SegmentSource::kNone) marked += BoxOf(*record.element).Area();
  }
  // The first test keeps elements without area from passing as 0 >= 0.
  return all >= kEpsilon && marked >= kMostOfArea * all;
}

bool HasElementInGap(const PerAxis<CJXQDFLR_RangeList>& covered, const CJXQDFLR_Rect& box,
                     ElementSpan elements) {
  if (!box.HasArea()) return false;
  return std::ranges::any_of(elements, [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect own = BoxOf(*element);
    // The element must meet the box, but its gap is sought in `covered`, and one axis is enough.
    return own.Intersects(box) && std::ranges::any_of(base::kAxes, [&](Axis axis) {
             return covered[axis].FindContainingGap(Along(own, axis)) >= 0;
           });
  });
}

void SplitTextAndGraphics(ElementSpan elements, ElementList& text, ElementList& graphics) {
  for (CJXQDFLR_ContentElement* element : elements) (element->IsText() ? text : graphics).push_back(element);
}

}  // namespace layout
