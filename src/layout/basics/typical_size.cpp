/*
 * Averages sizes while keeping outliers from pulling the result. One way cuts the same share off
 * both ends of the sorted values; the other drops only the largest, step by step, and treats plain
 * samples as weighted ones of weight 1. Both take their input by value, since they filter and sort
 * it.
 */
#include "layout/basics/typical_size.h"

#include <algorithm>
#include <numeric>

#include "base/numbers.h"
#include "layout/basics/ranges.h"

namespace layout {

float TrimmedMeanOfValues(std::vector<float> values, float keep) {
  std::erase_if(values, [](float value) { return std::isnan(value); });
  if (values.empty() || !(keep >= 0 && keep <= 1)) return kNaN;

  const auto count = static_cast<float>(values.size());
  // The bounds round outwards, so a value that would be cut only in part stays in. Ten values with
  // `keep` 0.7 give first 1 and last 9: eight values are averaged, not seven.
  const int first = base::FloorToInt(count * (1 - keep) * 0.5f);
  const int last = std::min(base::CeilToInt((keep + 1) * 0.5f * count), static_cast<int>(values.size()));
  if (last <= first) return values.front();
  std::ranges::sort(values);
  return std::accumulate(values.begin() + first, values.begin() + last, 0.0f) /
         static_cast<float>(last - first);
}

std::optional<float> Typical(std::vector<float> samples) {
  std::vector<WeightedSample> weighted;
  weighted.reserve(samples.size());
  for (const float sample : samples) weighted.push_back({sample, 1});
  return Typical(std::move(weighted));
}

std::optional<float> Typical(std::vector<WeightedSample> samples) {
  // How far the middle between the extremes may lie from the mean, as a share of the mean.
  constexpr float kLopsided = 0.25f;
  std::erase_if(samples, [](const WeightedSample& sample) {
    return !(sample.value >= kEpsilon) || std::isinf(sample.value) || sample.weight <= 0;
  });
  if (samples.empty()) return std::nullopt;

  struct Total {
    float sum = 0;
    int64_t count = 0;
  };
  std::ranges::sort(samples, {}, &WeightedSample::value);
  std::vector<Total> totals;  // of each sample and all smaller ones
  totals.reserve(samples.size());
  Total total;
  for (const auto& [value, weight] : samples) {
    total = {total.sum + value * static_cast<float>(weight), total.count + weight};
    totals.push_back(total);
  }
  // Each round drops all samples equal to the largest, and the running totals give the new mean
  // without summing again. For 10, 10, 10 and 40 the mean is 17.5 and the middle 25; 7.5 is more
  // than 4.375, so 40 goes and 10 is returned.
  for (size_t count = samples.size();;) {
    const float mean = totals[count - 1].sum / static_cast<float>(totals[count - 1].count);
    const float largest = samples[count - 1].value;
    if (!(std::fabs((samples.front().value + largest) / 2 - mean) > kLopsided * mean)) return mean;
    count = std::ranges::lower_bound(samples, largest, {}, &WeightedSample::value) - samples.begin();
    if (count == 0) return mean;
  }
}

}  // namespace layout
