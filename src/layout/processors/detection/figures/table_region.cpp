/*
 * Judges from boxes alone whether the chains in a region form columns, and cuts a region in two at
 * its widest gap. IsTableRegion takes the chains that lie wholly within, drops odd ones, groups
 * the rest into columns, and asks whether these are level, have even rows and are aligned often
 * enough. The split functions start from the same choice of chains but look for gaps between their
 * bands. No state is kept between calls, and a chain that crosses the edge of a region counts for
 * nothing in it.
 */
#include "layout/processors/detection/figures/table_region.h"

#include <cmath>
#include <numeric>
#include <vector>

#include "layout/basics/range_list.h"

namespace layout {
namespace {

using Chains = std::vector<CellBox>;

Chains ChainsWithin(std::span<const CellBox> chains, const CellBox& region) {
  Chains within;
  std::ranges::copy_if(chains, std::back_inserter(within),
                       [&](const CellBox& chain) { return region.Contains(chain); });
  return within;
}

// Of whole numbers, rounded down as they are.
int MeanOf(const Chains& chains, int (CellBox::*size)() const) {
  // There must be at least one chain, as their number is the divisor; the callers turn away empty
  // lists first.
  const int sum = std::accumulate(chains.begin(), chains.end(), 0,
                                  [&](int total, const CellBox& chain) { return total + (chain.*size)(); });
  return sum / static_cast<int>(chains.size());
}

// The gaps between these bands are what HasEvenRows and FindCut measure.
CJXQDFLR_IntRangeSet RowBands(const Chains& chains) {
  CJXQDFLR_IntRangeSet bands;
  for (const CellBox& chain : chains) bands.InsertRange({chain.y0, chain.y1});
  return bands;
}
CJXQDFLR_IntRangeSet ColumnBands(const Chains& chains) {
  CJXQDFLR_IntRangeSet bands;
  for (const CellBox& chain : chains) bands.InsertRange({chain.x0, chain.x1});
  return bands;
}
CellBox BoxAround(const Chains& chains) {
  // Needs at least one chain, since front() of an empty list is undefined.
  CellBox box = chains.front();
  for (const CellBox& chain : chains) box.Unite(chain);
  return box;
}

double Variance(std::span<const int> values) {
  // No values count as perfectly even, so a column without gaps passes HasEvenRows.
  if (values.empty()) return 0;
  const double mean = std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size());
  double sum = 0;
  for (const int value : values) sum += (value - mean) * (value - mean);
  return sum / static_cast<double>(values.size());
}

// How unevenly the chains stand, by the edge or middle that is most even.
double AlignmentSpread(const Chains& chains) {
  std::vector<int> left, right, middle;
  for (const CellBox& chain : chains) {
    left.push_back(chain.x0);
    right.push_back(chain.x1);
    middle.push_back((chain.x0 + chain.x1) / 2);
  }
  // One even edge is enough: x0 of 10, 10, 10 with x1 of 30, 50, 70 gives 0, as for a left-aligned
  // column.
  return std::min({Variance(left), Variance(right), Variance(middle)});
}

// Without very low and very narrow ones; very wide ones, such as titles, only if there are enough of them.
Chains OrdinaryChains(const Chains& chains, const CellBox& region, bool is_all_text) {
  // The means are taken over all chains, including those dropped below.
  const int height = MeanOf(chains, &CellBox::Height), width = MeanOf(chains, &CellBox::Width);
  Chains ordinary, wide;
  for (const CellBox& chain : chains) {
    const int own = chain.Width();
    // Applies only when the region holds every chain of the page: if it is 500 wide, chains wider
    // than 450 or narrower than 50 go.
    const bool is_extreme = is_all_text && (own > 0.9f * static_cast<float>(region.Width()) ||
                                            own < 0.1f * static_cast<float>(region.Width()));
    // With a mean height of 10, chains of height 4 or less go. With a mean width of 120, those of
    // width 0 or 1 go; below a mean of 50 the width limit is 0 and drops none.
    if (is_extreme || chain.Height() <= static_cast<int>(0.4f * static_cast<float>(height)) ||
        own < static_cast<int>(0.02f * static_cast<float>(width))) {
      continue;
    }
    (own > static_cast<int>(5.5f * static_cast<float>(width)) ? wide : ordinary).push_back(chain);
  }
  // With 40 ordinary chains it takes two wide ones; with fewer than 20 the limit is 0 and they
  // always come back. They are added at the end, so the order of the chains changes.
  if (wide.size() >= ordinary.size() / 20) ordinary.insert(ordinary.end(), wide.begin(), wide.end());
  return ordinary;
}

std::vector<Chains> ColumnsOf(const Chains& chains, int raster_columns, int& band_count) {
  constexpr int kMargin = 3;  // pixels
  CJXQDFLR_IntRangeSet bands;
  for (const CellBox& chain : chains) {
    // The margin closes small gaps: chains that end at 50 and start at 55 reach 53 and 52, and so
    // overlap.
    bands.InsertRange({std::max(chain.x0 - kMargin, 0), std::min(chain.x1 + kMargin, raster_columns - 1)});
  }
  // Counted before sparse columns are dropped, so these still raise the number of aligned columns
  // that IsTableRegion asks for.
  band_count = bands.Count();
  std::vector<Chains> columns;
  for (const CJXQDFLR_IntRange& band : bands) {
    Chains column;
    std::ranges::copy_if(chains, std::back_inserter(column), [&](const CellBox& chain) {
      return chain.x0 >= band.begin && chain.x1 <= band.end;
    });
    if (!column.empty()) columns.push_back(std::move(column));
  }
  const size_t mean = columns.empty() ? 0 : chains.size() / columns.size();
  // Whole-number division drops nothing until the mean reaches 40; then columns with a single
  // chain go.
  std::erase_if(columns, [&](const Chains& column) { return column.size() < mean / 20; });
  return columns;
}

// They run side by side over the same rows.
bool AreLevel(std::span<const Chains> columns, int raster_rows) {
  constexpr double kMiddleSpread = 25, kHeightSpread = 25.5;
  CJXQDFLR_IntRangeSet extents;
  std::vector<int> middles, heights;
  for (const Chains& column : columns) {
    const CellBox box = BoxAround(column);
    extents.InsertRange({box.y0, box.y1});
    if (box.y0 >= 0 && box.y1 < raster_rows) {
      middles.push_back((box.y0 + box.y1) / 2);
      heights.push_back(box.Height());
    }
  }
  // The extents must join into one band. Of two columns, middles at 100 and 140 spread by 20 and
  // pass; 100 and 160 spread by 30 and fail.
  return extents.Count() == 1 && std::sqrt(Variance(middles)) <= kMiddleSpread &&
         std::sqrt(Variance(heights)) <= kHeightSpread;
}

bool HasEvenRows(const Chains& column) {
  constexpr double kGapSpread = 25;
  const CJXQDFLR_IntRangeSet bands = RowBands(column);
  const CellBox box = BoxAround(column);
  // A single band leaves no gaps to measure, so the shape decides: several chains in one tall,
  // narrow strip are no rows.
  if (column.size() > 1 && bands.Count() == 1 && box.Height() > 7 * box.Width()) return false;
  std::vector<int> gaps;
  for (int i = 0; i < bands.GapCount(); ++i) gaps.push_back(bands.GapAt(i).Length());
  // Gaps of 10 and 50 spread by 20 and pass; 10 and 70 spread by 30 and fail.
  return std::sqrt(Variance(gaps)) <= kGapSpread;
}

// The middle of the widest gap between the bands, if it is wider than `least`.
std::optional<int> FindCut(const CJXQDFLR_IntRangeSet& bands, int least, int wanted) {
  const int gap = bands.ExtremeGapIndex(Extreme::kLargest);
  // A negative index means that there is no gap, as with a single band.
  if (gap < 0) return std::nullopt;
  const CJXQDFLR_IntRange range = bands.GapAt(gap);
  if (range.Length() <= least || range.Length() < wanted) return std::nullopt;
  return (range.begin + range.end) / 2;
}

bool IsSplittable(const CellBox& region) {
  constexpr int kLeastSide = 25;  // pixels
  return region.Width() >= kLeastSide && region.Height() >= kLeastSide;
}

// Without this a cut could leave a part with no whole chain in it, which would be queued for
// nothing.
bool BothHold(std::span<const CellBox> chains, const SplitRegion& parts) {
  const auto holds = [&](const CellBox& part) {
    return std::ranges::any_of(chains, [&](const CellBox& chain) { return part.Contains(chain); });
  };
  return holds(parts.first) && holds(parts.second);
}

}  // namespace

bool IsTableRegion(std::span<const CellBox> all_chains, const CellBox& region, int columns, int rows) {
  constexpr int kLeastSide = 15;  // pixels
  constexpr size_t kLeastChains = 4;
  constexpr double kEvenEdges = 13.5;
  if (region.Width() < kLeastSide || region.Height() < kLeastSide) return false;
  const Chains within = ChainsWithin(all_chains, region);
  if (within.size() < kLeastChains) return false;
  // The comparison tells whether the region holds all the text, which turns on the stricter width
  // limits.
  const Chains chains = OrdinaryChains(within, region, within.size() == all_chains.size());
  if (chains.size() < kLeastChains) return false;

  const CellBox box = BoxAround(chains);
  // A single row much wider than high is a line of text.
  if (RowBands(chains).Count() == 1 && box.Width() > 3 * box.Height()) return false;
  const int wide = static_cast<int>(0.3f * static_cast<float>(columns));
  const auto wide_count =
      std::ranges::count_if(chains, [&](const CellBox& chain) { return chain.Width() > wide; });
  // On a raster of 400 columns a chain wider than 120 is wide; if more than three quarters are,
  // this is running text.
  if (static_cast<float>(wide_count) > 0.75f * static_cast<float>(chains.size())) return false;

  int band_count = 0;
  const std::vector<Chains> text_columns = ColumnsOf(chains, columns, band_count);
  if (band_count < 2 || text_columns.size() < 2 || !AreLevel(text_columns, rows)) return false;
  bool has_single_chain = false;
  int aligned = 0;
  for (const Chains& column : text_columns) {
    if (!HasEvenRows(column)) return false;
    // A column of one chain has no spread and is aligned for free, so its presence raises the
    // share asked for below from 0.5 to 0.75.
    has_single_chain |= column.size() == 1 && column[0].Height() <= 50 * column[0].Width();
    // The limit is a variance, not a deviation: 13.5 allows for less than 4 cells.
    aligned += AlignmentSpread(column) < kEvenEdges;
  }
  // Of four bands, two must be aligned, or three where a column has a single chain.
  return static_cast<float>(aligned) >= (has_single_chain ? 0.75f : 0.5f) * static_cast<float>(band_count);
}

std::optional<SplitRegion> SplitRegionByRows(std::span<const CellBox> chains, const CellBox& region) {
  const Chains within = ChainsWithin(chains, region);
  if (!IsSplittable(region) || within.empty()) return std::nullopt;
  // With a mean height of 10 the gap must be at least 8; for low chains the limit of more than 4
  // takes over.
  const std::optional<int> cut = FindCut(RowBands(within), 4, 4 * MeanOf(within, &CellBox::Height) / 5);
  // The cut must leave at least two rows of cells on either side.
  if (!cut || *cut <= region.y0 || *cut >= region.y1 - 1) return std::nullopt;
  const SplitRegion parts{{region.x0, region.y0, region.x1, *cut},
                          {region.x0, *cut + 1, region.x1, region.y1}};
  return BothHold(within, parts) ? std::optional(parts) : std::nullopt;
}

std::optional<SplitRegion> SplitRegionByColumns(std::span<const CellBox> chains, const CellBox& region) {
  const Chains within = ChainsWithin(chains, region);
  if (!IsSplittable(region) || within.empty()) return std::nullopt;
  // Gaps between columns may be small against the text: a mean width of 80 asks for 10, and never
  // is 5 or less enough.
  const std::optional<int> cut = FindCut(ColumnBands(within), 5, MeanOf(within, &CellBox::Width) / 8);
  if (!cut || *cut <= region.x0 || *cut >= region.x1 - 1) return std::nullopt;
  const SplitRegion parts{{region.x0, region.y0, *cut, region.y1},
                          {*cut + 1, region.y0, region.x1, region.y1}};
  return BothHold(within, parts) ? std::optional(parts) : std::nullopt;
}

}  // namespace layout
