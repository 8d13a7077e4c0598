#pragma once

#include <memory>

#include "graphics/bitmap/bitmap.h"

// Where drawing may happen: a box, and within it perhaps a mask of coverage. Copies share the mask.
class CJXQ_DeviceClip {
 public:
  explicit CJXQ_DeviceClip(const CJXQ_IntRect& box) : box_(box) {}

  const CJXQ_IntRect& box() const { return box_; }
  bool HasMask() const { return mask_ != nullptr; }
  // The coverage from a pixel of the box to the end of its row; null without a mask.
  const uint8_t* CoverageAt(int x, int y) const {
    return mask_ ? mask_->RowAt(y - mask_top_) + (x - mask_left_) : nullptr;
  }

  void IntersectRect(const CJXQ_IntRect& rect);
  // `mask` is a DIB_Mask8.
  void IntersectMask(int left, int top, std::unique_ptr<CJXQ_DIBitmap> mask);

 private:
  CJXQ_IntRect box_;
  std::shared_ptr<const CJXQ_DIBitmap> mask_;  // covers the box, and maybe more
  int mask_left_ = 0;
  int mask_top_ = 0;
};
