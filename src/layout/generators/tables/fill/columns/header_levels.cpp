// A header with rules between its levels. Columns are sought from the first level on that has those of the
// body; the titles above stay whole.
//
//            2021           2022
//   -------------------------------      a rule in this strip, but not across the table
//         Jan    Jul     Jan    Jul
//   ===============================

#include "layout/generators/tables/fill/column_rules.h"
#include "layout/generators/tables/fill/columns/column_votes.h"

namespace layout {
namespace {

std::vector<CJXQDFLR_FloatRange> ClearGapsOf(const Area& area, const CharSize& size) {
  std::vector<CJXQDFLR_FloatRange> gaps;
  for (const RangeGap& gap : Gaps(area.Content(Axis::X))) {
    if (gap.Padded(size.width) >= size.Gap()) gaps.push_back(gap.range);
  }
  return gaps;
}

std::vector<CJXQDFLR_FloatRange> BodyGapsOf(const Area& body, const CharSize& size) {
  std::vector<CJXQDFLR_FloatRange> gaps;
  for (const RangeGap& gap : Gaps(body.Content(Axis::X))) {
    if (gap.Width() >= size.Gap() && gap.Padded(size.width) > size.Gap()) gaps.push_back(gap.range);
  }
  return gaps;
}

bool SharesMoreThan(std::span<const CJXQDFLR_FloatRange> gaps, const CJXQDFLR_FloatRange& gap, float width) {
  return std::ranges::any_of(
      gaps, [&](const CJXQDFLR_FloatRange& other) { return other.Intersection(gap).Length() > width; });
}

// How many gaps of the body go on through all levels from this one on.
int CountContinuedGaps(const Area& levels, std::span<const CJXQDFLR_FloatRange> body, float width) {
  const CJXQDFLR_RangeList& titles = levels.Content(Axis::X);
  return static_cast<int>(std::ranges::count_if(body, [&](const CJXQDFLR_FloatRange& gap) {
    return gap.lo <= titles.Extent().hi && gap.hi >= titles.Extent().lo &&
           std::ranges::any_of(Gaps(titles), [&](const RangeGap& above) {
             return above.Width() >= width && above.range.Intersects(gap);
           });
  }));
}

}  // namespace

bool SplitBelowSubdividedHeader(Fill& fill, const Area& strip, const Area& part) {
  const std::vector<int> rows = part.Lines(kRowLines);
  if (rows.size() < 3) return false;
  const Area header = strip.Part(Axis::Y, {rows[0], rows[1]});
  const std::vector<Area> levels = header.Rows();
  if (levels.size() < 2) return false;

  const CharSize size = CharactersOf(strip);
  const float width = size.Gap();
  const std::vector<CJXQDFLR_FloatRange> body = BodyGapsOf(strip.Part(Axis::Y, {rows[1], rows.back()}), size);
  if (body.empty()) return false;
  const std::vector<CJXQDFLR_FloatRange> in_header = ClearGapsOf(header, size),
                                         in_first = ClearGapsOf(levels.front(), size);
  const bool starts_with_columns = std::ranges::any_of(body, [&](const CJXQDFLR_FloatRange& gap) {
    return SharesMoreThan(in_header, gap, width) && SharesMoreThan(in_first, gap, width);
  });
  if (starts_with_columns) return false;

  const auto all = static_cast<int>(body.size());
  for (size_t i = 0; i < levels.size(); ++i) {
    const int top = levels[i].box().y;
    const Area rest = header.After(kRowLines, top);
    // Letters are pieces of their own: only a clear gap shows that a level has columns.
    if (ClearGapsOf(levels[i], size).empty() || rest.Content(Axis::X).Count() < 2) continue;
    const int continued = CountContinuedGaps(rest, body, width);
    const Area below = strip.After(kRowLines, top);
    if (continued == all) {
      if (i > 0) DetectColumnSeparators(fill, below);
      return i > 0;
    }
    if (i + 1 == levels.size() && continued >= all / 2) {
      fill.pass_top_row = top;
      DetectColumnSeparators(fill, below);
      fill.pass_top_row = strip.box().y;
      return true;
    }
  }
  return false;
}

}  // namespace layout
