/*
 * Decides whether the rulings of a picture form a grid. One test gathers the runs of rule pixels
 * along both axes and looks for two row segments joined by two column segments. The other compares
 * the outermost lines first, then judges how thin the rulings between them are. Both read the
 * picture and change nothing.
 */
#include "layout/elements/layers/ruled_boxes.h"

#include "layout/elements/scans/bitmap_runs.h"

namespace layout {
namespace {

// A frame's top and left sides both start in the corner pixel, so both drop out. The bottom and
// right sides that remain meet once, which is too little for a grid.
bool BeginsInFirstPixel(int line, CJXQDFLR_IntRange segment) { return line == 0 && segment.begin == 0; }

SegmentMap FindSegments(const KeyBitmap& picture, Axis axis) {
  constexpr int kShortestSegment = 2;  // pixels
  SegmentMap segments;
  for (int line = 0; line < Across(picture.Bounds(), axis).end; ++line) {
    for (const CJXQDFLR_IntRange run : picture.Runs<IsRulePixel>(axis, line)) {
      // An upright one pixel wide crosses a row as a run of length 1. Counting such runs would
      // turn a column into a stack of row segments.
      if (run.Length() >= kShortestSegment) segments[line].Append(run);
    }
  }
  return segments;
}

// Whether the rulings in the picture are at least two each way, and mostly one pixel thick.
bool HasThinRulings(const KeyBitmap& picture) {
  constexpr float kManyAdjacent = 0.4f;
  const BitmapLineSet lines = FindBitmapLines(picture);
  if (RowLines(lines).size() < 2 || ColumnLines(lines).size() < 2) return false;
  const std::optional<PerAxis<float>> adjacent = AdjacentIndexRatios(lines);
  return !adjacent || (adjacent->x <= kManyAdjacent && adjacent->y <= kManyAdjacent);
}

}  // namespace

// Looks for a row segment that reaches an earlier one by two different column segments.
bool SegmentGridDecision(const SegmentMap& rows, const SegmentMap& columns) {
  std::map<std::pair<int, int>, std::vector<size_t>>
      crossing;                      // of a column segment: the row segments so far
  std::vector<size_t> reached_from;  // of a row segment: the last that reached it
  for (const auto& [y, segments] : rows) {
    for (const CJXQDFLR_IntRange segment : segments) {
      if (BeginsInFirstPixel(y, segment)) continue;
      const size_t own = reached_from.size();
      reached_from.push_back(own);
      for (auto column = columns.lower_bound(segment.begin);
           column != columns.end() && column->first < segment.end; ++column) {
        const auto& [x, uprights] = *column;
        // A column may hold several segments, so crossings are kept by x and the segment's index.
        // Rows on either side of a gap are thus not joined by it.
        const int met = uprights.FindContainingRange(CJXQDFLR_IntRange::At(y));
        if (met < 0 || BeginsInFirstPixel(x, uprights.Stored()[met])) continue;
        std::vector<size_t>& earlier = crossing[{x, met}];
        for (const size_t other : earlier) {
          // An entry starts as its segment's own index, which differs from `own`. If row segments
          // 0 and 1 share columns 3 and 8, column 3 sets reached_from[0] to 1, and column 8 finds
          // the 1 there, which closes the box.
          if (std::exchange(reached_from[other], own) == own) return true;
        }
        earlier.push_back(own);
      }
    }
  }
  return false;
}

bool SegmentGridTest(const KeyBitmap& picture) {
  const PixelRect ruled = picture.BoxAround<IsRulePixel>(picture.Bounds());
  return ruled.width > 1 && ruled.height > 1 &&
         SegmentGridDecision(FindSegments(picture, Axis::X), FindSegments(picture, Axis::Y));
}

bool IsGridBox(const KeyBitmap& picture, const PerAxis<RunMap>& runs) {
  const RunMap &rows = RowLines(runs), &columns = ColumnLines(runs);
  if (rows.size() <= 2 || columns.size() <= 2) return false;
  const auto [top, top_run] = *rows.begin();
  const auto [bottom, bottom_run] = *rows.rbegin();
  const auto [left, left_run] = *columns.begin();
  const auto [right, right_run] = *columns.rbegin();
  const int width = picture.width(), height = picture.height();
  if (left_run < height || right_run < height || top > 0 || bottom < height - 1) return false;
  if (std::max(top_run, bottom_run) != width || top_run == bottom_run) return false;

  const CJXQDFLR_IntRange between{left, right + 1};
  const int shorter = top_run < bottom_run ? top : bottom;
  if (picture.FactsOfLine(Axis::X, shorter).rule.extent != between || between.Length() != bottom_run)
    return false;
  return HasThinRulings(picture.Part(PixelRect::FromRanges(Axis::X, between, {top, bottom + 1})));
}

}  // namespace layout
