// Lines by their place on the page: the last part of line_queries.h.

#include "layout/basics/range_gaps.h"
#include "layout/elements/layers/pixel_grid.h"
#include "layout/generators/tables/fill/line_queries.h"

namespace layout {
namespace {

// Counts, by position, how many drawn stretches of crossing lines begin or end at a known line.
std::optional<int> VoteOfCrossingLines(const CJXQDFLR_BorderInfoData& lines, Axis axis,
                                       CJXQDFLR_IntRange along, CJXQDFLR_IntRange across) {
  const std::map<int, float>& known = lines.GetLineCoordinateMap(axis);
  std::map<int, int> votes;
  for (const auto& [position, runs] : lines.GetLinePixelSet(Other(axis))) {
    if (!IsLineInside(along, position)) continue;
    for (const CJXQDFLR_IntRange& run : runs) {
      for (const int end : {run.begin, run.end}) {
        // An end without a known place on the page gets no vote, so a winner can be looked up in
        // the coordinate map.
        if (IsLineInside(across, end) && known.contains(end)) ++votes[end];
      }
    }
  }
  std::optional<int> winner;
  for (const auto& [position, count] : votes) {
    // Positions ascend, so with `>=` the last one wins a tie: two votes each for 5 and 9 give 9.
    if (!winner || count >= votes[*winner]) winner = position;
  }
  return winner;
}

}  // namespace

// A line drawn along the axis comes first, and the lowest position that fits wins. Only if there
// is none do the ends of crossing lines decide, for columns or in a turned table.
std::optional<int> FindLineInPageRect(const CJXQDFLR_BorderInfoData& lines, Axis axis,
                                      const CJXQDFLR_Rect& box,
                                      std::optional<CJXQDFLR_IntRange> restriction) {
  const std::optional<PixelRect> pixels = lines.region().PixelBox(box);
  if (!pixels) return std::nullopt;
  const CJXQDFLR_IntRange along = Along(*pixels, axis), within = Along(*pixels, Other(axis));
  // One pixel more on both sides lets in a line that rounding put just outside the box. Its exact
  // place on the page is checked below.
  const CJXQDFLR_IntRange across{within.begin - 1, within.end + 1};

  const std::map<int, float>& known = lines.GetLineCoordinateMap(axis);
  for (const auto& [position, runs] : lines.GetLinePixelSet(axis)) {
    if (!IsLineInside(across, position)) continue;
    const CJXQDFLR_IntRange extent = runs.Extent();
    // The outermost pixels don't count: a line from 20 to 40 is taken as 21 to 39 and misses a
    // restriction that begins at 40.
    if (restriction && !restriction->Intersects({extent.begin + 1, extent.end - 1})) continue;
    // The stretches are tested one by one, because the extent also covers the breaks: 0 to 10 and
    // 30 to 40 do not run through 15 to 25.
    if (std::ranges::none_of(runs.Stored(), [&](CJXQDFLR_IntRange run) { return run.Intersects(along); }))
      continue;
    const auto place = known.find(position);
    if (place != known.end() && Across(box, axis).ContainsValue(place->second)) return position;
  }
  if (axis == kColumnLines) {
    if (const std::optional<int> column = VoteOfCrossingLines(lines, kColumnLines, along, across))
      return column;
  }
  // In a turned table the columns of pixels are its rows.
  return lines.is_turned_text ? VoteOfCrossingLines(lines, kRowLines, along, across) : std::nullopt;
}

// Needs a column line between the sides of the cell, hence at least three, and text of more than
// one line, since the gaps between its lines are what is searched.
bool HasRuleInTextGap(const CJXQDFLR_BorderInfoData& lines, const PixelRect& cell,
                      const CJXQDFLR_RangeList& text_rows) {
  const std::optional<CJXQDFLR_Rect> page = lines.GetCellEdgeValues(cell);
  if (!page || text_rows.GapCount() == 0) return false;
  const std::vector<int> columns = CollectLinesInRect(lines, kColumnLines, cell);
  if (columns.size() < 3) return false;
  for (int i = 0; i < text_rows.GapCount(); ++i) {
    const CJXQDFLR_FloatRange gap = text_rows.GapAt(i);
    const std::optional<int> row =
        FindLineInPageRect(lines, kRowLines, {page->left, page->right, gap.lo, gap.hi}, cell.Columns());
    if (!row || !lines.GetLineCoordinateMap(kRowLines).contains(*row)) continue;
    const auto line = lines.GetLinePixelSet(kRowLines).find(*row);
    // A row found by the votes of crossing lines may have no pixels of its own. A rule in several
    // pieces is passed over too.
    if (line == lines.GetLinePixelSet(kRowLines).end() || line->second.Count() != 1) continue;
    const CJXQDFLR_IntRange run = line->second.At(0);
    // With columns 0, 8 and 24, a rule from 0 to 8 counts, but one from 1 to 8 doesn't, as it
    // begins exactly one pixel beside the first column.
    if (std::abs(run.begin - columns.front()) != 1 && std::abs(run.end - columns.back()) != 1) return true;
  }
  return false;
}

// The first record that overlaps the span at most one pixel away decides alone; without one, the
// place is accepted.
bool IsLineCoordinateConsistent(const CJXQDFLR_BorderInfoData& lines, Axis axis, CJXQDFLR_IntRange span,
                                int position, float page_position) {
  for (const RulingRecord& record : lines.Records(axis)) {
    const int distance = std::abs(record.position - position);
    if (distance > 1 || std::ranges::none_of(record.segments.Stored(),
                                             [&](CJXQDFLR_IntRange run) { return run.Intersects(span); })) {
      continue;
    }
    const float offset = std::fabs(page_position - record.page_position);
    if (distance == 0) return offset < std::numeric_limits<float>::epsilon();
    // Neighbours must be at least a pixel's size apart on the page. If that is 0.5 and the
    // neighbour lies at 100, then 100.3 is refused and 100.5 accepted.
    return !(offset < lines.region_pixel());
  }
  return true;
}

bool IsRowInWideGap(const CJXQDFLR_BorderInfoData& lines, const CJXQDFLR_RangeList& text_rows, int row) {
  const std::vector<int>& columns = lines.Separators(kColumnLines);
  if (columns.empty()) return false;
  const TableRegion& region = lines.region();
  // The column only serves to make a full pixel of the row; just the height of the resulting point
  // is used.
  const std::optional<CJXQDFLR_Point> point =
      PixelGridPixelToPoint(region.grid(), PixelPoint{columns.front(), row} + region.offset());
  if (!point) return false;
  const CJXQDFLR_FloatRange gap = text_rows.GapAt(RangeListIndexAt(text_rows, point->y));
  return gap.Length() > 0.5f * lines.region_pixel();
}

}  // namespace layout
