/*
 * Blends a picture into a box of the target, row by row as the rows arrive. Setup stores the
 * settings, BeginImage prepares the row compositor from them, and PutScanline blends one row, so
 * the calls must come in that order.
 */
#include "graphics/bitmap/bitmap_composer.h"

void CJXQ_BitmapComposer::Setup(CJXQ_DIBitmap& target, const CJXQ_IntRect& box, uint8_t alpha,
                                pdf::PaintColor mask_color, const pdf::CompositeOptions& options) {
  target_ = &target;
  box_ = box;
  alpha_ = alpha;
  mask_color_ = mask_color;
  options_ = options;
}

// Refuses a picture whose size differs from the box, because PutScanline blends exactly
// box_.Width() pixels for each row and scales nothing.
bool CJXQ_BitmapComposer::BeginImage(int width, int height, DIBFormat format,
                                     std::span<const uint32_t> palette) {
  return width == box_.Width() && height == box_.Height() &&
         compositor_.Init(target_->format(), format, palette, mask_color_, options_, alpha_);
}

void CJXQ_BitmapComposer::PutScanline(int row, base::ByteSpan pixels, base::ByteSpan alpha) {
  compositor_.CompositeRow({*target_, box_.left, box_.top + row, options_.clip}, pixels.data(),
                           alpha.empty() ? nullptr : alpha.data(), 0, box_.Width());
}
