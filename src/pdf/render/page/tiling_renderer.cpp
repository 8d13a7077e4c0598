// A tiling pattern repeats a cell. Where only a few cells show, each is drawn like a form. Otherwise one
// period of the pattern is drawn into a bitmap and every pixel is looked up there, so that the work
// does not depend on the number of cells, and turned patterns show no seams.

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "base/limits.h"
#include "pdf/page/color/pattern.h"
#include "pdf/page/form.h"
#include "pdf/render/page/render_buffer.h"
#include "pdf/render/page/render_status.h"

namespace {

// Up to this many cells are drawn straight onto the device, without a bitmap of the period.
constexpr int kFewCells = 4;
constexpr int kCellWork = 1000;
constexpr int kLookupWorkPerPixel = 24;

// Hairlines and snapped rectangles would fill a tiny period: it is drawn larger, and then shrunk.
constexpr int kSmallestDrawnPeriod = 8;  // pixels

// The cells along one axis that reach into a stretch of pattern space.
struct CellRange {
  // Cell i covers i * step + cell_from to i * step + cell_to, and cells that merely touch the
  // stretch are left out. For a stretch from 25 to 60, a cell from 0 to 10 and a step of 10, first
  // is floor(1.5) + 1 = 2 and count is 6 - 2 = 4: the cells at 20, 30, 40 and 50. The step must be
  // above zero.
  CellRange(float from, float to, float cell_from, float cell_to, double step)
      : step(step),
        first(std::floor((double{from} - cell_to) / step) + 1),
        count(std::max(0.0, std::ceil((double{to} - cell_from) / step) - first)) {}

  // Of cells that pile up by the thousands, an even selection must do.
  std::vector<float> Offsets() const {
    // Below the limit, drawn equals count and the offsets take each cell in turn. If 10 cells had
    // to be cut to 4, the indices would be 0, 2, 5 and 7. A count of zero skips the loop, and with
    // it the division.
    const int drawn = std::min(base::ToIntClamped(count), base::limits::kMaxOverlappingCells);
    std::vector<float> offsets;
    for (int i = 0; i < drawn; ++i) offsets.push_back((first + std::floor(i * count / drawn)) * step);
    return offsets;
  }

  double step;
  // Has to stay declared before count, whose initializer reads it.
  double first;
  double count;
};

// Serves both ways of drawing a pattern: DrawCells paints cells onto whatever device it is given,
// and RenderPatternCell uses it to fill the bitmap of one period. It keeps references to the run
// and the pattern, so it must not outlive them.
class Tiling {
 public:
  Tiling(pdf::RenderRun& run, const CJXQPDF_TilingPattern& pattern, const pdf::RenderSetup& setup)
      : run_(run),
        pattern_(pattern),
        setup_(setup),
        cell_(pattern.tile_box().Normalized()),
        objects_to_pattern_(pattern.pattern_matrix().InverseOrIdentity()) {}

  // `region` is in pattern space, here and below.
  double CountCells(const CJXQ_FloatRect& region) const { return Columns(region).count * Rows(region).count; }

  void DrawCells(CJXQ_RenderDevice& device, const CJXQ_FloatRect& region,
                 const CJXQ_Matrix& pattern_to_device, float opacity) const {
    // The opacity differs by use: cells on the target device carry that of the paint, while cells
    // in a period are drawn at 1 and the whole bitmap is faded later.
    pdf::RenderSetup setup = setup_;
    setup.opacity = opacity;
    const std::vector<float> columns = Columns(region).Offsets();
    for (const float y : Rows(region).Offsets()) {
      for (const float x : columns) {
        // Paid before each cell, so a pattern with very many cells stops partway when the budget
        // runs out.
        if (!run_.budget.Spend(kCellWork)) return;
        // Read from left to right: undo the pattern matrix held in the objects, shift by whole
        // steps in pattern space, then go to the device. The shift would be wrong in any other
        // place, as steps are measured in pattern space.
        const CJXQ_Matrix matrix = objects_to_pattern_ * (CJXQ_Matrix{.e = x, .f = y} * pattern_to_device);
        CJXQPDF_RenderStatus(run_, device, setup).DrawObjectList(*pattern_.tile(), matrix);
      }
    }
  }

  // Spans one step each way from the lower left corner of the cell, not the cell's box. Wider
  // steps thus include the gap, and narrower ones the overlap with neighbours.
  CJXQ_FloatRect Period() const {
    return {cell_.left, cell_.left + pattern_.x_step(), cell_.bottom, cell_.bottom + pattern_.y_step()};
  }

  // The first row of the bitmap is the bottom of the period.
  std::unique_ptr<CJXQ_DIBitmap> RenderPatternCell(int width, int height) const {
    // Fewer than 16 pixels count as tiny: 3 by 4 is drawn at 8 by 8 and shrunk, while 1 by 40 is
    // drawn as it is.
    const bool is_tiny = int64_t{width} * height < kSmallestDrawnPeriod * 2;
    auto bitmap = is_tiny ? CJXQ_DIBitmap::Make(std::max(width, kSmallestDrawnPeriod),
                                                std::max(height, kSmallestDrawnPeriod), DIB_Argb32)
                          : CJXQ_DIBitmap::Make(width, height, DIB_Argb32);
    CJXQ_GeDevice device;
    if (!device.Attach(bitmap.get())) return nullptr;
    // Takes in all cells that reach into the period, not just its own, so that overlapping content
    // continues across the edges when the bitmap repeats.
    DrawCells(device, Period(), ToBitmap(*bitmap), 1);
    return is_tiny ? bitmap->StretchTo(width, height) : std::move(bitmap);
  }

  // Scales by the bitmap's real size, which was rounded or enlarged: a step of 10.5 on 11 pixels
  // gives 11 / 10.5 pixels per unit. There is no flip, so rows run upwards in pattern space.
  CJXQ_Matrix ToBitmap(const CJXQ_DIBitmap& period) const {
    return CJXQ_Matrix{.e = -cell_.left, .f = -cell_.bottom} *
           CJXQ_Matrix{.a = period.width() / pattern_.x_step(), .d = period.height() / pattern_.y_step()};
  }

 private:
  CellRange Columns(const CJXQ_FloatRect& r) const {
    return {r.left, r.right, cell_.left, cell_.right, pattern_.x_step()};
  }
  CellRange Rows(const CJXQ_FloatRect& r) const {
    return {r.bottom, r.top, cell_.bottom, cell_.top, pattern_.y_step()};
  }

  pdf::RenderRun& run_;
  const CJXQPDF_TilingPattern& pattern_;
  const pdf::RenderSetup setup_;
  const CJXQ_FloatRect cell_;
  const CJXQ_Matrix objects_to_pattern_;  // the cell's objects hold the pattern matrix already
};

// A place along one axis of an endlessly repeated bitmap, in fixed point.
class WrappedCoordinate {
 public:
  // Start and step are both brought into the range from 0 to below size. A step of -1 over 10
  // pixels becomes 9, which lands on the same places.
  WrappedCoordinate(double start, double step, int size)
      : size_(size), end_(int64_t{size} << kFractionBits), position_(Wrap(start)), step_(Wrap(step)) {}

  void Advance() {
    position_ += step_;
    // One subtraction is enough, since position and step are each below end_.
    if (position_ >= end_) position_ -= end_;
  }
  int pixel() const { return static_cast<int>(position_ >> kFractionBits); }
  // After the last pixel comes the first, so blending runs across the seam.
  int next_pixel() const { return pixel() + 1 == size_ ? 0 : pixel() + 1; }
  // The top eight bits of the fraction: a quarter of a pixel gives 64.
  uint32_t share_of_next() const { return position_ >> (kFractionBits - 8) & 0xFF; }  // in 256ths

 private:
  // The step is off by at most half of the last bit, which adds up to less than 0.0003 pixels over
  // 10000 steps.
  static constexpr int kFractionBits = 24;

  int64_t Wrap(double value) const {
    // llround has no defined result for infinities and NaN.
    if (!std::isfinite(value)) return 0;
    const double rest = std::fmod(value, size_);
    // A rest just below the size can round up to end_ itself; the remainder turns that into 0 and
    // keeps pixel() within the bitmap.
    return std::llround(std::ldexp(rest < 0 ? rest + size_ : rest, kFractionBits)) % end_;
  }

  int size_;
  int64_t end_;
  int64_t position_;
  int64_t step_;
};

// Two channels at a time.
pdf::Argb MixPixels(pdf::Argb from, pdf::Argb to, uint32_t share) {
  // Leaves eight free bits above each chosen channel. The weights add up to 256, so a product sum
  // of at most 255 * 256 does not spill into the next channel.
  constexpr uint32_t kEven = 0x00FF00FF;
  const auto mix = [share](uint32_t a, uint32_t b) {
    return (a & kEven) * (256 - share) + (b & kEven) * share;
  };
  // The first pair is shifted back down, while the second was shifted down beforehand and its
  // results already lie in place. Channels of 100 and 200 with a share of 64 give (19200 + 12800)
  // / 256 = 125.
  return (mix(from, to) >> 8 & kEven) | (mix(from >> 8, to >> 8) & ~kEven);
}

// Multiplies the colour channels by times / per, rounded to nearest, and leaves alpha alone. With
// alpha 128, a channel of 200 becomes 100 when premultiplied and 199 on the way back. The cap
// catches results above 255 on that way back; per must not be zero.
pdf::Argb ScaleChannels(pdf::Argb pixel, uint32_t times, uint32_t per) {
  const auto scale = [&](uint32_t channel) { return std::min((channel * times + per / 2) / per, 255u); };
  return pdf::MakeArgb(pdf::AlphaOf(pixel), scale(pdf::RedOf(pixel)), scale(pdf::GreenOf(pixel)),
                       scale(pdf::BlueOf(pixel)));
}

// Fits only bitmaps of four bytes per pixel.
std::span<pdf::Argb> PixelRow(CJXQ_DIBitmap& bitmap, int y) {
  return {reinterpret_cast<pdf::Argb*>(bitmap.RowAt(y)), static_cast<size_t>(bitmap.width())};
}

// Only so do colours mix rightly with their transparent neighbours.
void Premultiply(CJXQ_DIBitmap& bitmap) {
  for (int y = 0; y < bitmap.height(); ++y) {
    for (pdf::Argb& pixel : PixelRow(bitmap, y)) pixel = ScaleChannels(pixel, pdf::AlphaOf(pixel), 255);
  }
}

// Fills a part of the target with the premultiplied period.
void RepeatOver(CJXQ_DIBitmap& target, const CJXQ_IntRect& part, const CJXQ_DIBitmap& period,
                const CJXQ_Matrix& target_to_period) {
  const CJXQ_Matrix& m = target_to_period;
  // Samples at pixel centres; the 0.5 taken off below makes whole numbers mean centres in the
  // period too. With an identity matrix, pixel 3 gives 3.5 - 0.5 = 3 and a share of 0, hence an
  // exact copy.
  const double x = part.left + 0.5;
  for (int y = part.top; y < part.bottom; ++y) {
    // Computed afresh for each row, so the rounding of the steps does not build up down the part.
    WrappedCoordinate u(m.a * x + m.c * (y + 0.5) + m.e - 0.5, m.a, period.width());
    WrappedCoordinate v(m.b * x + m.d * (y + 0.5) + m.f - 0.5, m.b, period.height());
    const auto in_row = [&](int row) {
      const auto* pixels = reinterpret_cast<const pdf::Argb*>(period.RowAt(row));
      return MixPixels(pixels[u.pixel()], pixels[u.next_pixel()], u.share_of_next());
    };
    for (pdf::Argb& pixel : PixelRow(target, y).subspan(part.left, part.Width())) {
      // Blends four pixels: two along each of the neighbouring rows, then the two results.
      pixel = MixPixels(in_row(v.pixel()), in_row(v.next_pixel()), v.share_of_next());
      // The target holds plain colours, so the premultiplication is undone. Alpha 255 needs no
      // change, and alpha 0 would divide by zero.
      if (const uint8_t alpha = pdf::AlphaOf(pixel); alpha != 0 && alpha != 255)
        pixel = ScaleChannels(pixel, 255, alpha);
      u.Advance();
      v.Advance();
    }
  }
}

// Lets an upright period start on a whole pixel, which keeps its edges sharp.
CJXQ_Matrix Aligned(CJXQ_Matrix period_to_device) {
  // Quarter turns count as upright too. Only the translation is rounded, so the period keeps its
  // exact size and does not drift over many repeats.
  if (period_to_device.IsDiagonalDominant() || period_to_device.IsOffDiagonalDominant()) {
    period_to_device.e = std::round(period_to_device.e);
    period_to_device.f = std::round(period_to_device.f);
  }
  return period_to_device;
}

// Rounds up but forgives float noise: 20.004 gives 20 and 20.3 gives 21. The result is at least 1,
// so a period is never empty.
int PixelsFor(float length) {
  constexpr float kRoundingNoise = 0.01f;
  return std::max(base::CeilToInt(length - kRoundingNoise), 1);
}

}  // namespace

void CJXQPDF_RenderStatus::DrawTilingPattern(CJXQPDF_TilingPattern& pattern, const pdf::Paint& paint,
                                             const CJXQ_IntRect& area) {
  // Held to the end of the function, so a cell that paints with its own pattern stops here.
  const auto visit = run_.open_streams.Enter(pattern.pattern_object());
  const CJXQ_Matrix to_device = pattern.pattern_matrix() * paint.pattern_owner_to_device;
  const std::optional<CJXQ_Matrix> to_pattern = to_device.Inverse();
  if (!visit || !to_pattern || !pattern.tile()) return;

  pdf::RenderSetup setup = setup_.ChildWithOwnState(*pattern.tile());
  setup.uncolored = !pattern.colored();
  // An uncoloured cell has only shapes; the colour of the paint serves for both its fills and its
  // strokes.
  if (setup.uncolored) setup.fill.value = setup.stroke.value = paint.value;
  const Tiling tiling(run_, pattern, setup);

  const CJXQ_FloatRect region = to_pattern->TransformRect(CJXQ_FloatRect::FromIntRect(area));
  const int width = PixelsFor(pattern.x_step() * to_device.GetXUnit());
  const int height = PixelsFor(pattern.y_step() * to_device.GetYUnit());
  const int64_t area_pixels = int64_t{area.Width()} * area.Height();
  // A bitmap pays off only if it is smaller than the area and used often. A period of 200 by 200
  // pixels for an area of 100 by 100 would mean drawing mostly unseen pixels.
  if (tiling.CountCells(region) <= kFewCells || int64_t{width} * height > area_pixels) {
    return tiling.DrawCells(device_, region, to_device, paint.opacity);
  }

  std::vector<CJXQ_IntRect> parts = pdf::VisibleParts(device_, area);
  CJXQPDF_ScaledRenderBuffer buffer(run_);
  if (parts.empty() || !run_.budget.Spend(pdf::PixelsIn(parts) * kLookupWorkPerPixel) || !buffer.Setup(area))
    return;
  // The key under which the run shares finished periods. Whatever changes the look of the bitmap
  // has to be in it, or a later paint would get a period made for another one.
  const pdf::PatternPeriods::Look look{.pattern = pattern.pattern_object(),
                                       .width = width,
                                       .height = height,
                                       .color = paint.value,
                                       .opacity = paint.opacity,
                                       .scheme = setup.options.ColorScheme,
                                       .flags = setup.options.flags,
                                       .shape_only = setup.shape_only,
                                       .group_family = setup.group_family,
                                       .in_luminosity_mask = setup.in_luminosity_mask};
  const std::shared_ptr<const CJXQ_DIBitmap> period = run_.pattern_periods.FindOrMake(look, [&] {
    std::unique_ptr<CJXQ_DIBitmap> made = tiling.RenderPatternCell(width, height);
    // The opacity has to go in before Premultiply, which scales the colours by the final alpha.
    if (made && paint.opacity < 1)
      made->MultiplyAlphaConst(std::max(base::ToIntClamped(paint.opacity * 255), 0));
    if (made) Premultiply(*made);
    return made;
  });
  if (!period) return;
  // Rounded while the matrix still leads to the device, since that is where edges should meet
  // whole pixels; the buffer's matrix is added afterwards.
  const CJXQ_Matrix period_to_device = Aligned(tiling.ToBitmap(*period).InverseOrIdentity() * to_device);
  const CJXQ_Matrix buffer_to_period = (period_to_device * buffer.matrix()).InverseOrIdentity();
  for (CJXQ_IntRect& part : parts) {
    part.Offset(-area.left, -area.top);
    RepeatOver(buffer.bitmap(), part, *period, buffer_to_period);
  }
  buffer.PutToDevice(device_, parts);
}
