/*
 * Keeps, for each pixel line where shaded areas begin or end, their count and the sum of their
 * page coordinates, so that a pixel line can be turned back into a mean place on the page.
 * TallyFillEdges rebuilds this table from the marks of the region, or from the grounds behind the
 * section when the marks give nothing. PixelLineCoordinate only reads the table, so it knows
 * nothing before a tally.
 */
#include "layout/generators/tables/fill/shading/fill_edges.h"

#include "layout/elements/element_access.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

void TallyEdges(Fill& fill, const CJXQDFLR_Rect& page, const PixelRect& pixels) {
  const auto add = [&](Axis axis, int line, float place, bool begins) {
    FillEdgeStat& edge = fill.fill_edges[axis][line];
    (begins ? edge.begins : edge.ends) = true;
    ++edge.count;
    edge.sum += place;
  };
  add(kColumnLines, pixels.x, page.left, true);
  add(kColumnLines, pixels.Columns().end, page.right, false);
  add(kRowLines, pixels.y, page.top, true);
  add(kRowLines, pixels.Rows().end, page.bottom, false);
}

bool IsShading(const CJXQDFLR_ContentElement& element) {
  constexpr int kMaxCurves = 4;
  constexpr Argb kWhite = 0x00FFFFFF;
  const CJXQDFLR_PathElement* const path = AsPathElement(&element);
  if (!path || !path->IsFilledPath() || path->GetPartCounts().curved > kMaxCurves || !path->link())
    return false;
  const std::optional<Argb> color = GetPathFillColor(*path->link());
  // The top byte is masked out, so 0xFFFFFFFF and 0x00FFFFFF are both white and neither counts as
  // shading.
  return color && (*color & kWhite) != kWhite;
}

}  // namespace

void TallyFillEdges(Fill& fill) {
  const TableRegion& region = fill.region();
  const float half_pixel = fill.lines.region_pixel() / 2;
  fill.fill_edges = {};
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    if (!IsShading(*entry.element)) continue;
    for (const ElementMark& mark : entry.marks) {
      const auto& [page, pixels] = mark.place;
      // One pixel of thickness is not enough to be a stroke: an area 0.8 pixels thick on the page
      // still has its edges counted.
      const bool is_stroke = (pixels.width == 1 || pixels.height == 1) && page.ShortSide() < half_pixel;
      if (!is_stroke) TallyEdges(fill, page, pixels);
    }
  }
  if (!fill.fill_edges.x.empty() || !fill.fill_edges.y.empty()) return;
  for (const CJXQDFLR_ContentElement* const ground : FindOverlappingBackgroundContent(region.section())) {
    const CJXQDFLR_Rect page = BoxOf(*ground);
    if (const std::optional<PixelRect> pixels = region.PixelBox(page)) TallyEdges(fill, page, *pixels);
  }
}

std::optional<float> PixelLineCoordinate(const Fill& fill, Axis axis, int line) {
  const auto edge = fill.fill_edges[axis].find(line);
  return edge == fill.fill_edges[axis].end() ? std::nullopt : std::optional(edge->second.Mean());
}

ElementList FindOverlappingBackgroundContent(const CJXQDFLR_StructureElement& section) {
  constexpr float kLeastRatio = 0.9f, kMargin = 6;
  const CJXQDFLR_StructureElement* const owner = section.GetOwner();
  if (!owner || owner->IsLeaf()) return {};
  const CJXQDFLR_Rect box = BoxOf(section);
  // A long side of 200 asks for 0.97, one of 40 for 0.9, as 1 - 6 / 40 would be only 0.85.
  const float ratio = std::max(kLeastRatio, 1 - kMargin / box.LongSide());
  for (const CJXQDFLR_StructureElement* const sibling : Children(*owner)) {
    if (sibling == &section || !HasCode(*sibling, attr::kPlacement, Placement::kBackground) ||
        !BoxOf(*sibling).NearlyContains(box, ratio)) {
      continue;
    }
    // A ground without content is passed over, and the search goes on with the next sibling.
    if (ElementList ground = GetContentElementsDeep(*sibling); !ground.empty()) return ground;
  }
  return {};
}

}  // namespace layout
