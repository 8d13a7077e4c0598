/*
 * Sums up several lines as one: the union of what they cover, their typical character size, and
 * the gaps of a projection that meet a given range.
 */
#include "layout/generators/tables/fill/gaps/row_extents.h"

#include "layout/basics/typical_size.h"

namespace layout {

CJXQDFLR_RangeList UniteExtents(std::span<const TableGridBand> rows,
                                CJXQDFLR_RangeList TableGridBand::*extents) {
  std::vector<CJXQDFLR_RangeList> lists;
  lists.reserve(rows.size());
  for (const TableGridBand& row : rows) lists.push_back(row.*extents);
  return UnionOf(lists);
}

std::optional<CharSize> TypicalCharacters(std::span<const TableGridBand> rows) {
  std::vector<float> widths, heights;
  for (const TableGridBand& row : rows) {
    widths.push_back(row.char_width);
    heights.push_back(row.char_height);
  }
  const std::optional<float> width = Typical(std::move(widths)), height = Typical(std::move(heights));
  return width && height ? std::optional(CharSize{*width, *height}) : std::nullopt;
}

std::vector<RangeGap> GapsMeeting(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& range) {
  std::vector<RangeGap> gaps;
  const std::span<const CJXQDFLR_FloatRange> stored = list.Stored();
  if (stored.size() < 2) return gaps;
  // Gap i lies between the stored pieces i and i + 1, and the search skips gaps that end before
  // the range. With pieces 0-2, 5-6 and 9-12 and the range 4-7, it starts at gap 0 (2-5) and also
  // takes gap 1 (6-9).
  const auto after = std::ranges::lower_bound(stored.subspan(1), range.lo, {}, &CJXQDFLR_FloatRange::lo);
  for (auto gap = static_cast<int>(after - stored.subspan(1).begin());
       gap < list.GapCount() && stored[gap].hi <= range.hi; ++gap) {
    const RangeGap each = Gaps(list).At(list.FlipGapIndex(gap));
    if (each.range.Intersects(range)) gaps.push_back(each);
  }
  // The search runs in storage order, so a list walked backwards needs its gaps turned round.
  if (!list.forward) std::ranges::reverse(gaps);
  return gaps;
}

}  // namespace layout
