#pragma once

// Parts of the two filters that join bands whose columns go on: see columns_go_on.cpp.

#include <array>
#include <map>

#include "layout/columnsplit/filters/gap_filter.h"

namespace layout::ColumnSplit {

// The gaps between columns that remain when bands are joined. Filters ask for the same bands again and again,
// while others are joined around them.
class JoinedBands {
 public:
  explicit JoinedBands(const ColumnContext& context) : context_(context) {}

  const CJXQDFLR_RangeList& Gaps(const ColumnBlock& a, const ColumnBlock& b) const;
  const CJXQDFLR_RangeList& Gaps(const ColumnBlock& a, const ColumnBlock& b, const ColumnBlock& c) const;

 private:
  using Key = std::array<float, 6>;  // the extents, which no other band has

  const ColumnContext& context_;
  mutable std::map<Key, CJXQDFLR_RangeList> known_;
};

// Returns whether the bands beside a gap are different things for certain, whatever their columns: a line of
// text between others, a head over its columns, the last row of a ruled table.
bool IsExcludedPair(const Gap& gap);

// Returns whether what a gap parts in a profile stands where `before` and `after` do.
bool FlanksMatchProfile(const CJXQDFLR_FloatRange& before, const CJXQDFLR_FloatRange& after,
                        const CJXQDFLR_RangeList& profile, float tolerance);

// The lines beside a place between lines; nothing at the ends, and within a line.
struct LinesBeside {
  const ColumnTextLine &above, &below;
};
std::optional<LinesBeside> LinesBesideGap(const ColumnContext& context, const CJXQDFLR_FloatRange& gap);

}  // namespace layout::ColumnSplit
