/*
 * Finds the grid line that a part of an element stands on, by comparing its pixel box with the
 * line positions of a region. Box sides and lists of edges both go through MatchEdgeToGridLine,
 * which picks a direction and leaves the search to MatchEdgeToGridLineOnAxis; there the positions
 * near the edge are tried in ascending order and the first that fits wins. The ink of a line is
 * measured once and then kept in the region, so the picture and the positions have to stay as they
 * are while a matcher is in use. The two FindGridLine lookups work from positions and bands alone,
 * without any ink.
 */
#include "layout/generators/tables/grid/line_matching.h"

#include "layout/basics/range_places.h"
#include "layout/generators/tables/grid_checks.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

constexpr float kHalfLine = 0.5f;  // half the width that a line has on the page

// The side of the picture at which a line stands; nothing for the others.
std::optional<Side> FrameSideOf(const KeyBitmap& picture, Axis axis, int position) {
  // Position 0 is tested first, so a picture with a single line has a top or left side there and
  // no bottom or right one.
  if (position == 0) return axis == Axis::X ? Side::Top : Side::Left;
  if (position == LastLine(picture, axis)) return axis == Axis::X ? Side::Bottom : Side::Right;
  return std::nullopt;
}

// The pixel lines from a frame line to the second one inside it.
CJXQDFLR_IntRange WithSecondFrame(int position, int inset) {
  // The end is exclusive: with an inset of 2, position 0 gives {0, 3} and position 99 gives {97,
  // 100}, three lines each.
  return position == 0 ? CJXQDFLR_IntRange{0, inset + 1} : CJXQDFLR_IntRange{position - inset, position + 1};
}

// A guess that is not firm makes MatchEdgeToGridLine try the other axis too when this one yields
// no line.
struct AxisGuess {
  Axis axis;
  bool is_firm = true;
};

// A dot says nothing about the direction of its line, but what it is a part of may.
AxisGuess GuessAxis(const CJXQDFLR_ContentElement& element, const PixelRect& edge) {
  constexpr float kClearly = 3, kNoDot = 2;
  // A longer pixel box settles the axis firmly. For a square one the element's own box decides: 10
  // by 2 is more than three times as wide as high, so X, and firm because 10 exceeds kNoDot; 1.5
  // by 0.3 gives X as well, but leaves Y open. Whatever is not clearly wide becomes Y, firm only
  // if it is clearly tall.
  if (edge.width != edge.height) return {edge.height < edge.width ? Axis::X : Axis::Y};
  const CJXQDFLR_Rect box = BoxOf(element, Measure::kFontClipped);
  if (box.Width() > kClearly * box.Height()) return {Axis::X, box.Width() > kNoDot};
  return {Axis::Y, box.Height() > kClearly * box.Width() && box.Height() > kNoDot};
}

bool IsCompactMarker(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_PathElement* const path = AsPathElement(&element);
  if (!path) return false;
  const CJXQDFLR_Rect box = BoxOf(element);
  // The comparison holds while the long side is less than three times the short one: 10 by 4
  // passes (8 > 6), 12 by 4 does not (8 > 8).
  return 2 * box.ShortSide() > box.LongSide() - box.ShortSide() && path->OnlyRoundsCorners();
}

// Whether the element reaches the place on the page that is known for a line, if one is.
bool ReachesPageLine(const RulingRecord* record, const CJXQDFLR_ContentElement& element, Axis axis) {
  // Without a record, or with a page position that is not above zero, the place is unknown and the
  // match in pixels has to be enough.
  if (!record || !(record->page_position > 0)) return true;
  const CJXQDFLR_FloatRange line{record->page_position - kHalfLine, record->page_position + kHalfLine};
  const CJXQDFLR_Rect box = BoxOf(element);
  return CJXQDFLR_Rect::FromRanges(axis, Along(box, axis), line).Intersects(box);
}

// The same for a dot, which has to lie on the line itself.
bool DotLiesOnPageLine(const RulingRecord* record, const CJXQDFLR_ContentElement& element,
                       const PixelRect& edge, Axis axis) {
  constexpr float kNearlySquare = 0.5f;
  const CJXQDFLR_Rect box = BoxOf(element);
  // Anything that is no dot passes untested. A dot is square in pixels, and its sides on the page
  // differ by less than half a unit; 1 by 1.6 is already too long.
  if (edge.width != edge.height || !(std::fabs(box.Width() - box.Height()) < kNearlySquare)) return true;
  return !record || !(record->page_position > 0) || Across(box, axis).ContainsValue(record->page_position);
}

}  // namespace

bool GridLineMatcher::MatchBoxSidesToGridLines(const CJXQDFLR_ContentElement& element,
                                               const CJXQDFLR_Rect& box, std::vector<GridLine>& lines) const {
  return std::ranges::all_of(base::kSides, [&](Side side) {
    // A left or right side runs along Y, a top or bottom one along X, hence the other axis.
    const Axis axis = Other(base::AxisOf(side));
    const float at = box.Edge(side);
    // A side has no thickness, so it is widened by half a line both ways before it is turned into
    // pixels: one at 100 covers 99.5 to 100.5.
    const std::optional<PixelRect> edge =
        region_.PixelBox(CJXQDFLR_Rect::FromRanges(axis, Along(box, axis), {at - kHalfLine, at + kHalfLine}));
    const std::optional<GridLine> line = edge ? MatchEdgeToGridLine(element, *edge) : std::nullopt;
    if (line) lines.push_back(*line);
    return line.has_value();
  });
}

bool GridLineMatcher::MatchEdgeRectsToGridLines(const CJXQDFLR_ContentElement& element,
                                                std::span<const GridPlace> edges,
                                                std::vector<GridLine>& lines) const {
  for (const GridPlace& edge : edges) {
    // Edges without a line are passed over, and two edges on the same line add it twice.
    if (const std::optional<GridLine> line = MatchEdgeToGridLine(element, edge.box)) lines.push_back(*line);
  }
  return !lines.empty();
}

std::optional<GridLine> GridLineMatcher::MatchEdgeToGridLine(const CJXQDFLR_ContentElement& element,
                                                             const PixelRect& edge) const {
  // A compact marker starts with Y whatever the shape of its edge, and X still gets its turn.
  const AxisGuess guess = IsCompactMarker(element) ? AxisGuess{Axis::Y, false} : GuessAxis(element, edge);
  const std::optional<GridLine> line = MatchEdgeToGridLineOnAxis(element, edge, guess.axis);
  return line || guess.is_firm ? line : MatchEdgeToGridLineOnAxis(element, edge, Other(guess.axis));
}

std::optional<GridLine> GridLineMatcher::MatchEdgeToGridLineOnAxis(const CJXQDFLR_ContentElement& element,
                                                                   const PixelRect& edge, Axis axis) const {
  // A frame line may be three pixels thick, and an edge may lie beside its line.
  constexpr int kFurthest = 4;
  const RulingGrid& rulings = region_.rulings;
  const std::vector<int>& positions = rulings.positions[axis];
  const CJXQDFLR_IntRange along = Along(edge, axis), across = Across(edge, axis);
  // The binary search needs ascending positions. An edge on row 10, which is {10, 11}, is compared
  // with the lines from 6 to 14.
  for (auto at = std::ranges::lower_bound(positions, across.begin - kFurthest);
       at != positions.end() && *at < across.end + kFurthest; ++at) {
    const int position = *at;
    // A position counts only if there is ink beside the edge, or a segment of the grid is drawn
    // there. The ink is asked first, as it is kept from earlier calls.
    if (!RangeListMeetsRange(InkOfLine(axis, position), along) && !IsDrawnAlong(axis, position, along)) {
      continue;
    }
    const PixelRect line = PlaceOfLine(axis, position, edge);
    const RulingRecord* const record = FindRecord(rulings.records[axis], position);
    // Text has to lie wholly within the line's place. Otherwise the next position is tried,
    // without the checks for paths below.
    if (element.IsText()) {
      if (line.Contains(edge) && ReachesPageLine(record, element, axis)) return GridLine{axis, position};
      continue;
    }
    if (IsArcPathTouchingRect(line, element, edge, /*only_markers=*/false)) return GridLine{axis, position};
    if (line.Contains(edge) || edge.Contains(line)) {
      // A dot off the line's known place on the page ends the search on this axis instead of going
      // on to the next position.
      if (!DotLiesOnPageLine(record, element, edge, axis)) return std::nullopt;
      return GridLine{axis, position};
    }
    if (ContinuesToLine(element, edge, line, axis)) return GridLine{axis, position};
  }
  return std::nullopt;
}

const CJXQDFLR_IntRangeSet& GridLineMatcher::InkOfLine(Axis axis, int position) const {
  // try_emplace leaves an entry that exists alone, so the picture is read only for a position
  // asked for the first time.
  const auto [known, is_new] = region_.line_members.ink[axis].try_emplace(position);
  if (is_new) {
    const KeyBitmap picture = region_.picture();
    const bool drop_short = !region_.text_only;
    known->second = CollectLightPixelRanges(picture, axis, position, drop_short);
    const std::optional<Side> side = FrameSideOf(picture, axis, position);
    if (const int inset = side ? region_.frame_insets[*side] : 0) {
      const int partner = position == 0 ? inset : position - inset;
      known->second.AddAll(CollectLightPixelRanges(picture, axis, partner, drop_short));
    }
  }
  return known->second;
}

// By the segments of the grid, which may be drawn where the picture has a break.
bool GridLineMatcher::IsDrawnAlong(Axis axis, int position, CJXQDFLR_IntRange stretch) const {
  if (region_.segments.IsEmpty()) return false;
  const std::vector<int>&own = region_.rulings.positions[axis],
        &across = region_.rulings.positions[Other(axis)];
  // The position comes from this same list, so the search gives its exact index.
  const int line = static_cast<int>(std::ranges::lower_bound(own, position) - own.begin());
  for (size_t i = 1; i < across.size(); ++i) {
    if (!stretch.Intersects({across[i - 1], across[i] + 1})) continue;
    const int begin = static_cast<int>(i) - 1;
    // The row index goes first and the column index second, so the two change places with the
    // axis.
    if (region_.segments.IsDrawn(axis, axis == Axis::X ? line : begin, axis == Axis::X ? begin : line)) {
      return true;
    }
  }
  return false;
}

PixelRect GridLineMatcher::PlaceOfLine(Axis axis, int position, const PixelRect& edge) const {
  const KeyBitmap picture = region_.picture();
  const std::optional<Side> side = FrameSideOf(picture, axis, position);
  if (const int inset = side ? region_.frame_insets[*side] : 0) {
    return PixelRect::FromRanges(axis, Along(picture.Bounds(), axis), WithSecondFrame(position, inset));
  }
  const PixelRect line = picture.Line(axis, position);
  // Here the right frame line takes in the column before it: with the last column at 99 the place
  // covers 98 and 99, over the whole height.
  if (side == Side::Right && position > 0 && edge.x != position &&
      RuleSpanExceedsNeighbourLine(region_.pristine(), edge, line)) {
    return {position - 1, 0, 2, picture.height()};
  }
  return line;
}

// A thin edge lies beside the line, and other rules lead from it over to the line.
bool GridLineMatcher::ContinuesToLine(const CJXQDFLR_ContentElement& element, const PixelRect& edge,
                                      const PixelRect& line, Axis axis) const {
  const CJXQDFLR_IntRange own = Across(edge, axis), other = Across(line, axis);
  const bool lies_before = own.end == other.begin, lies_behind = own.begin == other.end;
  // Only an edge one pixel thick that directly touches the line qualifies, such as {9, 10} before
  // {10, 11}. An edge that is on a grid line of its own is not led over to another.
  if (!paths_ || own.Length() != 1 || !(lies_before || lies_behind) ||
      std::ranges::binary_search(region_.rulings.positions[axis], own.begin)) {
    return false;
  }
  // Rows of pixels go down, and the page's y goes up.
  const bool towards_high = axis == Axis::X ? lies_behind : lies_before;
  return OtherRulesLeadOn(element, towards_high ? base::HighSide(Other(axis)) : base::LowSide(Other(axis)));
}

bool GridLineMatcher::OtherRulesLeadOn(const CJXQDFLR_ContentElement& element, Side side) const {
  // The answers hold for one element, told by its address; a call for another one clears those of
  // all sides.
  if (std::exchange(last_element_, &element) != &element) last_answers_ = {};
  std::optional<bool>& answer = last_answers_[side];
  if (!answer) {
    CJXQDFLR_Rect reach = BoxOf(element);
    // The box grows only on the side in question, and outwards: up at the high side, down at the
    // low one. The other rules then have to cover this larger box. `paths_` is set here, since
    // ContinuesToLine returns early without it.
    base::EdgeOf(reach, side) += side == base::HighSide(base::AxisOf(side)) ? kHalfLine : -kHalfLine;
    answer = paths_->IsRectCoveredByRules(element, reach);
  }
  return *answer;
}

std::optional<GridLine> GridLineMatcher::FindGridLineInBand(PixelPoint point, Axis axis) const {
  // A row is found by the point's y, a column by its x.
  const int place = axis == Axis::X ? point.y : point.x;
  const auto& bands = region_.line_members.double_rules[axis];
  const auto band = std::ranges::find_if(
      bands, [&](const LineMembers::DoubleRule& rule) { return rule.band.ContainsValue(place); });
  if (band == bands.end()) return std::nullopt;
  for (const int position : region_.rulings.positions[axis]) {
    if (band->band.ContainsValue(position)) return GridLine{axis, position};
  }
  return std::nullopt;
}

std::optional<GridLine> GridLineMatcher::FindGridLineContainingRect(const PixelRect& box, Axis axis) const {
  CJXQDFLR_IntRangeSet rules;
  // Lines next to each other join into one range: 5, 6 and 7 become {5, 8}, and a grid line at 6
  // then gets all three as its place.
  for (const int line : region_.rulings.extracted_positions[axis]) rules.Insert(CJXQDFLR_IntRange::At(line));
  const CJXQDFLR_IntRange length = Along(region_.picture().Bounds(), axis);
  for (const int position : region_.rulings.positions[axis]) {
    // A grid line that is in none of the extracted rules has the index -1 and counts as one pixel
    // thick.
    const int rule = IndexOfRangeHolding(rules, CJXQDFLR_IntRange::At(position));
    const PixelRect place = PixelRect::FromRanges(
        axis, length, rule >= 0 ? rules.Stored()[rule] : CJXQDFLR_IntRange::At(position));
    if (place.Contains(box) || box.Contains(place)) return GridLine{axis, position};
  }
  return std::nullopt;
}

}  // namespace layout
