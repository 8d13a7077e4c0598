/*
 * Turns a gap between two bands of text or cells into one page coordinate for a separator.
 * AddSeparatorBetweenBands is the widest entry: a drawn row line settles the matter, whether by
 * its place or by a refusal, and otherwise PositionInGap and then SnapSeparatorToRuling are asked.
 * Snapping widens the gap's pixel window a little and lets PickRulingPixelLine choose among the
 * edges in fill.fill_edges, so without a tally there it leaves the position as it was. Results are
 * returned, not stored in Fill.
 */
#include "layout/generators/tables/fill/separator_placement.h"

namespace layout {
namespace {

struct EdgeChoice {
  void Add(int position, int count) {
    positions.push_back(position);
    // Edges arrive in ascending order of position, so among equal counts the one with the highest
    // line number stays.
    by_count[count] = position;  // of equal ones, the last
  }
  bool Has(int position) const { return std::ranges::find(positions, position) != positions.end(); }

  // The line with by far the most edges.
  std::optional<int> Dominant() const {
    constexpr float kByFar = 1.25f;
    // Lines of equal count share one key, so a window where they all tie has no dominant line.
    if (by_count.size() < 2) return std::nullopt;
    const auto most = by_count.rbegin(), next = std::next(most);
    // The product is cut to a whole number: against a count of 4 the bound is 5, so 5 edges do not
    // dominate and 6 do.
    const bool dominates = most->first > static_cast<int>(kByFar * static_cast<float>(next->first));
    return dominates ? std::optional(most->second) : std::nullopt;
  }
  std::optional<int> Most() const {
    return by_count.empty() ? std::nullopt : std::optional(by_count.rbegin()->second);
  }
  std::optional<int> Central(CJXQDFLR_IntRange window) const {
    const int last = window.end - 1, sum = window.begin + last;
    const bool has_centre = window.Length() % 2 != 0;
    const int centre = sum / 2;
    if (has_centre && Has(centre)) return centre;
    const int before = has_centre ? centre - 1 : (sum - 1) / 2,
              after = has_centre ? centre + 1 : (sum + 1) / 2;
    if (Has(before)) return before;
    return Has(after) ? std::optional(after) : std::nullopt;
  }

  std::vector<int> positions;
  std::map<int, int> by_count;
};

}  // namespace

std::optional<float> PickRulingPixelLine(const Fill& fill, Axis axis, CJXQDFLR_IntRange window) {
  const FillEdgeTally& tally = fill.fill_edges[axis];
  EdgeChoice shared, single;  // where one area ends and another begins, and all others
  if (!window.HasLength()) return std::nullopt;
  for (auto edge = tally.lower_bound(window.begin); edge != tally.end() && edge->first < window.end; ++edge) {
    (edge->second.begins && edge->second.ends ? shared : single).Add(edge->first, edge->second.count);
  }
  // Most() finds something whenever there is an edge, so `single` gets its turn only if `shared`
  // is empty.
  for (const EdgeChoice& edges : {shared, single}) {
    std::optional<int> position = edges.Dominant();
    if (!position) position = edges.Central(window);
    if (!position) position = edges.Most();
    if (position) return tally.at(*position).Mean();
  }
  return std::nullopt;
}

float SnapSeparatorToRuling(const Fill& fill, Axis axis, const CJXQDFLR_FloatRange& gap, float position) {
  const TableRegion& region = fill.region();
  const std::optional<PixelRect> strip =
      region.PixelBox(CJXQDFLR_Rect::FromRanges(axis, Along(region.grid().rect, axis), gap));
  if (!strip) return position;
  // A line that is known already is no place for another.
  CJXQDFLR_IntRange window = Along(*strip, Other(axis));
  if (!fill.lines.IsSeparator(axis, window.begin - 1)) --window.begin;
  if (!fill.lines.IsSeparator(axis, window.end + 1)) ++window.end;
  const std::optional<float> edge = PickRulingPixelLine(fill, axis, window);
  // The window may have been widened beyond the gap, so the edge is held against the gap itself
  // once more.
  return edge && gap.ContainsValue(*edge) ? *edge : position;
}

std::optional<float> PositionInGap(const Fill& fill, Axis axis, CJXQDFLR_IntRange window,
                                   const CJXQDFLR_FloatRange& gap) {
  for (const RulingRecord& record : fill.lines.Records(axis)) {
    if (IsLineInside(window, record.position) && gap.ContainsValue(record.page_position))
      return record.page_position;
  }
  // Proposals are compared by their page position alone; `window` does not limit them.
  for (const ProposedLine& line : fill.proposals[axis]) {
    if (gap.ContainsValue(line.page_position)) return line.page_position;
  }
  return std::nullopt;
}

std::optional<float> AddSeparatorBetweenBands(const Fill& fill, const CJXQDFLR_Rect& strip,
                                              CJXQDFLR_IntRange columns, const CJXQDFLR_FloatRange& lower,
                                              const CJXQDFLR_FloatRange& upper, std::span<const float> known,
                                              bool check) {
  constexpr float kFarEdge = 0.1f;     // of a line of text, beyond which a rule belongs to the next
  constexpr float kNearPixels = 0.1f;  // by which a rule may miss the gap
  // The search covers both bands and not just the gap, so that a line drawn through the rim of the
  // text is found too.
  const CJXQDFLR_Rect both{strip.left, strip.right, lower.lo, upper.hi};
  const std::optional<PixelRect> pixels = fill.region().PixelBox(both);
  if (!pixels) return std::nullopt;

  const CJXQDFLR_FloatRange gap{lower.hi, upper.lo};
  if (const std::optional<int> row = FindLineInPageRect(fill.lines, kRowLines, both, columns)) {
    const auto place = fill.lines.GetLineCoordinateMap(kRowLines).find(*row);
    // With bands at 100 to 110 and 120 to 130, a line counts here between 101 and 129. One further
    // out is passed over, and the search goes on below.
    if (place != fill.lines.GetLineCoordinateMap(kRowLines).end() &&
        place->second > lower.lo + kFarEdge * lower.Length() &&
        place->second < upper.hi - kFarEdge * upper.Length()) {
      const float y = place->second, slack = kNearPixels * fill.lines.region_pixel();
      const bool is_known =
          std::ranges::any_of(known, [y](float other) { return FloatNearlyEqual(other, y); });
      // From here on the drawn line decides: if it is known, misses the gap by more than the slack
      // or is no ruling, there is no separator at all, and no other place is tried.
      if (is_known || !gap.Inflated(slack, slack).ContainsValue(y) ||
          (check && !IsTableRulingLine(fill, kRowLines, columns, *row))) {
        return std::nullopt;
      }
      return y;
    }
  }
  if (const std::optional<float> y = PositionInGap(fill, kRowLines, pixels->Rows(), gap)) return y;
  return SnapSeparatorToRuling(fill, kRowLines, gap, gap.Center());
}

}  // namespace layout
