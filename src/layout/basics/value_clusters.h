#pragma once

// Which values are usual? Those that hang together by small steps form a cluster: the widths of the gaps
// between columns, or the sizes of the characters in a line.

#include <map>
#include <optional>
#include <span>
#include <vector>

#include "layout/basics/range_list.h"

namespace layout {

// Returns for each value the number of its cluster, counted from 1 in the order of their first values. Values
// up to `tolerance` apart are linked. A value that is not finite is in none, and has 0.
std::vector<int> ValueClusterAssign(std::span<const float> values, float tolerance);

// The cluster with the most values, the first of equal ones; nothing when it has less than `share` of all.
std::optional<int> ValueClusterDominant(std::span<const int> clusters, float share);

// ---- Gaps by their widths. Indices follow the walking order.

// Returns those that are about as wide as the one with this index, itself included. Empty when there is no
// such gap.
std::vector<int> RangeListGapsInSameCluster(const CJXQDFLR_RangeList& list, float tolerance, int gap);

// Returns the least and the greatest width that 60 % of the gaps have.
std::optional<CJXQDFLR_FloatRange> RangeListDominantGapRange(const CJXQDFLR_RangeList& list, float tolerance);
// The same of each cluster, by its number.
std::map<int, CJXQDFLR_FloatRange> RangeListGapClusterRanges(const CJXQDFLR_RangeList& list, float tolerance);

}  // namespace layout
