#pragma once

#include <optional>

#include "graphics/bitmap/bitmap_composer.h"
#include "graphics/bitmap/device_clip.h"
#include "graphics/bitmap/image_scaler.h"
#include "graphics/bitmap/image_transformer.h"

// Draws a picture into a bitmap as the unit square under a matrix. Upright pictures are scaled straight
// into the target; turned ones go through a bitmap of their own.
class CJXQ_DIBDrawJob {
 public:
  virtual ~CJXQ_DIBDrawJob() = default;

  // Both answer true while work remains; target and source must live as long. The clip is copied.
  bool Start(CJXQ_DIBitmap& target, const CJXQ_DIBSource& source, uint8_t alpha, pdf::PaintColor mask_color,
             const CJXQ_Matrix& matrix, pdf::ScaleOptions scaling, const pdf::CompositeOptions& options);
  virtual bool Continue(IJXQ_Pause* pause);

 private:
  CJXQ_DIBitmap* target_ = nullptr;
  uint8_t alpha_ = 255;
  pdf::PaintColor mask_color_;
  pdf::CompositeOptions options_;
  CJXQ_DeviceClip clip_{CJXQ_IntRect{}};
  CJXQ_BitmapComposer composer_;
  CJXQ_DIBScaler scaler_;
  std::optional<CJXQ_DIBTransformer> transformer_;
};
