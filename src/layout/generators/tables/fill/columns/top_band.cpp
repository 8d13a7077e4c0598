// Is the low first row of a strip its header, or a title that has nothing to do with the columns below?

#include "layout/generators/tables/fill/columns/header_strip.h"
#include "layout/generators/tables/fill/gap_pairs.h"

namespace layout {
namespace {

// Judges whether the low first row of a strip is the header of the columns below. One test looks
// for the strip under the header cells noted in the fill; the other compares the gaps of the first
// row with those of the body. That comparison runs just for a low, undivided row at the top of the
// fill box, and anything it cannot judge counts as a header. Neither test changes the fill.
std::vector<CJXQDFLR_FloatRange> GapsWiderThan(const CJXQDFLR_RangeList& list, float width) {
  std::vector<CJXQDFLR_FloatRange> wide;
  for (const RangeGap& gap : Gaps(list)) {
    if (gap.Width() > width) wide.push_back(gap.range);
  }
  return wide;
}

// Lines on the edges of the header are left out, and a run counts when it lies wholly within the
// columns. The header must have some height, or the two iterators could cross.
bool HasStrokeInside(const Fill& fill, const Area& header) {
  const CJXQDFLR_IntRange rows = header.Span(Axis::Y), columns = header.Span(Axis::X);
  const LineRuns& lines = fill.lines.GetLinePixelSet(kRowLines);
  return std::any_of(lines.upper_bound(rows.begin), lines.lower_bound(rows.end), [&](const auto& line) {
    return std::ranges::any_of(line.second, [&](CJXQDFLR_IntRange run) { return columns.Contains(run); });
  });
}

// The last line of a few has a single gap, and it is this one of the body.
bool HasOneTitleGapOver(const Area& header, const CJXQDFLR_FloatRange& gap, float width) {
  const TextRows& lines = header.ContentRows();
  if (lines.empty() || lines.size() > 3) return false;
  const std::vector<CJXQDFLR_FloatRange> above = GapsWiderThan(lines.back().cross_extents, width);
  return above.size() == 1 && above.front().Intersection(gap).Length() > width;
}

// The titles begin behind the last column. `all` is what header and body cover.
bool BeginsTooFarRight(const CJXQDFLR_FloatRange& title, const CJXQDFLR_FloatRange& last_gap,
                       const CJXQDFLR_FloatRange& all, float width) {
  // Take a last gap of {60, 70}, an extent of {0, 100} and a width of 5. Titles at {72, 90} begin
  // behind the gap, and {66, 90} begin 6 into it, so both are too far right; {63, 90} are not.
  if (last_gap.lo >= title.lo || title.lo < all.Center()) return false;
  if (title.lo > last_gap.hi) return true;
  return title.hi > last_gap.hi && title.lo - last_gap.lo > width;
}

}  // namespace

HeaderCover FindHeaderCellOver(const Fill& fill, const Area& strip) {
  const CJXQDFLR_IntRange columns = strip.Span(Axis::X), rows = strip.Span(Axis::Y);
  for (const auto& [cell, strips] : fill.header_cells) {
    if (!cell.Contains(columns)) continue;
    for (const CJXQDFLR_IntRange& known : strips) {
      // For known rows {10, 90}, the strips {10, 90} and {20, 50} match, but {50, 90} does not: a
      // smaller strip must end before the known one.
      if (known.Equals(rows) || (known.Contains(rows) && rows.end < known.end))
        return cell.Equals(columns) ? HeaderCover::kSameColumns : HeaderCover::kWider;
    }
  }
  return HeaderCover::kNone;
}

bool ConfirmTopBand(const Fill& fill, const Area& strip) {
  const std::vector<int>& rows = strip.Lines(kRowLines);
  if (strip.box().y != fill.fill_box.y || rows.size() < 2 || rows[1] - rows[0] > kLowHeader) return true;
  const Area header = strip.Part(Axis::Y, {rows[0], rows[1]}), below = strip.After(kRowLines, rows[1]);
  const std::optional<CharSize> size = strip.Characters();
  if (header.Lines(kColumnLines).size() != 2 || HasStrokeInside(fill, header) || !size) return true;

  const float width = size->width;
  const CJXQDFLR_RangeList &titles = header.Content(Axis::X), &body = below.Content(Axis::X);
  const std::vector<CJXQDFLR_FloatRange> gaps = GapsWiderThan(body, width);
  if (titles.IsEmpty() || gaps.empty()) return true;
  const GapPairs pairs(titles, body);
  const bool goes_on = std::ranges::any_of(pairs.pairs(), [&](const GapPair& pair) {
    return pair.header.Width() >= width && pair.shared.Length() > 0.5f * width;
  });
  if (goes_on) return true;

  CJXQDFLR_RangeList all = titles;
  all.AddAll(body);
  const std::vector<CJXQDFLR_FloatRange> free = GapsWiderThan(all, width);
  const CJXQDFLR_FloatRange title = titles.Extent();
  // The titles close no gap and stand wholly before the first or behind the last, with half a
  // character of tolerance. For a width of 6 and a first gap from 100, titles that end at 102
  // still count as before it.
  if (gaps.size() == free.size() &&
      (title.hi < gaps.front().lo + 0.5f * width || title.lo > gaps.back().hi - 0.5f * width)) {
    return false;
  }
  for (const CJXQDFLR_FloatRange& gap : gaps) {
    // Gaps are compared as exact ranges, so one that the titles merely narrow is not free either.
    const bool is_free = std::ranges::find(free, gap) != free.end();
    if (!is_free && title.Contains(gap) && HasOneTitleGapOver(header, gap, width)) return false;
  }
  if (gaps.size() == 1) {
    const bool stays_free = std::ranges::any_of(Gaps(all), [&](const RangeGap& gap) {
      return gap.range.Intersection(gaps.front()).Length() >= width;
    });
    // With a single gap in the body, the row is a header unless the gap stays open and the titles
    // begin in the last fifth, beyond 80 for an extent of {0, 100}. In that case the last test
    // decides.
    if (!stays_free || !(title.lo > 0.2f * all.Extent().lo + 0.8f * all.Extent().hi)) return true;
  }
  return !BeginsTooFarRight(title, gaps.back(), all.Extent(), width);
}

}  // namespace layout
