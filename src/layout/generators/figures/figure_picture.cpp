/*
 * Paints elements into a small bitmap and remembers which strokes each one left, so that regions
 * found in the picture lead back to elements. The constructor fills one flat list of strokes with
 * a running end per element, and the queries by index read their slice of it. From then on strokes
 * and regions count from the corner of the trimmed picture. Test the object first: one that is
 * false may hold no strokes to index.
 */
#include "layout/generators/figures/figure_picture.h"

#include <cmath>

#include "layout/elements/layers/thumbnail_color.h"

namespace layout {

void AdjustGridUnit(CJXQDFLR_PixelGrid& grid) {
  constexpr float kMostPixels = 175;  // along a side, when the section is square
  if (grid.cell <= kEpsilon) grid.cell = kDefaultFontSize;
  const float columns = grid.rect.Width() / grid.cell, rows = grid.rect.Height() / grid.cell;
  if (columns * rows > kMostPixels * kMostPixels) {
    // The limit is on the area: 350 by 350 cells grow by sqrt(2 * 2) = 2 to give 175 by 175, but
    // 700 by 100 end at about 463 by 66.
    grid.cell *= std::sqrt(columns / kMostPixels * (rows / kMostPixels));
  }
}

CJXQDFLR_PixelGrid FinerFigureGrid(CJXQDFLR_PixelGrid grid) {
  // Half the cell makes four times the pixels, so the limit applies again: 100 by 100 becomes 200
  // by 200, then 175 by 175.
  grid.cell *= 0.5f;
  AdjustGridUnit(grid);
  return grid;
}

FigurePicture::FigurePicture(const CJXQDFLR_PixelGrid& grid, ElementSpan elements, FigureLook look) {
  constexpr CJXQDFLR_ThumbnailOptions kBorders{
      .detail = true, .segment_analysis = true, .text_rules = true, .underline_only = true};
  const CJXQDFLR_ThumbnailColourOrigin color(
      grid, look == FigureLook::kForBorders ? kBorders : CJXQDFLR_ThumbnailOptions{});
  const PixelRect whole = color.params().bounds;
  if (elements.empty() || whole.IsEmpty()) return;

  for (CJXQDFLR_ContentElement* const& element : elements) {
    const std::vector<KeyStroke> strokes = color.Sketch({&element, 1});
    strokes_.insert(strokes_.end(), strokes.begin(), strokes.end());
    // Pushed even when the element paints nothing, or later indices would no longer match
    // `elements`.
    stroke_ends_.push_back(strokes_.size());
  }
  const PixelRect kept = TrimmedBox(whole, BoxAround(strokes_));
  bitmap_ = PaintStrokes(kept, strokes_);
  // Has to follow the painting, which takes the strokes in the same coordinates as `kept`.
  for (KeyStroke& stroke : strokes_) stroke.box = stroke.box.Moved({-kept.x, -kept.y});
}

std::span<const KeyStroke> FigurePicture::StrokesOf(size_t index) const {
  const size_t begin = index ? stroke_ends_[index - 1] : 0;
  return std::span(strokes_).subspan(begin, stroke_ends_[index] - begin);
}

std::vector<int> FigurePicture::FindRegionOfEach(std::span<const PixelRegion> regions, Argb channel) const {
  const PixelRect bounds = picture().Bounds();
  std::vector<int> region_at(bounds.Area(), -1);
  for (size_t region = 0; region < regions.size(); ++region) {
    for (const PixelRect& run : regions[region].runs) {
      std::fill_n(region_at.begin() + run.y * bounds.width + run.x, run.width, static_cast<int>(region));
    }
  }

  // All pixels of a stroke hang together, so one of them tells.
  const auto region_of = [&](const KeyStroke& stroke) {
    const PixelRect box = stroke.box.Intersection(bounds);
    return box.IsEmpty() || !(stroke.color & channel) ? -1 : region_at[box.y * bounds.width + box.x];
  };
  std::vector<int> found(stroke_ends_.size(), -1);
  for (size_t index = 0; index < found.size(); ++index) {
    const std::span<const KeyStroke> strokes = StrokesOf(index);
    if (strokes.empty()) continue;
    const int first = region_of(strokes.front());
    // Strokes in regions 2 and 2 give 2, in 2 and 3 give -1. One without ink in the channel counts
    // as -1 and so spoils the agreement too.
    if (std::ranges::all_of(strokes, [&](const KeyStroke& stroke) { return region_of(stroke) == first; })) {
      found[index] = first;
    }
  }
  return found;
}

bool FigurePicture::PaintsOnlyWithin(size_t index, const PixelRect& box) const {
  const std::span<const KeyStroke> strokes = StrokesOf(index);
  // The check for strokes is needed because all_of is true of an empty range.
  return !strokes.empty() &&
         std::ranges::all_of(strokes, [&](const KeyStroke& stroke) { return box.Contains(stroke.box); });
}

LayerBitmap CutOutRegion(const KeyBitmap& picture, const PixelRegion& region, Argb kept_bits) {
  LayerBitmap bitmap = CreateLayerBitmap(region.box.width, region.box.height);
  if (!bitmap) return nullptr;
  const KeyBitmap cut = *bitmap;
  for (const PixelRect& run : region.runs) {
    for (int x = run.x; x < run.Columns().end; ++x) {
      // With the region's corner at (10, 4), pixel (12, 5) of the picture lands at (2, 1).
      cut.Row(run.y - region.box.y)[x - region.box.x] = picture.At(x, run.y) & kept_bits;
    }
  }
  return bitmap;
}

}  // namespace layout
