#pragma once

#include <array>
#include <cstdint>

#include "base/bytes.h"

// Chooses 256 colours for a picture: the most frequent ones, counted at four bits a component.
// Give it every row, then Build, then ask for each pixel's index.
class CJXQ_ColorHistogramPalette {
 public:
  // Pixels begin with blue, green, red.
  void AddRow(base::ByteSpan pixels, size_t bytes_per_pixel);
  void Build();

  // The colours are 0xAARRGGBB, most frequent first; entries that no colour needs are opaque black.
  const std::array<uint32_t, 256>& GetPalette() const { return palette_; }

  // Returns, for a colour of the picture, its own entry, or the nearest one.
  uint8_t IndexOf(uint8_t red, uint8_t green, uint8_t blue) const { return indices_[Code(red, green, blue)]; }

 private:
  static constexpr size_t kCodes = 4096;
  static constexpr size_t Code(uint8_t red, uint8_t green, uint8_t blue) {
    return (red >> 4) << 8 | (green & 0xF0) | blue >> 4;
  }

  std::array<uint32_t, kCodes> counts_{};
  std::array<uint8_t, kCodes> indices_{};
  std::array<uint32_t, 256> palette_{};
};
