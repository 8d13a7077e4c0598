// A function of x and y is dear to evaluate and mostly smooth. It is asked at the corners of small cells;
// only where these disagree is it asked for every pixel.

#include "pdf/render/shading/function_shading.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <vector>

#include "pdf/page/color/pattern.h"

namespace pdf {
namespace {

constexpr int kCellSide = 4;          // pixels
constexpr int kSmoothDifference = 8;  // levels of a channel, across a cell

using Sample = std::optional<Argb>;     // none outside the domain
using Corners = std::array<Sample, 4>;  // upper left and right, lower left and right

bool AreAlike(Sample a, Sample b) {
  return a && b &&
         std::max({std::abs(RedOf(*a) - RedOf(*b)), std::abs(GreenOf(*a) - GreenOf(*b)),
                   std::abs(BlueOf(*a) - BlueOf(*b))}) <= kSmoothDifference;
}

// `x` and `y` count from the upper left corner. Two channels in each multiplication.
Argb Interpolate(const Corners& corners, uint32_t x, uint32_t y) {
  constexpr uint32_t kEven = 0x00FF00FF, kArea = kCellSide * kCellSide, kHalves = 0x00010001 * kArea / 2;
  const auto mix = [&](int shift) {
    const auto at = [&](int corner) { return *corners[corner] >> shift & kEven; };
    const uint32_t upper = at(0) * (kCellSide - x) + at(1) * x, lower = at(2) * (kCellSide - x) + at(3) * x;
    return ((upper * (kCellSide - y) + lower * y + kHalves) / kArea & kEven) << shift;
  };
  return mix(0) | mix(8);
}

struct Painter {
  bool Covers(CJXQ_PointF p) const {
    return p.x >= domain[0].min && p.x <= domain[0].max && p.y >= domain[1].min && p.y <= domain[1].max;
  }

  Sample SampleAt(int x, int y) const {
    const CJXQ_PointF point = to_domain.Transform({x + 0.5f, y + 0.5f});
    if (!Covers(point) || !canvas.budget.Spend(kFunctionWork)) return std::nullopt;
    return canvas.Pixel(shading.ColorAt(std::array{point.x, point.y}));
  }

  std::vector<Sample> SampleCorners(int first_x, int last_x, int y) const {
    std::vector<Sample> samples;
    for (int x = first_x; x < last_x + kCellSide; x += kCellSide) samples.push_back(SampleAt(x, y));
    return samples;
  }

  // The cells count from the bitmap's corner, whatever part of it is wanted.
  void PaintPart(const CJXQ_IntRect& part) const {
    constexpr int kWorkPerPixel = 4;
    const int left = part.left / kCellSide * kCellSide, first_top = part.top / kCellSide * kCellSide;
    const int64_t band_work = int64_t{part.Width()} * kCellSide * kWorkPerPixel;
    std::vector<Sample> upper = SampleCorners(left, part.right, first_top);
    for (int top = first_top; top < part.bottom && canvas.budget.Spend(band_work); top += kCellSide) {
      std::vector<Sample> lower = SampleCorners(left, part.right, top + kCellSide);
      for (int i = 0; i + 1 < std::ssize(lower); ++i) {
        PaintCell(left + i * kCellSide, top, {upper[i], upper[i + 1], lower[i], lower[i + 1]});
      }
      upper = std::move(lower);
    }
  }

  void PaintCell(int left, int top, const Corners& corners) const {
    const bool is_smooth = std::ranges::all_of(corners, [&](Sample s) { return AreAlike(s, corners[0]); });
    for (int y = top; y < std::min(top + kCellSide, canvas.bitmap.height()); ++y) {
      uint32_t* row = canvas.Row(y);
      for (int x = left; x < std::min(left + kCellSide, canvas.bitmap.width()); ++x) {
        row[x] = is_smooth ? Interpolate(corners, x - left, y - top) : SampleAt(x, y).value_or(row[x]);
      }
    }
  }

  const ShadingCanvas& canvas;
  const CJXQPDF_ShadingPattern& shading;
  const std::array<Interval, 2>& domain;
  CJXQ_Matrix to_domain;
};

}  // namespace

void DrawFunctionShading(const ShadingCanvas& canvas, const CJXQPDF_ShadingPattern& shading,
                         const std::array<Interval, 2>& domain, const CJXQ_Matrix& matrix) {
  const std::optional<CJXQ_Matrix> to_domain = (matrix * canvas.matrix).Inverse();
  if (!to_domain) return;
  const Painter painter{canvas, shading, domain, *to_domain};
  for (const CJXQ_IntRect& part : canvas.parts) painter.PaintPart(part);
}

}  // namespace pdf
