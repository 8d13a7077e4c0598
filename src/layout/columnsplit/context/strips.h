#pragma once

// Ranges along an axis, each with what lies in it: the columns of a region, its bands of lines, the pieces of
// a band. Ranges and contents stay in step while gaps between them are closed.

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "layout/basics/range_gaps.h"
#include "layout/basics/range_places.h"
#include "layout/basics/range_queries.h"

namespace layout::ColumnSplit {

// The ranges that overlap `range`, as indices in walking order; {0, 0} when there are none.
CJXQDFLR_IntRange IndicesOver(const CJXQDFLR_RangeList& ranges, const CJXQDFLR_FloatRange& range,
                              Touching touching = Touching::Counts);

// Returns whether `ranges` has a gap where `others` has none. Only those gaps count that lie within the
// extent of `others`, are at least `least_gap` wide, and have a range of `least_length` on one side.
bool HasUnmatchedGap(const CJXQDFLR_RangeList& ranges, const CJXQDFLR_RangeList& others, float least_gap,
                     float least_length, float tolerance);

// Closes gaps, given by their indices in any order. `unite(into, from)` joins what lies on both sides of one;
// `items` has an entry for each range, in walking order.
template <class T, class Unite>
void MergeAcross(CJXQDFLR_RangeList& ranges, std::vector<T>& items, std::span<const int> gaps, Unite unite);

template <class T>
struct Strips {
  CJXQDFLR_RangeList ranges;
  std::vector<T> items;

  int Count() const { return ranges.Count(); }
  int GapCount() const { return ranges.GapCount(); }
  bool IsEmpty() const { return ranges.IsEmpty(); }

  // The strip that holds all of `range`; -1 when none does.
  int Find(const CJXQDFLR_FloatRange& range) const { return IndexOfRangeHolding(ranges, range); }
  // The gap that holds all of `range`, by the strip before it; -1 when none does.
  int FindGap(const CJXQDFLR_FloatRange& range) const { return IndexOfGapHolding(ranges, range); }
  // Returns what lies in the strips that overlap `range`.
  std::span<const T> Over(const CJXQDFLR_FloatRange& range, Touching touching = Touching::Counts) const {
    const CJXQDFLR_IntRange indices = IndicesOver(ranges, range, touching);
    return std::span(items).subspan(indices.begin, indices.Length());
  }
};

template <class T, class Unite>
void MergeAcross(CJXQDFLR_RangeList& ranges, std::vector<T>& items, std::span<const int> gaps, Unite unite) {
  std::vector<bool> closed(ranges.Count());  // by the range before the gap
  for (const int gap : gaps) {
    if (gap >= 0 && gap < ranges.GapCount()) closed[gap] = true;
  }

  std::vector<CJXQDFLR_FloatRange> merged_ranges;
  for (int i = 0; i < ranges.Count(); ++i) {
    const size_t merged = merged_ranges.size();
    if (i > 0 && closed[i - 1]) {
      merged_ranges.back().Union(ranges.At(i));
      unite(items[merged - 1], std::as_const(items[i]));
    } else {
      merged_ranges.push_back(ranges.At(i));
      if (merged < static_cast<size_t>(i)) items[merged] = std::move(items[i]);
    }
  }
  items.erase(items.begin() + merged_ranges.size(), items.end());
  if (!ranges.forward) std::ranges::reverse(merged_ranges);

  ranges.Clear();
  for (const CJXQDFLR_FloatRange& range : merged_ranges) ranges.Append(range);
}

}  // namespace layout::ColumnSplit
