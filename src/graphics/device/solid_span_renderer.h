#pragma once

#include <optional>

#include "graphics/bitmap/row_compositor.h"
#include "graphics/raster/scan_converter.h"

// Paints the rows of a scan converter in one colour.
class CJXQ_SolidSpanRenderer {
 public:
  // With a backdrop the colour is composed with that, and the result replaces what was drawn on top of it.
  // False if the colour cannot be had in the target's format.
  bool Init(CJXQ_DIBitmap& target, const CJXQ_DIBitmap* backdrop, pdf::PaintColor color,
            const pdf::CompositeOptions& options);
  // The spans must lie within the target and the clip's box.
  void RenderScanline(const CJXQ_Scanline& scanline);

 private:
  void SetBits(int y, const pdf::Span& span);
  void ReplaceOverBackdrop(int y, const pdf::Span& span);

  CJXQ_DIBitmap* target_ = nullptr;
  const CJXQ_DIBitmap* backdrop_ = nullptr;
  const CJXQ_DeviceClip* clip_ = nullptr;
  std::optional<bool> bit_;  // what the colour is on a 1-bit target
  CJXQ_RowCompositor compositor_;
  base::Bytes composed_, composed_alpha_;
};
