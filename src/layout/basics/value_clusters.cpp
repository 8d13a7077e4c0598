/*
 * Groups numbers into chains of near neighbours and applies this to the widths of the gaps in a
 * range list. The gap functions each cluster the widths afresh; as the same list and tolerance
 * give the same numbers, a cluster number found by one can be looked up in the result of another.
 * Position i in a cluster list belongs to value i, or to the gap with index i.
 */
#include "layout/basics/value_clusters.h"

#include "layout/basics/range_gaps.h"

namespace layout {
namespace {

std::vector<int> ClusterGapWidths(const CJXQDFLR_RangeList& list, float tolerance) {
  std::vector<float> widths;
  widths.reserve(list.GapCount());
  for (const RangeGap& gap : Gaps(list)) widths.push_back(gap.Width());
  return ValueClusterAssign(widths, tolerance);
}

}  // namespace

// A chain can be wider than the tolerance: with 0.5, the values 1, 1.4 and 1.8 are one cluster.
std::vector<int> ValueClusterAssign(std::span<const float> values, float tolerance) {
  std::vector<int> order;
  order.reserve(values.size());
  for (int i = 0; i < std::ssize(values); ++i) {
    if (std::isfinite(values[i])) order.push_back(i);
  }
  std::ranges::stable_sort(order, {}, [values](int i) { return values[i]; });

  // In ascending order only neighbours can be the links of a chain.
  std::vector<int> clusters(values.size()), first_of_chain(values.size());
  int first = 0;
  for (size_t begin = 0, end; begin < order.size(); begin = end) {
    first = order[begin];
    for (end = begin + 1; end < order.size(); ++end) {
      if (!(values[order[end]] - values[order[end - 1]] <= tolerance)) break;
      // The earliest position, not the smallest value, stands for the chain, since clusters are
      // numbered by first appearance.
      first = std::min(first, order[end]);
    }
    for (size_t i = begin; i < end; ++i) first_of_chain[order[i]] = first;
  }

  int count = 0;
  // The chain's first position is never after i, so its number is already set when a later member
  // copies it. The values 5, 1, 5.5 and 1.2 with tolerance 0.5 give 1, 2, 1, 2.
  for (int i = 0; i < std::ssize(values); ++i) {
    if (!std::isfinite(values[i])) continue;
    clusters[i] = first_of_chain[i] == i ? ++count : clusters[first_of_chain[i]];
  }
  return clusters;
}

std::optional<int> ValueClusterDominant(std::span<const int> clusters, float share) {
  std::vector<int> sizes(clusters.size() + 1);
  for (const int cluster : clusters) ++sizes[cluster];
  // Values without a cluster cannot win, but they still count in the total that the share is taken
  // of.
  sizes[0] = 0;
  const auto largest = std::ranges::max_element(sizes);
  // In double precision: a share of 0.6f is a little more than 60 %.
  if (*largest == 0 || *largest < double{share} * static_cast<double>(clusters.size())) return std::nullopt;
  return static_cast<int>(largest - sizes.begin());
}

std::vector<int> RangeListGapsInSameCluster(const CJXQDFLR_RangeList& list, float tolerance, int gap) {
  if (gap < 0 || gap >= list.GapCount()) return {};
  const std::vector<int> clusters = ClusterGapWidths(list, tolerance);
  std::vector<int> alike;
  for (int i = 0; i < std::ssize(clusters); ++i) {
    if (clusters[i] == clusters[gap]) alike.push_back(i);
  }
  return alike;
}

std::optional<CJXQDFLR_FloatRange> RangeListDominantGapRange(const CJXQDFLR_RangeList& list,
                                                             float tolerance) {
  constexpr float kMost = 0.6f;
  const std::vector<int> clusters = ClusterGapWidths(list, tolerance);
  const std::optional<int> dominant = ValueClusterDominant(clusters, kMost);
  if (!dominant) return std::nullopt;
  // The dominant cluster has at least one gap, so its number is in the map.
  return RangeListGapClusterRanges(list, tolerance)[*dominant];
}

std::map<int, CJXQDFLR_FloatRange> RangeListGapClusterRanges(const CJXQDFLR_RangeList& list,
                                                             float tolerance) {
  const std::vector<int> clusters = ClusterGapWidths(list, tolerance);
  std::map<int, CJXQDFLR_FloatRange> widths;
  for (const RangeGap& gap : Gaps(list)) {
    widths[clusters[gap.index]].Union({gap.Width(), gap.Width()});
  }
  return widths;
}

}  // namespace layout
