// Collects the graphics that may be figures; ruled tables are left out.

#include <algorithm>

#include "layout/processors/detection/figures/figures.h"
#include "layout/processors/detection/figures/marks.h"

namespace layout {
namespace {

using Raster = CJXQDFLR_BaseAnalyzer;

// A table's frame with a margin of a twentieth, within the page.
CJXQDFLR_Rect GrownFrame(const CJXQDFLR_Rect& frame, const CJXQDFLR_Rect& page) {
  constexpr float kMargin = 0.05f;
  return frame.Inflated(kMargin * frame.Width(), kMargin * frame.Height()).Intersection(page);
}

// The text and the rules of a ruled table are no parts of a figure; other graphics in its cells may be.
bool BelongsToTable(const CJXQDFLR_ContentElement& element, std::span<const CJXQDFLR_Rect> frames) {
  const CJXQDFLR_Rect box = GetElementBox(element);
  const bool may_belong =
      element.IsText() || ((element.IsPath() || element.IsImage()) && (box.IsRuleLike() || box.IsDotLike()));
  return may_belong && std::ranges::any_of(frames, [&](const CJXQDFLR_Rect& frame) {
           return frame.NearlyContains(box, kNearlyAll);
         });
}

}  // namespace

ElementList CollectFigureCandidates(AnalysedPage& page) {
  Raster raster(page.elements);
  if (!raster.PrepareRaster()) return {};
  std::vector<CJXQDFLR_Rect> frames;
  for (const CJXQDFLR_Rect& frame : page.RuledFrames()) frames.push_back(GrownFrame(frame, page.box));

  ElementList texts, graphics;
  for (CJXQDFLR_ContentElement* element : page.elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (box.IsInvalid() || BelongsToTable(*element, frames)) continue;
    if (element->IsText()) {
      texts.push_back(element);
      raster.IncrementCellCounts(raster.CellsOf(box));
    } else if (element->IsPath() || element->IsImage() || element->IsShading()) {
      graphics.push_back(element);
      raster.MarkCells(raster.CellsOf(box));
    }
  }
  if (graphics.size() < 2) return graphics;
  raster.FillBlocks(std::max(3, std::max(raster.rows(), raster.columns()) / 10));
  const std::vector<CJXQDFLR_Rect> regions =
      raster.GetComponentBoxes(raster.FindConnectedComponents(raster.marks));
  if (regions.empty()) return {};
  for (CJXQDFLR_ContentElement* text : texts) {
    const CJXQDFLR_Rect box = BoxOf(*text);
    if (std::ranges::any_of(
            regions, [&](const CJXQDFLR_Rect& region) { return region.NearlyContains(box, kNearlyAll); })) {
      graphics.push_back(text);
    }
  }
  return graphics;
}

}  // namespace layout
