#pragma once

#include <span>
#include <vector>

namespace editors {

// The range that an object covers on one axis.
struct Extent {
  float begin = 0, end = 0;
  float Size() const { return end - begin; }
};

// Returns by how much each object must move so that all gaps are equal. With `within` that includes the gaps
// to its ends; otherwise the first and the last object stay. `extents` must be sorted by `begin`.
std::vector<float> SpaceEvenly(std::span<const Extent> extents, const Extent* within);

}  // namespace editors
