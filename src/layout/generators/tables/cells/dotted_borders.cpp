/*
 * Finds the place of a cell and the style of its sides from borders that are made of many tiny
 * pieces. Locate takes the four grid lines around the cell, Measure sorts what lies on a line into
 * short and long pieces, and FindTwoPlaces counts them to get two middles for each axis. Locate
 * then gathers the pieces along the sides of the rectangle that these middles span, and
 * BorderStyleFromSegments turns their coverage into a style. A line is measured once and kept,
 * since neighbouring cells ask for the same one.
 */
#include "layout/generators/tables/cells/dotted_borders.h"

#include <cmath>

#include "layout/elements/element_access.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/generators/tables/cells/border_pieces.h"

namespace layout {
namespace {

constexpr int kFewestPieces = 100;
constexpr float kDotSize = 0.2f;      // also what a piece without length counts for
constexpr float kShortPiece = 0.72f;  // a longer one counts as several
constexpr float kLongPiece = 2.5f;    // points

// Which two places have most of the pieces? The third must not come near them.
struct Leaders {
  // They stay -1 until a place with a count above 0 turns up.
  int first = -1, second = -1;  // indices
  int second_count = 0, third_count = 0;
};

// One pass; a leader that is overtaken moves down a rank with its count. Counts of 5, 9 and 7 give
// first 1, second 2, a second count of 7 and a third of 5. Of equal counts the earlier stays
// ahead.
template <class Tallies>
Leaders FindLeaders(const Tallies& tallies) {
  Leaders found;
  int first_count = 0;
  for (int i = 0; i < std::ssize(tallies); ++i) {
    const int count = tallies[i].count;
    if (count > first_count) {
      found = {i, found.first, first_count, found.second_count};
      first_count = count;
    } else if (count > found.second_count) {
      found = {found.first, i, count, found.second_count};
    } else if (count > found.third_count) {
      found.third_count = count;
    }
  }
  return found;
}

constexpr int kFewestAtPlace = 4;
constexpr float kMostAtThirdPlace = 0.3f;

// Places less than `gap` apart are one, unless two stand out.
template <class Tallies>
void ConsolidateLinePositions(Tallies& tallies, float gap) {
  // The tallies must come in order of place, as Sorted leaves them.
  const Leaders leaders = FindLeaders(tallies);
  if (leaders.second_count > kFewestAtPlace &&
      leaders.third_count < kMostAtThirdPlace * leaders.second_count) {
    // The lower index goes first to keep the order by place. Both indices are real here, because a
    // second count above 4 needs two places.
    tallies = {tallies[std::min(leaders.first, leaders.second)],
               tallies[std::max(leaders.first, leaders.second)]};
    return;
  }
  Tallies merged;
  for (const auto& tally : tallies) {
    // The gap is measured from the end of the merged place, so places can chain: with a gap of
    // 0.2, those at 0 to 0.1, at 0.25 and at 0.4 become one.
    if (merged.empty() || tally.place.lo - merged.back().place.hi >= gap) {
      merged.push_back(tally);
    } else {
      merged.back().place.Union(tally.place);
      merged.back().count += tally.count;
    }
  }
  tallies = std::move(merged);
}

}  // namespace

// Only the parts within `side` count. On a side of 100 points, eight pieces of 8 cover 64 and are
// dashed, eight of 10 cover 80 and are solid, and three of 10 are too few, so the side is hidden,
// as it is when nothing is drawn.
BorderStyle BorderStyleFromSegments(CJXQDFLR_FloatRange side, const CJXQDFLR_RangeList& drawn) {
  int pieces = 0;
  float covered = 0;
  for (const CJXQDFLR_FloatRange& range : drawn) {
    const CJXQDFLR_FloatRange inside = range.Intersection(side);
    if (!inside.HasLength()) continue;
    ++pieces;
    covered += inside.Length();
  }
  const float length = side.Length();
  if (covered > length / 2) {
    // Dashes that leave hardly a gap look like one line, however many they are.
    return covered <= 0.75f * length && pieces > 5 ? BorderStyle::kDashed : BorderStyle::kSolid;
  }
  return covered > 0.25f * length && pieces >= 4 ? BorderStyle::kDashed : BorderStyle::kHidden;
}

float DottedBorders::Pair::MeanLength() const {
  // Without pieces the mean is the size of a dot, which avoids a division by zero and still passes
  // the lower limit in Locate.
  return Pieces() == 0 ? kDotSize : (first->length + second->length) / static_cast<float>(Pieces());
}

// By their places; those at the same place are added up.
DottedBorders::Tallies DottedBorders::Sorted(Tallies tallies) {
  // The loop below compares a tally with the last one kept only, so equal places must be
  // neighbours first. The first of a group lends it its place.
  std::ranges::sort(tallies, [](const Tally& a, const Tally& b) {
    return a.place.lo != b.place.lo ? a.place.lo < b.place.lo : a.place.hi < b.place.hi;
  });
  Tallies sorted;
  for (const Tally& tally : tallies) {
    if (!sorted.empty() && sorted.back().place.NearlyEqual(tally.place)) {
      sorted.back().count += tally.count;
    } else {
      sorted.push_back(tally);
    }
  }
  return sorted;
}

const DottedBorders::Line& DottedBorders::Measure(Axis axis, int position) {
  // References into a std::map stay valid when others are inserted, so a Pair can point to one
  // line while the next is measured. A position without members is kept as an empty line.
  const auto [entry, is_new] = lines_[axis].try_emplace(position);
  Line& line = entry->second;
  const auto members = region_.line_members.lines[axis].find(position);
  if (!is_new || members == region_.line_members.lines[axis].end()) return line;

  // Includes elements that the loop passes over, so that Locate can tell what share of them are
  // pieces.
  line.members = static_cast<int>(members->second.size());
  for (const CJXQDFLR_ContentElement* element : members->second) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (!IsRuleOrDot(box)) continue;
    const float length = Along(box, axis).Length();
    // Anything nearly square is one dot whatever its size, so a box of 3 by 3 points does not
    // become a long piece.
    const bool is_dot = std::fabs(box.Width() - box.Height()) <= kDotSize;
    line.boxes.push_back(box);
    line.longest_box = std::max(line.longest_box, length);
    if (!is_dot && length >= kLongPiece) {
      // Long pieces stay out of `pieces` and are weighed by their rounded length, which
      // FindTwoPlaces converts.
      line.long_pieces.push_back({Across(box, axis), static_cast<int>(std::lround(length))});
      continue;
    }
    const bool is_short = is_dot || length < kShortPiece;
    // The fraction is dropped: a stroke of 2 points counts as 2, since 2 / 0.72 is about 2.8.
    const int count = is_short ? 1 : static_cast<int>(length / kShortPiece);
    line.pieces += count;
    line.length += !is_short                                        ? kShortPiece
                   : length < std::numeric_limits<float>::epsilon() ? kDotSize
                                                                    : length;
    line.short_pieces.push_back({Across(box, axis), count});
  }
  line.short_pieces = Sorted(std::move(line.short_pieces));
  line.long_pieces = Sorted(std::move(line.long_pieces));
  // The binary search in Locate relies on this order.
  std::ranges::stable_sort(line.boxes, {}, [&](const CJXQDFLR_Rect& box) { return Along(box, axis).lo; });
  return line;
}

DottedBorders::Pair DottedBorders::LinesOf(const CJXQDFLR_TableCell& cell, Axis axis) {
  const Axis across = Other(axis);
  return {&Measure(axis, GetBorderLine(region_.rulings, cell, base::LowSide(across))),
          &Measure(axis, GetBorderLine(region_.rulings, cell, base::HighSide(across)))};
}

// The middles of the two places where nearly all pieces lie, if they are that far apart.
std::optional<CJXQDFLR_FloatRange> DottedBorders::FindTwoPlaces(const Pair& lines, float distance) {
  const auto both = [](const Tallies& a, const Tallies& b) {
    Tallies all = a;
    all.insert(all.end(), b.begin(), b.end());
    return Sorted(std::move(all));
  };
  Tallies places = both(lines.first->short_pieces, lines.second->short_pieces);
  Tallies others;
  for (const Tally& tally : both(lines.first->long_pieces, lines.second->long_pieces)) {
    // Turns points into a number of pieces: at a mean length of 0.5, 30 points of long strokes
    // weigh as much as 60 short pieces.
    const int count = static_cast<int>(static_cast<float>(tally.count) / lines.MeanLength());
    const auto around =
        std::ranges::find_if(places, [&](const Tally& place) { return place.place.Contains(tally.place); });
    if (around != places.end()) {
      around->count += count;
    } else {
      others.push_back({tally.place, count});
    }
  }
  places = both(places, others);
  ConsolidateLinePositions(places, kDotSize);

  const Leaders leaders = FindLeaders(places);
  if (leaders.second_count <= kFewestAtPlace ||
      leaders.third_count > kMostAtThirdPlace * leaders.second_count) {
    return std::nullopt;
  }
  const float a = places[leaders.first].place.Center(), b = places[leaders.second].place.Center();
  // The negated comparison refuses NaN as well.
  if (!(std::fabs(a - b) >= distance)) return std::nullopt;
  return CJXQDFLR_FloatRange{std::min(a, b), std::max(a, b)};
}

std::optional<CellPlace> DottedBorders::Locate(const CJXQDFLR_TableCell& cell, const CJXQDFLR_Rect& about) {
  const PerAxis<Pair> lines{LinesOf(cell, Axis::X), LinesOf(cell, Axis::Y)};
  const int members = lines.x.Members() + lines.y.Members();
  // Of 100 members, at least 60 pieces are needed; otherwise the lines are mostly made of
  // something else.
  if (members < kFewestPieces ||
      static_cast<float>(lines.x.Pieces() + lines.y.Pieces()) < 0.6f * static_cast<float>(members) ||
      lines.x.MeanLength() < kDotSize || lines.y.MeanLength() < kDotSize) {
    return std::nullopt;
  }
  // Lines that run along Y bound the columns. For a cell that is 50 points wide by the grid, their
  // middles must be 30 apart.
  const auto columns = FindTwoPlaces(lines.y, 0.6f * about.Width());
  const auto rows = columns ? FindTwoPlaces(lines.x, 0.6f * about.Height()) : std::nullopt;
  if (!rows) return std::nullopt;

  CellPlace place{CJXQDFLR_Rect::FromRanges(Axis::X, *columns, *rows)};
  for (const Side side : base::kSides) {
    constexpr float kHalfThickness = 0.5f;  // points
    const Axis axis = Other(AxisOf(side));
    const CJXQDFLR_FloatRange extent = Along(place.rect, axis);
    CJXQDFLR_RangeList drawn;
    // Both lines are searched, because a piece is matched with the side by the place found above
    // and not by the grid line that lists it.
    for (const Line* line : {lines[axis].first, lines[axis].second}) {
      const auto begin_of = [&](const CJXQDFLR_Rect& piece) { return Along(piece, axis).lo; };
      // A box that begins further back than the longest one reaches cannot touch this side: with a
      // side from 100 and a longest box of 3, the search starts at 97.
      auto piece = std::ranges::lower_bound(line->boxes, extent.lo - line->longest_box, {}, begin_of);
      for (; piece != line->boxes.end() && begin_of(*piece) < extent.hi; ++piece) {
        const CJXQDFLR_FloatRange thickness = Across(*piece, axis).Inflated(kHalfThickness, kHalfThickness);
        if (thickness.ContainsValue(place.rect.Edge(side))) drawn.InsertRange(Along(*piece, axis));
      }
    }
    place.styles[side] = BorderStyleFromSegments(extent, drawn);
  }
  return place;
}

}  // namespace layout
