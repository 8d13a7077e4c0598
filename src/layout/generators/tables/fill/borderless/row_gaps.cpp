/*
 * Looks for the blank strip between the header of a table and its body, and answers with a null
 * range when no gap is convincing. FindIndentedBandGap compares neighbouring lines of text from
 * the top down; the others weigh gaps in projections, where a higher index lies further up.
 * FindWideUpperGap picks candidates in the first column and has FindWideGapNear seek a matching
 * gap in the whole projection. Limits scale with the width of a character or the height of text.
 */
#include "layout/generators/tables/fill/borderless/row_gaps.h"

#include <algorithm>

#include "layout/basics/range_gaps.h"
#include "layout/basics/range_places.h"

namespace layout {

CJXQDFLR_FloatRange FindIndentedBandGap(const TextRows& lines) {
  constexpr size_t kFewestLines = 4;
  constexpr float kIndent = 10, kColumnGap = 4, kClearGap = 2;  // characters
  CJXQDFLR_RangeList all;
  for (const TableGridBand& line : lines) all.AddAll(line.cross_extents);
  if (lines.size() < kFewestLines || all.IsEmpty()) return {};
  const float left = all.Extent().lo;

  for (size_t i = 0; i + 1 < lines.size(); ++i) {
    const TableGridBand &line = lines[i], &next = lines[i + 1];
    // With characters 5 wide and text from x = 50, a line counts as indented from x = 100 on.
    const float indent = kIndent * line.char_width;
    if (line.cross_extents.IsEmpty() || next.cross_extents.IsEmpty() ||
        line.cross_extents.LeadingEdgeAt(0) - left < indent) {
      continue;
    }
    const bool next_is_indented = next.cross_extents.LeadingEdgeAt(0) - left > indent;
    const CJXQDFLR_FloatRange titles = line.cross_extents.Extent();
    // Closing gaps narrower than four characters keeps the spaces between words from parting
    // columns.
    const CJXQDFLR_RangeList columns = WithoutGapsBelow(next.cross_extents, kColumnGap * next.char_width);
    if (columns.Count() == 1) {
      if (titles.Contains(columns.At(0)) || next_is_indented) continue;
      return {};
    }
    const float clear = kClearGap * next.char_width;
    // A gap must begin left of the titles and share with them either nothing or more than two
    // characters. With titles from 160 to 300, a gap from 120 to 200 shares 40, which passes a
    // limit of 10.
    const bool has_gap = std::ranges::any_of(Gaps(columns), [&](const RangeGap& gap) {
      const float shared = gap.range.Intersection(titles).Length();
      return gap.Width() >= clear && gap.range.lo < titles.lo && (!(shared > 0) || shared > clear);
    });
    if (has_gap) {
      const CJXQDFLR_FloatRange between{next.extent.hi, line.extent.lo};
      const float taller = std::max(line.extent.Length(), next.extent.Length());
      return taller > between.Length() ? CJXQDFLR_FloatRange{} : between;
    }
    if (!next_is_indented) return {};
  }
  return {};
}

CJXQDFLR_FloatRange FindRowGapBelowUpperContent(const CJXQDFLR_RangeList& all,
                                                const CJXQDFLR_RangeList& first,
                                                const CJXQDFLR_RangeList& others, float size) {
  if (all.GapCount() == 0 || first.IsEmpty() || others.GapCount() == 0) return {};
  const float top = first.TrailingEdgeAt(first.Count() - 1);
  const float widest =
      first.GapCount() > 0 ? first.ExtremeGap(Extreme::kLargest) : first.ExtremeLength(Extreme::kLargest);
  // With text 10 high, a widest gap of 6 gives 12 and one of 30 gives 20.
  const float wide = 2 * std::min(size, widest);

  CJXQDFLR_FloatRange nearest;  // the first gap above the first column
  for (const RangeGap& gap : Gaps(all)) {
    if (!(gap.range.hi >= top)) continue;
    if (nearest.IsNull()) nearest = gap.range;
    // A narrow gap still counts if the other columns leave a wide one around it.
    if (gap.Width() < wide) {
      const int other = IndexOfGapHolding(others, gap.range);
      if (other < 0 || others.GapAt(other).Length() < wide) continue;
    }
    // The gap may begin below `top` by less than the height of text: with `top` at 700 and size
    // 10, 695 passes and 690 does not.
    if (size > top - gap.range.lo) return gap.range;
  }
  const float last_gap = first.GapAt(first.GapCount() - 1).Length();
  if (last_gap > nearest.Length() && last_gap > wide) return {};

  bool is_wide = nearest.Length() > size;
  for (const RangeGap& gap : Gaps(others)) {
    if (!(gap.range.hi >= top)) continue;
    // Once another gap is at least as wide as `nearest`, this stays false for the rest of the
    // loop.
    if (is_wide && !nearest.Intersects(gap.range)) is_wide = nearest.Length() > gap.Width();
    if (gap.Width() < wide) continue;
    for (int i = all.GapCount() - 1; i >= 0; --i) {
      if (all.GapAt(i).Intersects(gap.range)) return all.GapAt(i);
    }
  }
  return is_wide ? nearest : CJXQDFLR_FloatRange{};
}

CJXQDFLR_FloatRange FindWideUpperGap(const CJXQDFLR_RangeList& all, const CJXQDFLR_RangeList& first,
                                     float size) {
  constexpr int kUpperGaps = 3;
  const int last = first.GapCount() - 1;
  for (int i = last; i >= 0 && i > last - kUpperGaps; --i) {
    const float width = first.GapAt(i).Length();
    // With size 10, a gap of 21 stands out alone, while one of 12 needs a gap smaller than 6 above
    // it. The uppermost gap has only the first way.
    const bool stands_out =
        width > 2 * size || (width >= size && i < last && width > 2 * first.GapAt(i + 1).Length());
    if (!stands_out) continue;
    const CJXQDFLR_FloatRange found = FindWideGapNear(all, first.GapAt(i), size);
    if (found.HasLength()) return found;
  }
  return {};
}

CJXQDFLR_FloatRange FindWideGapNear(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& range,
                                    float size) {
  constexpr int kMaxGaps = 5;
  if (!range.HasLength()) return {};
  const int last = list.GapCount() - 1;
  for (int i = last, met = 0; i >= 0 && met < kMaxGaps; --i) {
    const CJXQDFLR_FloatRange gap = list.GapAt(i);
    const float shared = gap.Intersection(range).Length();
    if (!(shared > 0)) continue;
    // Gaps that miss the range do not use up the five tries.
    ++met;
    // The overlap is what gets measured, but the whole gap is returned.
    if (shared > 2 * size ||
        (i > 0 && i < last && shared > 2 * list.GapAt(i - 1).Length() &&
         shared > 2 * list.GapAt(i + 1).Length()) ||
        (i == last && shared > size && range.Contains(gap))) {
      return gap;
    }
  }
  return {};
}

}  // namespace layout
