#pragma once

// The loops over one row of pixels. They trust their pointers and counts.

#include <cstddef>
#include <cstdint>

#include "base/bytes.h"
#include "graphics/bitmap/blend_modes.h"
#include "graphics/bitmap/pixel_format.h"

namespace pdf {

// Colours are four bytes in the target's own order; a grey level is the first of them.
struct KernelRow {
  uint8_t* dest = nullptr;
  uint8_t* dest_alpha = nullptr;    // for targets with an alpha plane
  const uint8_t* colors = nullptr;  // one for each pixel, unless the kernel is for a solid colour
  uint32_t solid_color = 0;
  const uint8_t* coverage = nullptr;  // null is full coverage
  uint8_t alpha = 255;                // scales the coverage
  BlendType blend = BlendType::Normal;
  bool rgb_order = false;
  int width = 0;
};

using RowKernel = void (*)(const KernelRow& row);

// Returns null for 1-bit targets.
RowKernel ChooseRowKernel(DIBFormat target, BlendType blend, bool solid_color);

// The range around all bytes that are not zero. Empty if there are none.
struct ByteRange {
  size_t begin, end;
};
ByteRange FindOccupied(base::ByteSpan row);

// Computes out = first * second / 255; `out` may be `first`.
void MultiplyRows(uint8_t* out, const uint8_t* first, const uint8_t* second, int count);
// The fourth bytes of 32-bit pixels.
void ExtractAlpha(uint8_t* out, const uint8_t* pixels, int count);
// Writes 255 for each set bit from bit `first` on, 0 for the others.
void ExpandBits(uint8_t* out, const uint8_t* bits, int first, int count);
void FillBits(uint8_t* bits, int first, int count, bool set);
void FillWords(uint8_t* out, uint32_t word, int count);

}  // namespace pdf
