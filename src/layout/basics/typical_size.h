#pragma once

// What is usual among sizes of which some are far off.

#include <optional>
#include <vector>

namespace layout {

// The mean of the middle `keep` of the values, in sorted order. NaN values take no part; NaN when none is
// left or `keep` is not from 0 to 1.
float TrimmedMeanOfValues(std::vector<float> values, float keep = 0.7f);

// The usual size among samples such as the widths of characters: their mean, after the largest have been
// dropped for as long as they make the spread lopsided. Nothing when no sample has a size.
std::optional<float> Typical(std::vector<float> samples);
// The same where one sample stands for many.
struct WeightedSample {
  float value;
  int weight;
};
std::optional<float> Typical(std::vector<WeightedSample> samples);
inline std::optional<float> EstimateUniformSpacing(std::vector<float> samples) {
  return Typical(std::move(samples));
}

}  // namespace layout
