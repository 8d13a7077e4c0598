/*
 * Reads shaded boxes as bands, each a range of rows with the stretches of columns shaded in it,
 * and finds the boundaries that follow from them. MergeRectsIntoSpanMap builds such a map, and the
 * two collectors and ExtractFullWidthFillRows compare it with known rulings, relying on its order
 * from top to bottom to find neighbours. TagRangesOfLinePair fills a map the other way round, with
 * stretches of columns as keys and rows as values, and ReduceSpanMap tests whether a map of that
 * kind is simple enough.
 */
#include "layout/generators/tables/fill/shading/shading_bands.h"

#include "layout/basics/range_algebra.h"
#include "layout/generators/tables/fill/line_queries.h"

namespace layout {
namespace {

using FillBand = FillBandMap::value_type;

bool MeetAtEdge(const FillBand& upper, const FillBand& lower) { return upper.first.end == lower.first.begin; }

bool SpansBox(const CJXQDFLR_IntRangeSet& runs, const PixelRect& box) {
  return runs.Count() == 1 && AreBeside(runs.At(0).begin, box.x) &&
         AreBeside(runs.At(0).end, box.Columns().end);
}

// The pieces of stretches that two rows of pixels have in common, or not. Ends that differ a little are one.
class RangeTagger {
 public:
  RangeTagger(int row, int next_row, FillBandMap& columns)
      : upper_(CJXQDFLR_IntRange::At(row)), lower_(CJXQDFLR_IntRange::At(next_row)), columns_(columns) {}

  void Upper(int begin, int end) { columns_[{begin, end}].Insert(upper_); }
  void Lower(int begin, int end) { columns_[{begin, end}].Insert(lower_); }
  void Both(CJXQDFLR_IntRange range) {
    Upper(range.begin, range.end);
    Lower(range.begin, range.end);
  }
  // The difference is signed: an end 4 pixels further on, or one that lies before the other, is
  // not apart, while 5 pixels are.
  static bool IsApart(int first, int second) { return second - first > 4; }

  // `upper` holds `lower`, and shrinks to it.
  void Inside(CJXQDFLR_IntRange& upper, CJXQDFLR_IntRange lower) {
    const bool left = IsApart(upper.begin, lower.begin), right = IsApart(lower.end, upper.end);
    if (right) Upper(lower.end, upper.end);
    if (left) Upper(upper.begin, lower.begin);
    if (left) upper.begin = lower.begin;
    if (right) upper.end = lower.end;
    // If only the right side was cut, an entry already known for the lower stretch is used again.
    // With 0 to 100 above 2 to 60, both rows go to 2 to 60 when that is a key, and otherwise to 0
    // to 60.
    if (right && !left && columns_.contains(lower)) {
      Both(lower);
    } else {
      if (right && !left) columns_[upper] = {};
      Both(upper);
    }
  }
  // `lower` holds `upper`.
  void Around(CJXQDFLR_IntRange upper, CJXQDFLR_IntRange lower) {
    const bool left = IsApart(lower.begin, upper.begin), right = IsApart(upper.end, lower.end);
    if (left) Lower(lower.begin, upper.begin);
    if (right) Lower(upper.end, lower.end);
    // A small overhang goes into the common piece: 20 to 60 above 0 to 62 gives 0 to 20 to the
    // lower row and 20 to 62 to both.
    Both({left ? upper.begin : lower.begin, right ? upper.end : lower.end});
  }
  // They overlap, and each sticks out at one side.
  void Across(CJXQDFLR_IntRange& upper, CJXQDFLR_IntRange lower) {
    if (upper.begin < lower.begin) {
      const bool left = IsApart(upper.begin, lower.begin), right = IsApart(upper.end, lower.end);
      if (left) Upper(upper.begin, lower.begin);
      if (right) Lower(upper.end, lower.end);
      // Upper 0 to 50 and lower 30 to 80 share 30 to 50. Had the lower one begun at 3, the shared
      // piece would begin at 0, and no piece would be made at the left.
      Both({left ? lower.begin : upper.begin, right ? upper.end : lower.end});
    } else {
      const bool left = IsApart(lower.begin, upper.begin), right = IsApart(lower.end, upper.end);
      if (left) Lower(lower.begin, upper.begin);
      if (right) Upper(lower.end, upper.end);
      // The piece beyond the lower end has its row by now, so 30 to 80 above 0 to 50 goes on as 30
      // to 50 in the comparisons that follow.
      if (left && right) upper.end = lower.end;
      Both({left ? upper.begin : lower.begin, right ? lower.end : upper.end});
    }
  }

 private:
  CJXQDFLR_IntRange upper_, lower_;
  FillBandMap& columns_;
};

}  // namespace

FillBandMap MergeRectsIntoSpanMap(std::span<const PlacedElement> areas, const PixelRect& bounds) {
  // Areas may reach one pixel past the bounds. Those that reach further are left out whole, not
  // clipped.
  const CJXQDFLR_IntRange columns{bounds.x, bounds.Columns().end + 1}, rows{bounds.y, bounds.Rows().end + 1};
  FillBandMap bands;
  for (const PlacedElement& area : areas) {
    if (!columns.Contains(area.box.Columns()) || !rows.Contains(area.box.Rows())) continue;
    CJXQDFLR_IntRange span = area.box.Rows();
    CJXQDFLR_IntRangeSet runs{area.box.Columns()};
    // No two bands in the map share a row, because all that meet the new area are taken out and
    // put back as one. Bands at rows 10 to 20 and 30 to 40 and an area at 15 to 35 become one band
    // from 10 to 40, with the columns of all three.
    for (auto band = bands.begin(); band != bands.end();) {
      if (!band->first.Intersects(span)) {
        ++band;
        continue;
      }
      span.Union(band->first);
      runs.AppendAll(band->second);
      // The erased iterator is no longer valid, so the loop goes on from the one that erase
      // returns.
      band = bands.erase(band);
    }
    bands[span].AppendAll(runs);
  }
  return bands;
}

std::set<int> CollectFillBandBoundaries(const PixelRect& box, std::span<const int> rulings,
                                        std::span<const PixelRect> covers, const FillBandMap& bands) {
  constexpr float kNearlyAll = 0.9f;
  constexpr int kSlit = 4;  // pixels
  const int least = static_cast<int>(kNearlyAll * static_cast<float>(box.width));
  std::vector<const FillBand*> wide;
  for (const FillBand& band : bands) {
    // One band with a gap of 5 pixels or more empties the whole result, even if that band is
    // narrow or covered. Slits of up to 4 pixels do not matter.
    if (band.second.GapCount() > 0 && band.second.ExtremeIntGap(Extreme::kLargest) > kSlit) return {};
    const CJXQDFLR_IntRange extent = band.second.Extent();
    const bool is_covered = std::ranges::any_of(covers, [&](const PixelRect& cover) {
      return cover.Columns().Contains(extent) && cover.Rows().Contains(band.first);
    });
    if (extent.Length() >= least && !is_covered) wide.push_back(&band);
  }

  std::set<int> boundaries;
  for (size_t i = 1; i < rulings.size() && !wide.empty(); ++i) {
    const CJXQDFLR_IntRange row{rulings[i - 1], rulings[i]};
    std::vector<const FillBand*> inside;
    std::ranges::copy_if(wide, std::back_inserter(inside),
                         [&](const FillBand* band) { return row.Contains(band->first); });
    // The scan ends at the first row without a wide band, so rows further down add nothing. A row
    // whose bands differ is merely skipped.
    if (inside.empty()) break;
    // Only bands that touch are compared: 10 to 20 and 20 to 30 with unlike columns rule the row
    // out, but 10 to 20 and 21 to 30 do not.
    const bool differ = std::ranges::adjacent_find(inside, [](const FillBand* upper, const FillBand* lower) {
                          return MeetAtEdge(*upper, *lower) && !upper->second.Equals(lower->second);
                        }) != inside.end();
    if (differ) continue;
    for (const FillBand* const band : inside) boundaries.insert({band->first.begin, band->first.end});
  }
  return boundaries;
}

std::set<int> CollectMergedFillBandBoundaries(const PixelRect& box, std::span<const int> rulings,
                                              std::span<const PixelRect> covers, const FillBandMap& bands) {
  const int half = box.width / 2;
  std::set<int> boundaries;
  for (auto upper = bands.begin(); upper != bands.end(); ++upper) {
    const auto lower = std::next(upper);
    if (lower == bands.end() || !MeetAtEdge(*upper, *lower)) continue;
    const CJXQDFLR_IntRangeSet &above = upper->second, &below = lower->second;
    if (!above.Equals(below) &&
        !(above.Count() == 1 && below.Count() == 1 && AreBeside(above.At(0).begin, below.At(0).begin) &&
          AreBeside(above.At(0).end, below.At(0).end))) {
      continue;
    }
    for (size_t i = 1; i < rulings.size(); ++i) {
      // The pair must begin right on a ruling but may end one pixel past the next: between rulings
      // 40 and 80, rows 40 to 81 pass and 41 to 80 do not.
      const CJXQDFLR_IntRange row{rulings[i - 1], rulings[i] + 1}, both{upper->first.begin, lower->first.end};
      if (both.begin != row.begin || both.end > row.end) continue;
      const bool is_one_box = std::ranges::any_of(covers, [&](const PixelRect& cover) {
        return cover.width >= half && cover.Rows().Contains(both) && row.Contains(cover.Rows());
      });
      // The line between the two bands is a boundary as well: 40 to 60 and 60 to 80 give 40, 60
      // and 80.
      if (is_one_box) boundaries.insert({both.begin, upper->first.end, both.end});
      break;
    }
  }
  return boundaries;
}

std::optional<FullWidthRows> ExtractFullWidthFillRows(std::span<const int> rulings, const PixelRect& box,
                                                      const FillBandMap& bands) {
  FullWidthRows found;
  std::optional<int> top, bottom;
  for (const int position : rulings) {
    // If several rulings lie beside an edge, the last of them is taken.
    if (AreBeside(position, box.y)) top = position;
    if (AreBeside(position, box.Rows().end)) bottom = position;
  }
  if (!top || !bottom) return std::nullopt;
  found.lines = {*top, *bottom};

  auto band =
      std::ranges::find_if(bands, [&](const FillBand& each) { return found.lines.Contains(each.first); });
  CJXQDFLR_IntRangeSet divided;
  // `before` is the end of the map on the first turn, when there is no band yet to touch. After
  // that a gap between two bands ends the walk.
  for (auto before = bands.end();
       band != bands.end() && (before == bands.end() || MeetAtEdge(*before, *band)); before = band++) {
    if (SpansBox(band->second, box)) {
      found.rows.Insert(band->first);
    } else if (found.columns.IsEmpty() && before == bands.end()) {
      found.columns = band->second;
      divided.Insert(band->first);
    } else if (band->second.Equals(found.columns)) {
      divided.Insert(band->first);
    } else {
      break;
    }
  }
  if (found.rows.IsEmpty() || divided.IsEmpty()) return std::nullopt;
  CJXQDFLR_IntRangeSet all = divided;
  all.AppendAll(found.rows);
  // Both kinds of rows together must fill the box without a break. In a box of rows 0 to 100,
  // divided rows down to 70 and a full one from 70 to 100 pass, but a walk that stopped at 70 does
  // not.
  const bool fills_box =
      all.Count() == 1 && AreBeside(all.At(0).begin, box.y) && AreBeside(all.At(0).end, box.Rows().end);
  return fills_box ? std::optional(found) : std::nullopt;
}

void TagRangesOfLinePair(const CJXQDFLR_IntRangeSet& first, const CJXQDFLR_IntRangeSet& second, int row,
                         int next_row, FillBandMap& columns) {
  RangeTagger tagger(row, next_row, columns);
  // A copy, because the loop overwrites its stretches while `second` has to keep its own.
  std::vector<CJXQDFLR_IntRange> lower_ranges(second.begin(), second.end());
  SpanTable<int> upper_alone, lower_alone;
  for (CJXQDFLR_IntRange upper : first) {
    for (CJXQDFLR_IntRange& lower : lower_ranges) {
      const CJXQDFLR_IntRange before = upper;
      if (upper == lower) {
        tagger.Both(upper);
      } else if (upper.Contains(lower)) {
        tagger.Inside(upper, lower);
      } else if (!upper.Intersects(lower)) {
        ++upper_alone[upper];
        ++lower_alone[lower];
      } else {
        if (lower.Contains(upper)) {
          tagger.Around(upper, lower);
        } else {
          tagger.Across(upper, lower);
        }
        // The next stretch above is compared with what this one has left.
        lower = before;
      }
    }
  }
  for (const auto& [range, count] : upper_alone) {
    // A stretch is alone only if it missed every one in the other row: with three below, two
    // misses are not enough. It then gets all rows from `row` up to `next_row`. If either row has
    // no stretches, nothing was counted and nothing is added.
    if (count == second.Count()) columns[range].Insert({row, next_row});
  }
  for (const auto& [range, count] : lower_alone) {
    if (count == first.Count()) columns[range].Insert(CJXQDFLR_IntRange::At(next_row));
  }
}

bool ReduceSpanMap(FillBandMap& columns) {
  constexpr float kNearlyAll = 0.95f;
  if (columns.size() == 1) return true;
  if (columns.empty() || columns.size() > 3) return false;
  const auto first = columns.begin(), second = std::next(first);
  const CJXQDFLR_IntRange a = first->first, b = second->first;
  if (columns.size() == 2) {
    const int middle = (a.begin + a.end) / 2;
    // One pixel is taken off at each side, so 10 to 100 is like 11 to 103: 11 to 99 lies inside,
    // and 90 is more than 0.95 of 92. Both entries stay in the map.
    const CJXQDFLR_IntRange inner =
        a.Length() >= 2 ? CJXQDFLR_IntRange{a.begin + 1, a.end - 1} : CJXQDFLR_IntRange{middle, middle};
    const bool are_alike =
        b.Contains(inner) && static_cast<float>(a.Length()) > kNearlyAll * static_cast<float>(b.Length());
    return are_alike || a.end == b.begin;
  }
  // One that covers two that stand side by side.
  const auto third = std::next(second);
  const CJXQDFLR_IntRange c = third->first;
  // With 0 to 40, 0 to 100 and 40 to 100, the rows of the wide middle entry go to both narrow ones
  // before it is erased. Any other three leave the map as it was.
  if (a.end != c.begin || b != CJXQDFLR_IntRange{a.begin, c.end}) return false;
  first->second.AppendAll(second->second);
  third->second.AppendAll(second->second);
  columns.erase(second);
  return true;
}

}  // namespace layout
