/*
 * Judges by position and width where gaps, cells and pieces lie in a row, and whether pieces run
 * across the gaps of another row. The functions keep no state and do not call each other. Widths
 * on the page are compared with a character size or a tolerance, index ranges with shares of their
 * row.
 */
#include "layout/generators/tables/fill/gaps/gap_places.h"

#include "base/numbers.h"
#include "layout/basics/range_gaps.h"

namespace layout {

bool IsGapNearListEnd(const CJXQDFLR_RangeList& row, std::span<const float> places, float size) {
  if (places.size() != 1) return false;
  const int index = RangeListIndexAt(row, places.front());
  if (index < 0) return true;
  const CJXQDFLR_FloatRange gap = row.GapAt(index), extent = row.Extent();
  // Lengths are rounded up to whole characters. At size 10, a gap 20..25 in a row 0..300 has 2
  // before it, is 1 wide and has 28 after it; 5 * 2 < 28, so it is near the start. The 64-bit type
  // keeps the factor 5 from overflowing.
  const auto in_characters = [size](float length) { return int64_t{base::CeilToInt(length / size)}; };
  const int64_t before = in_characters(gap.lo - extent.lo), width = in_characters(gap.Length()),
                after = in_characters(extent.hi - gap.hi);
  const bool is_near_start = 5 * before < after, is_near_end = 5 * after < before;
  if (width == 1) return is_near_start || is_near_end;
  return width <= 2 && ((before <= 2 && is_near_start) || (after <= 2 && is_near_end));
}

bool IsExtentCentredInExtent(const CJXQDFLR_RangeList& row, const CJXQDFLR_RangeList& other) {
  if (row.IsEmpty()) return true;
  // Only centres matter here, so a row much wider than the other can pass too. An empty `other`
  // fails unless the row is empty as well.
  return !other.IsEmpty() && Middle(other.Extent(), 0.1f).ContainsValue(row.Extent().Center());
}

bool IsIndexRangeCentredOrWide(const CJXQDFLR_IntRangeSet& row, const CJXQDFLR_IntRangeSet& cells, int index,
                               int count, bool half_is_wide) {
  constexpr float kMost = 0.8f, kThird = 0.33f;
  if (row.IsEmpty() || cells.IsEmpty()) return false;
  const CJXQDFLR_IntRange whole = row.Extent(), part = cells.Extent();
  const auto row_length = static_cast<float>(row.TotalLength()),
             cells_length = static_cast<float>(cells.TotalLength());
  if (cells_length > kMost * row_length) return true;
  if (count > 2 &&
      ((index == 0 && whole.begin == part.begin) || (index == count - 1 && whole.end == part.end))) {
    return true;
  }

  const auto width = static_cast<float>(whole.Length());
  // The middle of the cells as a share of the row's extent. In a row 0..10, cells 3..6 give 9 / 2
  // = 4 and so 0.4, which passes the last test; cells 6..8 give 0.7 and fail it.
  const auto middle = static_cast<float>((int64_t{part.begin} + part.end) / 2 - whole.begin) / width;
  if (cells.Count() > 1)
    return (middle > 0.4f && middle < 0.6f) || static_cast<float>(part.Length()) > kThird * width;
  if (part.begin == whole.begin && (part.Length() == 1 || row_length < 2 * cells_length)) return true;
  if (half_is_wide && cells_length > 0.5f * row_length) return true;
  return middle > kThird && middle < 0.66f;
}

bool IsSparseIndexPattern(std::span<const int> columns, std::span<const int> borders,
                          const CJXQDFLR_FloatRange& span, float size) {
  if (borders.size() < 2) return false;
  const size_t cells = borders.size() - 1;
  const float share = static_cast<float>(columns.size()) / static_cast<float>(cells);
  const float width = span.Length();
  if (cells >= 4) {
    if (share >= 0.5f || (share > 0.2f && width > 4 * size)) return true;
    if (share <= 0.2f || width <= 2 * size) return false;
    // Between the limits, the width in the grid decides. With borders 0, 1, 7, 8, 9 and column 1,
    // the share is 0.25 and 6 are covered; half of 9 is 4 in whole numbers, so it passes.
    int64_t covered = 0;
    for (const int column : columns) {
      if (column >= 0 && static_cast<size_t>(column) < cells)
        covered += borders[column + 1] - borders[column];
    }
    return covered >= (int64_t{borders.back()} - borders.front()) / 2;
  }

  if (share > 0.66f || (share > 0.33f && width > 8 * size)) return true;
  if (columns.size() == 1 && cells == 2) {
    if (width > 2 * size) return true;
  } else if (cells < 2) {
    return false;
  }
  // What passes this is one column of two, on a span of at most two characters. It must be over
  // four times as wide as the missing one: with borders 0, 1, 6, column 1 has 5 against 1.
  if (share < 0.5f) return false;
  const auto has = [&](size_t column) { return std::ranges::count(columns, static_cast<int>(column)) > 0; };
  const int64_t first = borders[1] - borders[0], last = borders[cells] - borders[cells - 1],
                all = int64_t{borders[cells]} - borders[0];
  return (!has(0) && all - first > 4 * first) || (!has(cells - 1) && all - last > 4 * last);
}

bool DoGapsCutRanges(CJXQDFLR_RangeList row, CJXQDFLR_RangeList other, float tolerance) {
  if (row.IsEmpty() || other.Count() < 2) return false;
  row.MergeCloserThan(tolerance);
  other.MergeCloserThan(tolerance);
  const auto cuts = [tolerance](const RangeGap& gap, const CJXQDFLR_FloatRange& piece) {
    if (piece.Contains(gap.range)) return true;
    const float common = piece.Intersection(gap.range).Length();
    // With a tolerance of 2 and a gap 20..30, a piece 10..29 covers 9, more than 8, and cuts it. A
    // piece 10..27 covers 7 and has its centre outside the gap, so it does not.
    return common > 0 && (common > std::max(0.8f * gap.Width(), tolerance) ||
                          Middle(gap.range, 0.1f).ContainsValue(piece.Center()));
  };
  const auto cut = std::ranges::count_if(row, [&](const CJXQDFLR_FloatRange& piece) {
    return std::ranges::any_of(Gaps(other), [&](const RangeGap& gap) { return cuts(gap, piece); });
  });
  // The count is taken after merging. A single piece must itself cut a gap, and if merging closed
  // all gaps of the other row, the answer is false.
  return cut >= std::max(row.Count() - 1, 1);
}

bool AnyGapMidpointCovered(const CJXQDFLR_RangeList& row, const CJXQDFLR_RangeList& other, float size,
                           bool wide_only) {
  return std::ranges::any_of(Gaps(other), [&](const RangeGap& over) {
    if (wide_only ? !(over.Width() >= size) : !(over.Width() > 0.5f * size)) return false;
    return std::ranges::any_of(Gaps(row), [&](const RangeGap& gap) {
      if (!over.range.ContainsValue(gap.range.Center())) return false;
      if (!wide_only) return gap.Width() > 0.5f * size;
      // The row's own gap is not measured here, only what both share. At size 10, a gap 4..12
      // within 0..12 shares 8 and passes; 8..14 shares 4 and fails, unless the other gap is at
      // least 20 wide.
      return over.Width() >= 2 * size || over.range.Intersection(gap.range).Length() >= 0.5f * size;
    });
  });
}

}  // namespace layout
