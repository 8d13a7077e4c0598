#pragma once

#include <cstdint>

#include "graphics/bitmap/bitmap.h"

// A matrix in fixed point, for walking along rows by additions.
struct CJXQ_FixedMatrix {
  int64_t a, b, c, d, e, f;
};

// The terms have `bits` binary places. They are bounded, so that no pixel of a bitmap overflows under them.
CJXQ_FixedMatrix FixedMatrixFrom(const CJXQ_Matrix& matrix, int bits);

namespace pdf {

// Gives each pixel of the target the source's colour at its place, and leaves those that fall outside.
// Both are DIB_Mask8, or both have 32 bits.
void Resample(CJXQ_DIBitmap& target, const CJXQ_DIBitmap& source, const CJXQ_Matrix& target_to_source,
              ScaleOptions options);

}  // namespace pdf
