// Which gap below a header gets the separator, and where in it: see header_strip.h.

#include <set>

#include "layout/generators/tables/fill/columns/header_strip.h"
#include "layout/generators/tables/fill/gaps/edge_alignment.h"
#include "layout/generators/tables/fill/separator_placement.h"

namespace layout {
namespace {

// Where column lines are drawn, on the page.
std::vector<float> DrawnPlaces(const CJXQDFLR_BorderInfoData& lines) {
  std::vector<float> places;
  const std::map<int, float>& known = lines.GetLineCoordinateMap(kColumnLines);
  for (const auto& [column, runs] : lines.GetLinePixelSet(kColumnLines)) {
    // A line can have pixels without a known page coordinate; such a line is left out.
    const auto place = known.find(column);
    if (place != known.end()) places.push_back(place->second);
  }
  return places;
}

// Each gap carries its index in `columns`, so the result is valid only until a gap before it is
// merged.
std::vector<RangeGap> GapsBelow(const CJXQDFLR_RangeList& columns, const CJXQDFLR_FloatRange& title_gap,
                                float least) {
  std::vector<RangeGap> below;
  for (const RangeGap& gap : Gaps(columns)) {
    if (gap.Width() >= least && gap.range.Intersection(title_gap).Length() >= least) below.push_back(gap);
  }
  return below;
}

}  // namespace

// Where one gap between titles stands over several gaps of the body, this picks those that may
// part columns and merges the columns on both sides of the others. `columns` is changed in place.
void MergeGapsUnderHeaderGap(const Fill& fill, std::span<const TableGridBand> lines,
                             const CJXQDFLR_RangeList& header, CJXQDFLR_RangeList& columns, float width) {
  // A gap that lies wholly under the text of a title cannot part columns, so it goes first and
  // does not compete below.
  CloseGapsIf(columns, [&](const RangeGap& gap) {
    return gap.Width() >= 0.5f * width && header.ContainsRange(gap.range);
  });
  // Gaps narrower than a character lie between words of a title and must not count as gaps between
  // titles.
  const CJXQDFLR_RangeList titles = WithoutGapsBelow(header, width);
  const std::vector<float> drawn = DrawnPlaces(fill.lines);
  for (const RangeGap& title_gap : Gaps(titles)) {
    // Collected anew for each title gap, since the merging for the one before has shifted the
    // indexes.
    const std::vector<RangeGap> below = GapsBelow(columns, title_gap.range, 0.5f * width);
    if (below.size() < 2) continue;
    const auto has_line = [&](const RangeGap& gap) {
      return std::ranges::any_of(drawn, [&](float place) {
        return title_gap.range.ContainsValue(place) && gap.range.ContainsValue(place);
      });
    };
    // One drawn line is enough to make lines the only measure: then even the widest gap is merged
    // if no line runs through it.
    const bool lines_decide = std::ranges::any_of(below, has_line);
    const int widest = std::ranges::max_element(below, {}, &RangeGap::Width)->index;
    // Without lines, take a width of 5 and gaps of 14 and 8 below. The one of 14 stays as the
    // widest. The one of 8 shares at most 8 units, not more than 10, so it stays only if the text
    // to its right starts aligned.
    const auto stays = [&](const RangeGap& gap) {
      if (lines_decide) return has_line(gap);
      return gap.index == widest || gap.range.Intersection(title_gap.range).Length() > 2 * width ||
             AreBandsAlignedInColumn(lines, columns.At(gap.index + 1), width, TextEnd::kStart);
    };
    // From back to front, because a merge shifts the indexes behind it. The column to the right of
    // an earlier gap may have grown by then, but its start, which the alignment test uses, is the
    // same.
    for (auto gap = below.rbegin(); gap != below.rend(); ++gap) {
      if (!stays(*gap)) columns.MergeWithNext(gap->index);
    }
  }
}

std::optional<DrawnColumn> FindDrawnColumn(const Fill& fill, const Area& strip, const CJXQDFLR_Rect& gap) {
  const std::optional<int> column = FindLineInPageRect(fill.lines, kColumnLines, gap, strip.Span(Axis::Y));
  if (!column) return std::nullopt;
  const std::map<int, float>& places = fill.lines.GetLineCoordinateMap(kColumnLines);
  const auto place = places.find(*column);
  return place == places.end() ? std::nullopt : std::optional(DrawnColumn{*column, place->second});
}

void AddDrawnColumn(const Fill& fill, const Area& strip, const DrawnColumn& drawn, ColumnPlaces& places) {
  // Page places are floats, so a place already listed is recognised by near equality and not added
  // twice.
  const bool is_known =
      std::ranges::any_of(places.on_lines, [&](float place) { return FloatNearlyEqual(place, drawn.place); });
  if (!is_known && (!fill.lines.GetLinePixelSet(kColumnLines).contains(drawn.column) ||
                    IsTableRulingLine(fill, kColumnLines, strip.Span(Axis::Y), drawn.column))) {
    places.on_lines.push_back(drawn.place);
  }
}

void PlaceSeparatorInWideGap(const Fill& fill, const Area& strip, const CJXQDFLR_Rect& gap, float place,
                             ColumnPlaces& places) {
  const std::optional<PixelRect> pixels = fill.region().PixelBox(gap);
  if (!pixels) {
    // A gap without a pixel box makes the whole result void, including places found for earlier
    // gaps.
    places = {};
    return;
  }
  if (const std::optional<DrawnColumn> drawn = FindDrawnColumn(fill, strip, gap)) {
    // A drawn line rules out a place in the text even if it lies outside the gap and is not added
    // itself.
    if (gap.Horizontal().ContainsValue(drawn->place)) AddDrawnColumn(fill, strip, *drawn, places);
    return;
  }
  places.in_text.push_back(
      PositionInGap(fill, kColumnLines, pixels->Columns(), gap.Horizontal()).value_or(place));
}

}  // namespace layout
