#pragma once

#include "pdf/render/device/render_device.h"

// A bitmap that stands for a rectangle of another device. It starts all zero: transparent, or black.
class CJXQPDF_ScaledRenderBuffer {
 public:
  bool Setup(const CJXQ_IntRect& rect, DIBFormat format = DIB_Argb32) {
    rect_ = rect;
    return !rect.IsEmpty() && device_.Create(rect.Width(), rect.Height(), format);
  }

  CJXQ_RenderDevice& device() { return device_; }
  CJXQ_DIBitmap& bitmap() { return device_.GetBitmap(); }
  const CJXQ_IntRect& rect() const { return rect_; }
  // From the other device to this one.
  CJXQ_Matrix matrix() const {
    return {.e = -static_cast<float>(rect_.left), .f = -static_cast<float>(rect_.top)};
  }

  void PutToDevice(CJXQ_RenderDevice& target, BlendType blend = BlendType::Normal) {
    target.DrawBitmapWithBlend(bitmap(), rect_.left, rect_.top, blend);
  }

 private:
  CJXQ_GeDevice device_;
  CJXQ_IntRect rect_;
};
