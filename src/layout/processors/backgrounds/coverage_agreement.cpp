/*
 * Decides whether two sets of boxes cover about the same area by counting both on one pixel grid.
 * Each set becomes a Footprint, which holds a count for each pixel along with the bounds, the
 * number of covered pixels and whether boxes overlap. The share of differing pixels is tried
 * first; if it is too large, two sets that form rectangles get a second chance by their boxes and
 * areas.
 */
#include "layout/processors/backgrounds/coverage_agreement.h"

#include <algorithm>
#include <vector>

#include "layout/elements/element_boxes.h"
#include "layout/elements/layers/layer_bitmap.h"

namespace layout {
namespace {

// How many boxes cover each pixel.
class Footprint {
 public:
  // The extra column and row take the corner marks of boxes that end at the right or lower edge of
  // the grid.
  Footprint(std::span<const CJXQDFLR_Rect> boxes, const CJXQDFLR_PixelGrid& grid, const PixelRect& pixels)
      : stride_(pixels.width + 1), counts_(size_t(stride_) * (pixels.height + 1)) {
    PaintRectsIntoCoverage(boxes, grid, pixels);
    for (int y = 0; y < pixels.height; ++y) {
      for (int x = 0; x < pixels.width; ++x) {
        if (At(x, y) == 0) continue;
        bounds.Union({x, y, 1, 1});
        ++covered;
        overlaps |= At(x, y) > 1;
      }
    }
  }

  int At(int x, int y) const { return counts_[size_t(y) * stride_ + x]; }
  bool IsFullRectangle() const { return covered > 0 && covered == bounds.Area(); }

  PixelRect bounds;
  int64_t covered = 0;
  bool overlaps = false;

 private:
  int& Count(int x, int y) { return counts_[size_t(y) * stride_ + x]; }

  // Notes only the corners of each box, so that many large ones cost no more than small ones, and adds up.
  void PaintRectsIntoCoverage(std::span<const CJXQDFLR_Rect> boxes, const CJXQDFLR_PixelGrid& grid,
                              const PixelRect& pixels) {
    for (const CJXQDFLR_Rect& box : boxes) {
      const std::optional<PixelRect> area = ClipRectToGrid(grid, box);
      if (!area || area->IsEmpty() || !pixels.Contains(*area)) continue;
      const int right = area->x + area->width, below = area->y + area->height;
      // In one row, a box from pixel 1 with a width of 2 puts +1 at 1 and -1 at 3; adding up from
      // the left gives 0, 1, 1, 0.
      ++Count(area->x, area->y);
      --Count(right, area->y);
      --Count(area->x, below);
      ++Count(right, below);
    }
    for (int y = 0; y <= pixels.height; ++y) {
      for (int x = 1; x <= pixels.width; ++x) Count(x, y) += Count(x - 1, y);
    }
    for (int y = 1; y <= pixels.height; ++y) {
      for (int x = 0; x <= pixels.width; ++x) Count(x, y) += Count(x, y - 1);
    }
  }

  // Must stay declared before counts_, whose size is computed from it.
  int stride_;
  std::vector<int> counts_;
};

float SumOfAreas(std::span<const CJXQDFLR_Rect> boxes) {
  double sum = 0;
  for (const CJXQDFLR_Rect& box : boxes) sum += box.Area();
  return static_cast<float>(sum);
}

// Fine pixels, those of small text, show more of the gaps between the pieces.
float MostDisagreement(float cell) { return cell < 2.5f ? 0.35f : cell < 3.5f ? 0.28f : 0.15f; }

}  // namespace

bool RasterCoverageAgrees(std::span<const CJXQDFLR_Rect> cells, std::span<const CJXQDFLR_Rect> pieces,
                          const CJXQDFLR_PixelGrid& grid) {
  constexpr float kNearlyAll = 0.95f;
  const std::optional<PixelRect> pixels = PixelsOfGrid(grid);
  if (!pixels) return false;
  const Footprint first(cells, grid, *pixels), second(pieces, grid, *pixels);

  int64_t both = 0;
  for (int y = 0; y < pixels->height; ++y) {
    for (int x = 0; x < pixels->width; ++x) both += first.At(x, y) > 0 && second.At(x, y) > 0;
  }
  const int64_t either = first.covered + second.covered - both;
  // With 75 pixels in one set and 100 in the other, all 75 shared, 25 of 100 differ: too many at
  // 0.15, few enough at 0.28. If neither set covers a pixel, 0 < 0 fails and the next check
  // returns false.
  if (static_cast<float>(either - both) < MostDisagreement(grid.cell) * static_cast<float>(either))
    return true;

  if (!first.IsFullRectangle()) return false;
  if (second.IsFullRectangle()) return BoxAround(cells).NearlyContains(BoxAround(pieces), kNearlyAll);
  // Pieces that leave small gaps between them, such as the grounds of single cells.
  const float cell_area = SumOfAreas(cells), piece_area = SumOfAreas(pieces);
  // The bounds may differ by one pixel each way. Cells of 1000 in all accept pieces of 970, but
  // not of 940.
  return !second.overlaps && !second.bounds.IsEmpty() && first.bounds.Contains(second.bounds) &&
         first.bounds.width - second.bounds.width <= 1 && first.bounds.height - second.bounds.height <= 1 &&
         cell_area > piece_area && piece_area > kNearlyAll * cell_area;
}

}  // namespace layout
