#pragma once

// Gaps under gaps: do the blanks between the words of a header go on in the body?
//
//   Region        2021        2022
//   North           12          15
//   South and West   9          11

#include <span>

#include "layout/basics/range_gaps.h"

namespace layout {

struct GapPair {
  RangeGap header, body;
  CJXQDFLR_FloatRange shared;
};

// Each gap of the header with each gap of the body that it meets, from left to right.
class GapPairs {
 public:
  GapPairs(const CJXQDFLR_RangeList& header, const CJXQDFLR_RangeList& body);

  std::span<const GapPair> pairs() const { return pairs_; }

 private:
  std::vector<GapPair> pairs_;
};

}  // namespace layout
