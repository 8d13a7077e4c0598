/*
 * Decides whether the graphics in a section of text make it a drawing or a table. The checks do
 * not depend on each other and leave the content as it is. IsTextCoveredByFrame() works with boxes
 * and painting order; the others draw elements into a small bitmap and look at its regions, two of
 * them on a grid finer than the section's. HasTableLikeGraphic() goes furthest: it turns a
 * promising region back into its elements and lets FormsTable() judge them.
 */
#include "layout/generators/text/drawing_checks.h"

#include <map>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/section_layers.h"
#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/path_element.h"
#include "layout/elements/scans/ruled_edges.h"
#include "layout/elements/scans/ruled_table.h"
#include "layout/generators/text/text_thumbnail.h"

namespace layout {
namespace {

bool IsDrawnPath(const CJXQDFLR_ContentElement* element) {
  // Rules are left out, since underlines and separators are part of ordinary text.
  return element->IsPath() && !PathElementIsRuleWithin(*element, /*strict=*/true);
}

constexpr bool ShowsTwoAreas(Argb pixel) { return (pixel & 0x8000) != 0; }  // one over the other
constexpr bool ShowsText(Argb pixel) { return (pixel & kTextChannel) != 0; }

// Fine enough to tell the rulings of a table apart, unless the section is large.
CJXQDFLR_PixelGrid FinerGrid(const CJXQDFLR_PixelGrid& grid) {
  constexpr float kFiner = 2.5f, kCoarser = 2;
  constexpr int kMaxCells = 10'000;
  CJXQDFLR_PixelGrid finer{grid.rect, grid.cell / kFiner};
  const auto cells = [&](float length) { return static_cast<int64_t>(length / finer.cell); };
  // At a cell of 10, a section of 500 by 300 has 125 by 75 finer cells, or 9375, and keeps them;
  // 600 by 400 has 15000 and falls back to cells of 5. This is no cap: a still larger section gets
  // more cells.
  if (cells(grid.rect.Height()) * cells(grid.rect.Width()) > kMaxCells) finer.cell = grid.cell / kCoarser;
  return finer;
}

constexpr int kLeastPixels = 5;  // of a region that is worth a look

// ---- Grids

// All that is drawn comes in fours, as the sides of boxes do.
bool IsBoxOutlineGroups(ElementSpan elements) {
  std::map<int, ElementList> by_object;
  for (CJXQDFLR_ContentElement* element : elements)
    by_object[element->GetPageObjectIndex()].push_back(element);
  // Only the first element of each object is asked about curves. An empty list would pass, so the
  // caller has to make sure that there are elements.
  return std::ranges::all_of(by_object, [](const auto& object) {
    const CJXQDFLR_PathElement* const first = AsPathElement(object.second.front());
    return object.second.size() % 4 == 0 && first && first->GetPartCounts().curved == 0;
  });
}

// `rulings` is a picture of the elements alone, and `cell` the size of a pixel in that of the section.
bool FormsTable(const KeyBitmap& rulings, ElementSpan elements, float cell, Edition edition) {
  constexpr int kLeastSide = 5, kLargeBox = 50;  // pixels
  constexpr float kThickerThanText = 1.39f;
  const int width = rulings.width(), height = rulings.height();
  const bool is_boxes = IsBoxOutlineGroups(elements);
  const auto is_small_box_side = [&](int length) {
    return is_boxes && length >= kLeastSide && length < kLargeBox;
  };
  const auto has_inside = [&](Axis axis) { return rulings.Any<IsPaintedPixel>(rulings.Line(axis, 1)); };
  const auto closes_at_edges = [&] { return IsBorderMostlyRuled(rulings, /*skip_dark_border=*/false); };
  const auto is_thicker_than_text = [&] { return BoxOf(elements).ShortSide() >= kThickerThanText * cell; };

  const bool is_box_or_grid = width >= kLeastSide && height >= kLeastSide &&
                              (is_boxes || BitmapShowsGrid(rulings, /*lenient=*/false, edition));
  // Fewer than four elements cannot be box outlines, so here only BitmapShowsGrid() can still lead
  // to a yes.
  if (width <= 1 || height <= 1 || elements.size() < 4) return is_box_or_grid;
  // Thin rows and columns of boxes.
  if (width == 2 && !is_small_box_side(height)) return false;
  // A box or grid needs five pixels both ways, so for a height of 2 or 3 these returns say no.
  if (height == 2 && !is_small_box_side(width)) return is_box_or_grid;
  if (height == 3 && !has_inside(Axis::X)) return is_box_or_grid;
  if (width == 3 && !has_inside(Axis::Y)) return false;
  const bool is_large = width >= kLeastSide && height >= kLeastSide;
  // A strip of boxes 2 by 20 pixels gets this far. It is not large, so at a cell of 10 its shorter
  // side must reach 13.9, and its edges must be ruled.
  return ((is_large || is_thicker_than_text()) && closes_at_edges()) || is_box_or_grid;
}

LayerRef LayerOfRegion(const KeyBitmap& picture, const PixelRegion& region) {
  std::vector<PixelPoint> pixels;
  pixels.reserve(region.count);
  for (const PixelRect& run : region.runs) {
    for (int x = run.x; x < run.Columns().end; ++x) pixels.push_back({x, run.y});
  }
  return CJXQDFLR_SectRecipeLayerRef::CreateFromBitmap(picture, pixels, region.box);
}

}  // namespace

bool HasConnectedRotatedLabels(const SectionContent& content, const CJXQDFLR_PixelGrid& grid) {
  constexpr size_t kFewAngles = 5;
  constexpr int kFewTextPixels = 5;
  if (content.by_angle.size() < kFewAngles) return false;
  ElementList drawing;
  std::ranges::copy_if(content.others, std::back_inserter(drawing), IsDrawnPath);
  if (drawing.empty()) return false;
  // The labels are drawn together with the paths, so that the bitmap can show where one lies over
  // the other.
  for (const auto& [angle, labels] : content.by_angle)
    drawing.insert(drawing.end(), labels.begin(), labels.end());

  const TrimmedBitmap bitmap = RenderElementsToTrimmedBitmap(grid, drawing);
  if (!bitmap) return false;
  const KeyBitmap picture = *bitmap.bitmap;
  return std::ranges::any_of(picture.Regions<ShowsTwoAreas>(), [&](const PixelRegion& region) {
    // Counted for each region by itself, so that scattered touches do not add up; six text pixels
    // are enough.
    int text = 0;
    for (const PixelRect& run : region.runs) text += picture.Count<ShowsText>(run);
    return text > kFewTextPixels;
  });
}

bool IsTextCoveredByFrame(const SectionContent& content) {
  constexpr float kMostOfText = 0.7f, kMarginShare = 0.1f, kLeastMargin = 2.5f;
  const CJXQDFLR_Rect text = BoxOf(content.text);
  for (const CJXQDFLR_ContentElement* path : content.others) {
    const CJXQDFLR_Rect frame = BoxOf(*path);
    const CJXQDFLR_Rect common = frame.Intersection(text);
    // The share is that of the box around all text, so a path over one small label in a large
    // section does not count.
    if (common.IsInvalid() || common.Area() < kMostOfText * text.Area() || !IsDrawnPath(path)) continue;
    const auto is_covered = [&](const CJXQDFLR_ContentElement* element) {
      const CJXQDFLR_Rect box = BoxOf(*element), covered = box.Intersection(frame);
      // A path painted before the element lies behind it. Without an overlap, the differences
      // below would mean nothing.
      if (path->GetPageObjectIndex() < element->GetPageObjectIndex() || !box.Intersects(frame)) return false;
      // A text box 100 wide and 10 high may stick out by 10 at either side, and by 2.5 above and
      // below.
      const float across = std::max(kMarginShare * box.Width(), kLeastMargin);
      const float up = std::max(kMarginShare * box.Height(), kLeastMargin);
      return covered.left - box.left <= across && box.right - covered.right <= across &&
             box.top - covered.top <= up && covered.bottom - box.bottom <= up &&
             !path->LetsContentShowThroughIn(box);
    };
    if (std::ranges::any_of(content.text, is_covered)) return true;
  }
  return false;
}

bool HasDominantGraphic(const SectionContent& content, const CJXQDFLR_PixelGrid& grid) {
  constexpr int kLong = 50, kShort = 20;  // pixels
  constexpr double kAboutHalf = 0.48f;
  const TrimmedBitmap bitmap = RenderBorderThumbnail(FinerGrid(grid), content.others);
  if (!bitmap) return false;
  const KeyBitmap picture = *bitmap.bitmap;
  return std::ranges::any_of(picture.Regions<IsRulePixel>(), [&](const PixelRegion& region) {
    const PixelRect& box = region.box;
    // In a picture of 100 by 80, a region of 60 by 70 passes, as 4200 is more than 48 percent of
    // 8000, which is 3840.
    return region.count >= kLeastPixels && std::max(box.width, box.height) >= kLong &&
           std::min(box.width, box.height) >= kShort &&
           (box == picture.Bounds() ||
            static_cast<double>(box.Area()) > kAboutHalf * static_cast<double>(picture.Bounds().Area()));
  });
}

bool HasTableLikeGraphic(const SectionContent& content, const CJXQDFLR_PixelGrid& grid) {
  constexpr int kLargeFrame = 50;  // pixels
  constexpr float kLeastShare = 0.2f;
  if (content.others.empty()) return false;
  BorderThumbnail thumbnail(FinerGrid(grid));
  const TrimmedBitmap bitmap = thumbnail.RenderTrimmed(content.others);
  if (!bitmap) return false;
  const KeyBitmap picture = *bitmap.bitmap;
  const float cell = thumbnail.params().grid.cell, least_area = kLeastShare * grid.rect.Area();

  ElementList left = content.others;
  for (const PixelRegion& region : picture.Regions<IsRulePixel>()) {
    const PixelRect& box = region.box;
    if (region.count < kLeastPixels) continue;
    if (box == picture.Bounds() && std::min(box.width, box.height) >= kLargeFrame) return true;
    // Its elements reach at most half a pixel beyond it.
    if (static_cast<float>(box.width + 1) * static_cast<float>(box.height + 1) * cell * cell < least_area)
      continue;
    const LayerRef layer = LayerOfRegion(picture, region);
    if (!layer) continue;
    const ElementList members = thumbnail.SplitByLayer(*layer, left);
    // The pixels gave only an upper bound, so the share is tested again on the real boxes.
    if (members.empty() || BoxOf(members).Area() < least_area) continue;
    if (FormsTable(layer->picture(), members, grid.cell, members.front()->GetRecognizeContext().edition()))
      return true;
  }
  return false;
}

}  // namespace layout
