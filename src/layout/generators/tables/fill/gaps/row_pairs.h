#pragma once

#include <cstddef>

namespace layout {

// Returns whether a test holds for every two of `count` items, the earlier one first. In a long list each is
// compared with its neighbour and with the first only.
template <class Test>
bool AllPairsPass(size_t count, Test test) {
  constexpr size_t kLong = 500;
  for (size_t i = 0; i < count; ++i) {
    const size_t last = count <= kLong || i == 0 ? count : i + 2;
    for (size_t k = i + 1; k < last && k < count; ++k) {
      if (!test(i, k)) return false;
    }
  }
  return true;
}

}  // namespace layout
