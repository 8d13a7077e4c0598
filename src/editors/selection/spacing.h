#pragma once

#include <span>
#include <vector>

namespace editors {

// What a thing takes up along one axis.
struct Extent {
  float begin = 0, end = 0;
  float Size() const { return end - begin; }
};

// By how much each must move for all gaps between them to be equal: those to the ends of `within` too, if it
// is given; else the first and the last stay. The extents are sorted by where they begin.
std::vector<float> SpaceEvenly(std::span<const Extent> extents, const Extent* within);

}  // namespace editors
