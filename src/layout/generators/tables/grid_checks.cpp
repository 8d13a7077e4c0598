/*
 * Answers questions about line positions, drawn pieces and gaps, for the most part from plain
 * lists and ranges. IsClosedGridBox looks at pixels, and PruneUnusedGridLines changes what it is
 * given. Pixel ranges are half-open: their end is the first pixel behind them.
 * RulingRecordsOverlap leaves it to RangeListMeetsRange to decide whether pieces that touch count
 * as meeting.
 */
#include "layout/generators/tables/grid_checks.h"

#include "layout/elements/layers/layer_bitmap.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {

const RulingRecord* FindRecord(std::span<const RulingRecord> records, int position) {
  const auto found = std::ranges::find(records, position, &RulingRecord::position);
  return found == records.end() ? nullptr : &*found;
}

bool RulingRecordsOverlap(std::span<const RulingRecord> records, int position, int other) {
  const RulingRecord* const a = FindRecord(records, position);
  const RulingRecord* const b = FindRecord(records, other);
  if (!a || !b || a->segments.IsEmpty() || b->segments.IsEmpty()) return false;
  const CJXQDFLR_IntRange a_extent = a->segments.IntExtent(), b_extent = b->segments.IntExtent();
  if (a_extent.begin >= b_extent.end || b_extent.begin >= a_extent.end) return false;
  // Each piece of a is shortened by a pixel at both ends. 2 to 6 becomes 3 to 5: against 5 to 9 it
  // merely touches and doesn't count, against 4 to 9 it does.
  return std::ranges::any_of(a->segments.Stored(), [&](CJXQDFLR_IntRange range) {
    // Lines that merely meet end to end, or in a corner, are no double line.
    CJXQDFLR_IntRange inside{range.begin + 1, range.end - 1};
    // A piece of one pixel has nothing left inside, so its middle serves as a point: 4 to 5 gives
    // 4 to 4. A point may meet a range it merely touches.
    if (inside.IsEmpty()) inside = {(range.begin + range.end) / 2, (range.begin + range.end) / 2};
    return RangeListMeetsRange(b->segments, inside);
  });
}

bool BoxLiesOnGridLine(const BitmapLineSet& positions, const PixelRect& bounds, const PixelRect& box) {
  return std::ranges::any_of(base::kAxes, [&](Axis axis) {
    return Along(bounds, axis).Contains(Along(box, axis)) &&
           std::ranges::any_of(positions[axis], [&](int line) {
             return CJXQDFLR_IntRange::At(line).Contains(Across(box, axis));
           });
  });
}

bool IsRangeCoveredNearPosition(int position, CJXQDFLR_IntRange range,
                                const std::map<int, CJXQDFLR_IntRangeSet>& lines) {
  // Takes the lines at position - 1, position and position + 1. One of them has to cover the range
  // alone; pieces on different lines aren't added up.
  return std::any_of(lines.lower_bound(position - 1), lines.upper_bound(position + 1),
                     [&](const auto& line) { return line.second.ContainsRange(range); });
}

bool RowStartMatchesLine(const PixelRect& box, std::span<const int> rows) {
  const auto is_at_line = [rows](int y) {
    return VectorContainsInt(rows, y) || VectorContainsInt(rows, y - 1);
  };
  // The second value is the first row below the box: y 3 and height 3 fit lines at 3 or 2 and at 6
  // or 5.
  return is_at_line(box.y) && is_at_line(box.y + box.height);
}

bool IsOuterFrameOnly(const PixelRect& bounds, const BitmapLineSet& positions,
                      const BitmapLineSet& separators) {
  const auto last_line = [&](Axis axis) { return Across(bounds, axis).Length() - 1; };
  const auto has_edges_alone = [&](Axis axis) {
    return separators[axis].size() == 2 && VectorContainsInt(separators[axis], 0) &&
           VectorContainsInt(separators[axis], last_line(axis));
  };
  const auto has_line_inside = [&](Axis axis) {
    return VectorContainsInt(positions[axis], 1) || VectorContainsInt(positions[axis], last_line(axis) - 1);
  };
  // Both axes must have nothing but their edges, while an inner line on one axis is enough.
  return std::ranges::all_of(base::kAxes, has_edges_alone) &&
         std::ranges::any_of(base::kAxes, has_line_inside);
}

// Takes the rows by value, as it adds both edges and sorts. Height 20 with a line at 9 gives
// distances of 9 and 10: wide. Lines at 8 and 16 give 8, 8 and 3: not wide.
bool HasWideRowGap(int height, std::vector<int> rows) {
  constexpr int kWide = 8;  // pixels
  PushBackUnique(rows, 0);
  PushBackUnique(rows, height - 1);
  std::ranges::sort(rows);
  return std::ranges::adjacent_find(rows, [](int a, int b) { return b - a > kWide; }) != rows.end();
}

bool IsClosedGridBox(const KeyBitmap& bitmap) {
  constexpr float kMostOfPicture = 0.9f;
  const LayerBitmap copy = CropBitmap(bitmap, bitmap.Bounds());
  if (!copy) return false;
  const KeyBitmap inside = *copy;
  for (const Axis axis : base::kAxes) {
    LightenRectRuling(inside, inside.Line(axis, 0));
    LightenRectRuling(inside, inside.Line(axis, LastLine(inside, axis)));
  }
  const BitmapLineSet lines = FindBitmapLines(inside);
  if (lines.x.size() < 2 || lines.y.size() < 2) return false;

  PerAxis<CJXQDFLR_IntRange> extent;
  for (const Axis axis : base::kAxes) {
    // Lines along X give the box its columns, lines along Y its rows.
    for (const int line : lines[axis]) extent[axis].Union(MeasureInk(inside, axis, line).extent);
  }
  const PixelRect box = PixelRect::FromRanges(Axis::X, extent.x, extent.y);
  const auto area_of = [](const PixelRect& rect) { return static_cast<float>(rect.Area()); };
  // In a picture of 5000 pixels a box of 4400 can pass, one of 4600 can't.
  return !(area_of(box) > kMostOfPicture * area_of(inside.Bounds())) && IsRectOutlineSet(inside, box);
}

void PruneUnusedGridLines(BitmapLineSet& positions, SegmentGrid& segments) {
  for (const Axis axis : base::kAxes) {
    std::vector<bool> is_drawn(positions[axis].size());
    for (int row = 0; row < segments.rows(); ++row) {
      for (int column = 0; column < segments.columns(); ++column) {
        // The row or column index doubles as the index into positions, so both must list the same
        // lines in the same order.
        if (segments.IsDrawn(axis, row, column)) is_drawn[axis == Axis::X ? row : column] = true;
      }
    }
    segments.KeepLines(axis, is_drawn);
    std::erase_if(positions[axis], [&, line = size_t{0}](int) mutable { return !is_drawn[line++]; });
  }
}

float MostFrequentGap(const CJXQDFLR_RangeList& ranges) {
  std::map<float, int> counts;
  for (int i = 0; i < ranges.GapCount(); ++i) ++counts[std::round(ranges.GapAt(i).Length())];
  // The map is sorted by gap and max_element returns the first of equals, hence the smallest. Gaps
  // of 9.6, 10.2 and 14 count 10 twice and 14 once, which gives 10.
  const auto most =
      std::ranges::max_element(counts, [](const auto& a, const auto& b) { return a.second < b.second; });
  return most == counts.end() ? 0 : most->first;
}

bool RangeListMeetsRange(const CJXQDFLR_IntRangeSet& ranges, CJXQDFLR_IntRange range) {
  return std::ranges::any_of(ranges.Stored(), [range](CJXQDFLR_IntRange other) {
    const CJXQDFLR_IntRange common = range.Intersection(other);
    // A shared end counts if one of the two is a point: 5 to 5 meets 5 to 8, but 2 to 5 doesn't.
    return common.HasLength() || (common.IsValid() && !(range.HasLength() && other.HasLength()));
  });
}

}  // namespace layout
