/*
 * Draws a picture in steps, along one of two paths that Start picks from the matrix. An upright
 * picture goes from the scaler through the composer into the target. A turned one is first
 * finished by the transformer, and Continue then composes the result from what Start stored.
 */
#include "graphics/bitmap/image_draw_job.h"

#include <cmath>

namespace {

bool IsUpright(const CJXQ_Matrix& matrix) {
  constexpr float kTolerance = 0.5f;  // pixels by which a picture's far corner may stray
  return std::abs(matrix.b) < kTolerance && std::abs(matrix.c) < kTolerance && matrix.a != 0 && matrix.d != 0;
}

}  // namespace

bool CJXQ_DIBDrawJob::Start(CJXQ_DIBitmap& target, const CJXQ_DIBSource& source, uint8_t alpha,
                            pdf::PaintColor mask_color, const CJXQ_Matrix& matrix, pdf::ScaleOptions scaling,
                            const pdf::CompositeOptions& options) {
  target_ = &target;
  alpha_ = alpha;
  mask_color_ = mask_color;
  clip_ = options.clip ? *options.clip : CJXQ_DeviceClip(target.bounds());
  options_ = options;
  // Later steps read the clip when the caller's may be gone, so they point to this copy.
  options_.clip = &clip_;
  const CJXQ_IntRect whole = pdf::ImageBox(matrix);
  CJXQ_IntRect visible = whole.Intersected(clip_.box()).Intersected(target.bounds());
  if (visible.IsEmpty()) return false;
  if (!IsUpright(matrix)) return transformer_.emplace().Start(source, matrix, scaling, &visible);

  composer_.Setup(target, visible, alpha, mask_color, options_);
  // The visible part becomes relative to the picture's own box: with a box starting at -10, column
  // 0 becomes 10. Negative sizes then mirror; a positive d puts the picture's top row at the
  // larger y, which is lower in the target.
  visible.Offset(-whole.left, -whole.top);
  return scaler_.Start(composer_, source, matrix.a < 0 ? -whole.Width() : whole.Width(),
                       matrix.d > 0 ? -whole.Height() : whole.Height(), visible, scaling);
}

bool CJXQ_DIBDrawJob::Continue(IJXQ_Pause* pause) {
  if (!transformer_) return scaler_.Continue(pause);
  if (transformer_->Continue(pause)) return true;

  const auto [turned, left, top] = transformer_->TakeResult();
  if (!turned) return false;
  composer_.Setup(*target_, {left, top, left + turned->width(), top + turned->height()}, alpha_, mask_color_,
                  options_);
  if (!composer_.BeginImage(turned->width(), turned->height(), turned->format(), turned->palette()))
    return false;
  // Runs to the last row without asking `pause`.
  for (int y = 0; y < turned->height(); ++y) {
    composer_.PutScanline(y, turned->GetScanline(y),
                          turned->alpha_mask() ? turned->alpha_mask()->GetScanline(y) : base::ByteSpan());
  }
  return false;
}
