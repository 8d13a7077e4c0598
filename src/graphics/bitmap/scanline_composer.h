#pragma once

#include <memory>
#include <span>
#include <utility>

#include "graphics/bitmap/bitmap.h"

// Takes the rows of a picture, in any order.
class IJXQ_ScanlineComposer {
 public:
  virtual ~IJXQ_ScanlineComposer() = default;
  virtual bool BeginImage(int width, int height, DIBFormat format, std::span<const uint32_t> palette) = 0;
  // `alpha` is empty unless the format has an alpha plane.
  virtual void PutScanline(int row, base::ByteSpan pixels, base::ByteSpan alpha) = 0;
};

// Collects the rows in a new bitmap.
class CJXQ_BitmapStorer final : public IJXQ_ScanlineComposer {
 public:
  bool BeginImage(int width, int height, DIBFormat format, std::span<const uint32_t> palette) override;
  void PutScanline(int row, base::ByteSpan pixels, base::ByteSpan alpha) override;

  CJXQ_DIBitmap* bitmap() const { return bitmap_.get(); }
  std::unique_ptr<CJXQ_DIBitmap> Detach() { return std::move(bitmap_); }
  void Replace(std::unique_ptr<CJXQ_DIBitmap> bitmap) { bitmap_ = std::move(bitmap); }

 private:
  std::unique_ptr<CJXQ_DIBitmap> bitmap_;
};
