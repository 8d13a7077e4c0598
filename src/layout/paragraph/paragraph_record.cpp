/*
 * Gives a record its default set of covered lines and turns levels of evidence into one score,
 * which rises with the share of the block that is covered.
 */
#include "layout/paragraph/paragraph_record.h"

namespace layout {

CJXQDFLR_IntRangeSet CJXQDFLR_TBPRecord::CollectLines() const {
  CJXQDFLR_IntRangeSet covered;
  covered.Insert(lines);
  return covered;
}

float CombineEvidenceScore(std::span<const int> levels, int covered_lines, int block_lines) {
  const float share = static_cast<float>(covered_lines) / static_cast<float>(block_lines);
  const float bonus = static_cast<float>(1 + 0.8 * (share * share * share));
  float resistance = 0;
  // Two findings of level 6 on a whole block: 2 / (1.8 * 0.9) = 1.23, so the score is 0.81.
  for (const int level : levels) resistance += 1 / (bonus * kEvidenceWeights[level]);
  return 1 / resistance;
}

}  // namespace layout
