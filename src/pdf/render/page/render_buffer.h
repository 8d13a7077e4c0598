#pragma once

#include "graphics/device/render_device.h"
#include "pdf/render/page/occupied_parts.h"
#include "pdf/render/page/render_setup.h"

// A bitmap that stands for a rectangle of another device. It starts all zero: transparent, or black.
class CJXQPDF_ScaledRenderBuffer {
 public:
  explicit CJXQPDF_ScaledRenderBuffer(pdf::RenderRun& run) : run_(run) {}
  ~CJXQPDF_ScaledRenderBuffer() { run_.free_buffer_bytes += bytes_; }

  // Can be called once. Fails, too, when the rendering has its fill of buffers.
  bool Setup(const CJXQ_IntRect& rect, DIBFormat format = DIB_Argb32) {
    if (rect.IsEmpty()) return false;
    const int64_t bytes = int64_t{rect.Width()} * rect.Height() * pdf::BytesPerPixel(format);
    if (bytes > run_.free_buffer_bytes || !device_.Create(rect.Width(), rect.Height(), format)) {
      run_.NoteLostContent();
      return false;
    }
    rect_ = rect;
    bytes_ = bytes;
    run_.free_buffer_bytes -= bytes;
    return true;
  }

  CJXQ_RenderDevice& device() { return device_; }
  CJXQ_DIBitmap& bitmap() { return device_.GetBitmap(); }
  const CJXQ_IntRect& rect() const { return rect_; }
  // The matrix leads from the other device to this one.
  CJXQ_Matrix matrix() const {
    return {.e = -static_cast<float>(rect_.left), .f = -static_cast<float>(rect_.top)};
  }

  void PutToDevice(CJXQ_RenderDevice& target, BlendType blend = BlendType::Normal) {
    if (bitmap().format() != DIB_Argb32) {
      target.DrawBitmapWithBlend(bitmap(), rect_.left, rect_.top, blend);
    } else {
      PutToDevice(target, pdf::OccupiedParts(bitmap()), blend);
    }
  }
  // Puts only these parts of the buffer onto the device.
  void PutToDevice(CJXQ_RenderDevice& target, const std::vector<CJXQ_IntRect>& parts,
                   BlendType blend = BlendType::Normal) {
    for (CJXQ_IntRect part : parts) {
      part.Offset(rect_.left, rect_.top);
      target.SaveState();
      target.SetClipRect(part);
      target.DrawBitmapWithBlend(bitmap(), rect_.left, rect_.top, blend);
      target.RestoreState();
    }
  }

 private:
  pdf::RenderRun& run_;
  int64_t bytes_ = 0;
  CJXQ_GeDevice device_;
  CJXQ_IntRect rect_;
};
