#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "base/bytes.h"
#include "graphics/bitmap/pixel_format.h"

namespace pdf {

// What a target's bytes mean.
struct ColorTarget {
  DIBFormat format = DIB_Rgb32;
  bool rgb_order = false;
  const ColorTransform* transform = nullptr;
};

// The colour as four bytes in the target's order; a grey level is the first of them.
// Nothing if only a transform could make inks of it.
std::optional<uint32_t> ConvertColor(PaintColor color, const ColorTarget& target);

// Turns rows of any format into such colours, without regard to alpha. Masks count as grey.
class RowConverter {
 public:
  // Returns false if the colours cannot be converted.
  bool Init(DIBFormat source, std::span<const uint32_t> palette, const ColorTarget& target);

  // Writes four bytes for each of `count` pixels from pixel `first` on. Except for inks, the fourth is 255.
  void Convert(uint8_t* out, const uint8_t* row, int first, int count);
  // Returns whether source pixels are such colours already, but for their fourth byte.
  bool IsIdentity() const;

 private:
  void ConvertDirectColors(uint8_t* out, const uint8_t* pixels, int count);

  DIBFormat source_ = DIB_Invalid;
  ColorTarget target_;
  bool is_plain_gray_ = false;
  std::array<uint32_t, 256> table_;  // for sources of up to 8 bits
  base::Bytes scratch_;
};

// Keeps the first `bytes` (1, 3 or 4) of every four.
void PackColors(uint8_t* out, const uint8_t* colors, int bytes, int count);

}  // namespace pdf
