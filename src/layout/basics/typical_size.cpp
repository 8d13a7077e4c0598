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
  const int first = base::FloorToInt(count * (1 - keep) * 0.5f);
  const int last = std::min(base::CeilToInt((keep + 1) * 0.5f * count), static_cast<int>(values.size()));
  if (last <= first) return values.front();
  std::ranges::sort(values);
  return std::accumulate(values.begin() + first, values.begin() + last, 0.0f) /
         static_cast<float>(last - first);
}

std::optional<float> Typical(std::vector<float> samples) {
  // How far the middle between the extremes may lie from the mean, as a share of the mean.
  constexpr float kLopsided = 0.25f;
  std::erase_if(samples, [](float sample) { return !(sample >= kEpsilon) || std::isinf(sample); });
  if (samples.empty()) return std::nullopt;

  std::ranges::sort(samples);
  std::vector<float> sums(samples.size());
  std::partial_sum(samples.begin(), samples.end(), sums.begin());
  for (size_t count = samples.size();;) {
    const float mean = sums[count - 1] / static_cast<float>(count);
    const float largest = samples[count - 1];
    if (!(std::fabs((samples.front() + largest) / 2 - mean) > kLopsided * mean)) return mean;
    count = std::ranges::lower_bound(samples, largest) - samples.begin();
    if (count == 0) return mean;
  }
}

}  // namespace layout
