#pragma once

// How large the pictures of pages are.

#include <algorithm>

#include "base/numbers.h"

namespace host {

// Returns the whole number of pixels that a length of the page takes. An A4 page is not a pixel wider for the
// noise of its size.
inline int PixelsFor(float points, float scale) {
  constexpr float kRoundingNoise = 0.001f;
  return std::max(base::CeilToInt(points * scale - kRoundingNoise), 1);
}

}  // namespace host
