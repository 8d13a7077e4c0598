#pragma once

// A box of pixels by its corner and its size, as some interfaces hand it over.

#include <algorithm>
#include <cstdint>

#include "base/numbers.h"

namespace base {

struct PixelBox {
  int x = 0, y = 0, width = 0, height = 0;

  bool operator==(const PixelBox&) const = default;
};

}  // namespace base

// Leaves of `box` what `other` covers too. Boxes that lie apart give a negative size.
inline void IntRectIntersect(base::PixelBox& box, const base::PixelBox& other) {
  const auto intersect = [](int& start, int& size, int other_start, int other_size) {
    const int64_t end = std::min(int64_t{start} + size, int64_t{other_start} + other_size);
    start = std::max(start, other_start);
    size = base::ToIntClamped(static_cast<double>(end - start));
  };
  intersect(box.x, box.width, other.x, other.width);
  intersect(box.y, box.height, other.y, other.height);
}
