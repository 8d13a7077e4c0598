// Blending whole rectangles into a bitmap.

#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/row_compositor.h"

namespace {

// Does the work of CompositeBitmap and CompositeMask. Having nothing to draw counts as success;
// false means that the target has fewer than 8 bits per pixel or that the compositor refused the
// formats or options.
bool CompositeRows(CJXQ_DIBitmap& target, const pdf::Transfer& wanted, const CJXQ_DIBSource& source,
                   pdf::PaintColor mask_color, const pdf::CompositeOptions& options) {
  if (target.bits_per_pixel() < 8) return false;
  const auto area = target.GetOverlapRect(wanted, source.width(), source.height(), options.clip);
  if (!area || (source.IsMask() && mask_color.alpha == 0)) return true;

  CJXQ_RowCompositor compositor;
  if (!compositor.Init(target.format(), source.format(), source.palette(), mask_color, options)) return false;
  for (int y = 0; y < area->height; ++y) {
    const base::ByteSpan row = source.GetScanline(area->source_top + y);
    // A row that the source cannot deliver is skipped, so the target keeps what it had there and
    // the rows below are still drawn.
    if (row.empty()) continue;
    const uint8_t* alpha = source.alpha_mask() ? source.alpha_mask()->RowAt(area->source_top + y) : nullptr;
    compositor.CompositeRow({target, area->dest_left, area->dest_top + y, options.clip}, row.data(), alpha,
                            area->source_left, area->width);
  }
  return true;
}

}  // namespace

// Masks are refused here because they need a colour, which only CompositeMask takes.
bool CJXQ_DIBitmap::CompositeBitmap(int dest_left, int dest_top, int width, int height,
                                    const CJXQ_DIBSource& source, int source_left, int source_top,
                                    const pdf::CompositeOptions& options) {
  return !source.IsMask() &&
         CompositeRows(*this, {dest_left, dest_top, width, height, source_left, source_top}, source, {},
                       options);
}

bool CJXQ_DIBitmap::CompositeMask(int dest_left, int dest_top, int width, int height,
                                  const CJXQ_DIBSource& mask, pdf::PaintColor color, int source_left,
                                  int source_top, const pdf::CompositeOptions& options) {
  return mask.IsMask() && CompositeRows(*this, {dest_left, dest_top, width, height, source_left, source_top},
                                        mask, color, options);
}

bool CJXQ_DIBitmap::CompositeRect(int left, int top, int width, int height, pdf::PaintColor color,
                                  const pdf::CompositeOptions& options) {
  if (!HasBuffer()) return false;
  // A plain colour has no source that could run out, so the rectangle's own size stands in for the
  // source's.
  const auto area = GetOverlapRect({left, top, width, height}, width, height, options.clip);
  if (!area || color.alpha == 0) return true;
  const int bottom = area->dest_top + area->height;

  // Single bits cannot hold a mixture. The whole area is set or cleared, whatever the blend mode
  // and however faint the colour, as long as its alpha is not 0.
  if (bits_per_pixel() == 1) {
    // A colour missing from the palette gives no index, which differs from 1, so its bits are
    // cleared. Without a palette only the colour's low byte counts.
    const bool set = FindPalette(color.word) == 1;
    for (int y = area->dest_top; y < bottom; ++y) pdf::FillBits(RowAt(y), area->dest_left, area->width, set);
    return true;
  }
  CJXQ_RowCompositor compositor;
  if (!compositor.InitMaskColor(format_, color, options)) return false;
  for (int y = area->dest_top; y < bottom; ++y) {
    compositor.CompositeSolidRow({*this, area->dest_left, y, options.clip}, 255, area->width);
  }
  return true;
}
