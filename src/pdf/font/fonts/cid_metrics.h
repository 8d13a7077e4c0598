#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "base/geometry.h"
#include "pdf/core/objects/fwd.h"

namespace pdf {

// The "W" array (one value per CID) or the "W2" array (three) of a CID font.
class CidMetrics {
 public:
  using Values = std::array<int, 3>;

  // Where ranges overlap, the earlier one wins.
  void LoadMetricsArray(const CJXQPDF_Array& array, size_t values_per_cid);
  const Values* Find(uint16_t cid) const;
  bool empty() const { return ranges_.empty(); }

 private:
  struct Range {
    int first;
    int last;
    Values values;
  };

  void MakeDisjoint();

  std::vector<Range> ranges_;  // sorted, disjoint
};

// Returns what turns or shifts a horizontal glyph into the vertical form that a Japan1 CID stands for. The
// offsets e and f are in em.
std::optional<CJXQ_Matrix> Japan1VerticalTransform(uint16_t cid);

}  // namespace pdf
