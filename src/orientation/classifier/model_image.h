#pragma once

#include <cstddef>
#include <cstdint>

#include "base/bytes.h"

// A picture as the models see it. It borrows its pixels.
class ModelImage {
 public:
  enum class Format {
    OneBit = 1,  // reads as transparent
    Grey = 2,
    Rgb32 = 3,   // blue, green, red and an unused byte
    Argb32 = 4,  // blue, green, red, alpha
  };

  // Returns false, and is empty then, unless the pixels hold so many rows of such a length.
  bool Set(int width, int height, Format format, base::ByteSpan pixels, size_t stride);
  void Clear() { *this = {}; }

  bool IsEmpty() const { return pixels_.empty(); }
  int width() const { return width_; }
  int height() const { return height_; }

  // Returns 0xAARRGGBB; 0 outside the picture.
  uint32_t GetPixel(int x, int y) const {
    if (x < 0 || x >= width_ || y < 0 || y >= height_ || format_ == Format::OneBit) return 0;
    const uint8_t* const row = pixels_.data() + y * stride_;
    if (format_ == Format::Grey) return kOpaque | row[x] * 0x010101u;
    const uint8_t* const pixel = row + size_t{4} * x;
    const uint32_t word = pixel[0] | pixel[1] << 8 | pixel[2] << 16 | uint32_t{pixel[3]} << 24;
    return format_ == Format::Rgb32 ? word | kOpaque : word;
  }

 private:
  static constexpr uint32_t kOpaque = 0xFF000000;

  int width_ = 0, height_ = 0;
  Format format_ = Format::Grey;
  base::ByteSpan pixels_;
  size_t stride_ = 0;
};
