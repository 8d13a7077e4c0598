#pragma once

#include <cstdint>
#include <span>

#include "base/bytes.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/device_clip.h"
#include "graphics/bitmap/row_converter.h"
#include "graphics/bitmap/row_kernels.h"

namespace pdf {

// Where a row goes: all three pointers stand at its first pixel.
struct TargetRow {
  // The pixel must lie within the bitmap and the clip's box.
  TargetRow(CJXQ_DIBitmap& bitmap, int x, int y, const CJXQ_DeviceClip* device_clip)
      : pixels(bitmap.RowAt(y) + static_cast<size_t>(x) * bitmap.bytes_per_pixel()),
        alpha(bitmap.alpha_mask() ? bitmap.alpha_mask()->RowAt(y) + x : nullptr),
        clip(device_clip ? device_clip->CoverageAt(x, y) : nullptr) {}

  uint8_t* pixels;
  uint8_t* alpha;       // null without an alpha plane
  const uint8_t* clip;  // null without a clip mask
};

}  // namespace pdf

// Blends rows of one format into rows of another. It brings every source into one shape, colours in
// the target's order and a row of coverage, so that one kernel per target serves them all.
class CJXQ_RowCompositor {
 public:
  // Masks are painted in `mask_color`; `alpha` fades any source. False for 1-bit targets, and for
  // CMYK targets unless the source is CMYK too or there is a transform.
  bool Init(DIBFormat target, DIBFormat source, std::span<const uint32_t> palette, pdf::PaintColor mask_color,
            const pdf::CompositeOptions& options, uint8_t alpha = 255);
  // Prepares for painting a colour.
  bool InitMaskColor(DIBFormat target, pdf::PaintColor color, const pdf::CompositeOptions& options);

  // Pixels from `first` on of a row in the source format, and of its alpha plane if it has one.
  void CompositeRow(const pdf::TargetRow& target, const uint8_t* source, const uint8_t* source_alpha,
                    int first, int width);

  // These paint the mask colour: through a mask, null being full coverage, or with even coverage.
  void CompositeByteMaskRow(const pdf::TargetRow& target, const uint8_t* mask, int width) {
    Run(target, mask, alpha_, width);
  }
  void CompositeBitMaskRow(const pdf::TargetRow& target, const uint8_t* mask, int first, int width);
  void CompositeSolidRow(pdf::TargetRow target, uint8_t coverage, int width) {
    if (target.clip && !SkipClippedEnds(target, width)) return;
    Run(target, nullptr, alpha_ * coverage / 255, width);
  }
  // The same through a rectangle of a mask, which must lie within the mask, the target and the clip's box.
  void CompositeMaskArea(CJXQ_DIBitmap& target, const pdf::Transfer& area, const CJXQ_DIBitmap& mask,
                         const CJXQ_DeviceClip* clip);

 private:
  void CompositeColorRow(const pdf::TargetRow& target, const uint8_t* source, const uint8_t* source_alpha,
                         int first, int width);
  void Run(const pdf::TargetRow& target, const uint8_t* coverage, uint8_t alpha, int width) {
    row_.dest = target.pixels;
    row_.dest_alpha = target.alpha;
    row_.coverage = target.clip ? ClipCoverage(coverage, target.clip, width) : coverage;
    row_.alpha = alpha;
    row_.width = width;
    kernel_(row_);
  }
  // Returns false if the clip leaves nothing.
  bool SkipClippedEnds(pdf::TargetRow& target, int& width) const;
  const uint8_t* ClipCoverage(const uint8_t* coverage, const uint8_t* clip, int width);

  DIBFormat target_ = DIB_Invalid;
  DIBFormat source_ = DIB_Invalid;
  uint8_t alpha_ = 255;
  pdf::RowKernel kernel_ = nullptr;
  pdf::KernelRow row_;
  pdf::RowConverter converter_;
  base::Bytes colors_;
  base::Bytes coverage_;
};
