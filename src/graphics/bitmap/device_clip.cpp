/*
 * Narrows the clip box first, then multiplies the old coverage into the incoming mask over that
 * box.
 */
#include "graphics/bitmap/device_clip.h"

#include <utility>

#include "graphics/bitmap/row_kernels.h"

void CJXQ_DeviceClip::IntersectRect(const CJXQ_IntRect& rect) {
  box_.Intersect(rect);
  if (box_.IsEmpty()) mask_.reset();
}

void CJXQ_DeviceClip::IntersectMask(int left, int top, std::unique_ptr<CJXQ_DIBitmap> mask) {
  CJXQ_IntRect mask_box = mask->bounds();
  mask_box.Offset(left, top);
  IntersectRect(mask_box);
  if (box_.IsEmpty()) return;

  // The products go into the new mask, because copies of this clip may still share the old one.
  for (int y = box_.top; mask_ && y < box_.bottom; ++y) {
    uint8_t* row = mask->RowAt(y - top) + (box_.left - left);
    pdf::MultiplyRows(row, row, CoverageAt(box_.left, y), box_.Width());
  }
  mask_ = std::move(mask);
  mask_left_ = left;
  mask_top_ = top;
}
