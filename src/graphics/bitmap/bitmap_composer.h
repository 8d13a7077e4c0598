#pragma once

#include <span>

#include "graphics/bitmap/row_compositor.h"
#include "graphics/bitmap/scanline_composer.h"

// Blends the rows of a picture straight into a target as they are produced.
class CJXQ_BitmapComposer final : public IJXQ_ScanlineComposer {
 public:
  // `box` must lie within the target and the clip's box. Target and clip must outlive the composer.
  void Setup(CJXQ_DIBitmap& target, const CJXQ_IntRect& box, uint8_t alpha, pdf::PaintColor mask_color,
             const pdf::CompositeOptions& options);

  bool BeginImage(int width, int height, DIBFormat format, std::span<const uint32_t> palette) override;
  void PutScanline(int row, base::ByteSpan pixels, base::ByteSpan alpha) override;

 private:
  CJXQ_DIBitmap* target_ = nullptr;
  CJXQ_IntRect box_;
  uint8_t alpha_ = 255;
  pdf::PaintColor mask_color_;
  pdf::CompositeOptions options_;
  CJXQ_RowCompositor compositor_;
};
