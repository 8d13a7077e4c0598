#pragma once

// The ruling lines of a key-colour picture. Lines along X are its rows, and "ink" is its rule pixels.

#include <optional>
#include <vector>

#include "layout/elements/layers/key_bitmap.h"
#include "layout/elements/layers/ruled_boxes.h"

namespace layout {

// Shorter runs are dots, or where other rulings cross.
inline constexpr int kShortestRuling = 3;
// Lines run along `axis`. The rows do so along X: each is width() long, and there are height() of them.
inline int LineLength(const KeyBitmap& bitmap, Axis axis) { return Along(bitmap.Bounds(), axis).end; }
inline int LineCount(const KeyBitmap& bitmap, Axis axis) { return LineLength(bitmap, Other(axis)); }
inline int LastLine(const KeyBitmap& bitmap, Axis axis) { return LineCount(bitmap, axis) - 1; }

// What a PerAxis holds for lines is told by the way they run: in `x` it has the rows, in `y` the columns.
template <class Lines>
constexpr auto& RowLines(Lines& lines) {
  return lines.x;
}
template <class Lines>
constexpr auto& ColumnLines(Lines& lines) {
  return lines.y;
}

// ---- One line

struct LineInk {
  // Runs must be added in ascending order; what touches the run before lengthens it.
  void Add(CJXQDFLR_IntRange run);
  // Returns whether dots, one pixel apart, run over most of a line of that length.
  bool IsDotted(int length, int too_few_dots, float too_few_per_pixel) const;

  int pixels = 0, runs = 0;
  int longest_run = 0, last_run = 0, widest_gap = 0;
  CJXQDFLR_IntRange extent;
};

LineInk MeasureInk(const KeyBitmap& bitmap, Axis axis, int line, CJXQDFLR_IntRange span);
inline LineInk MeasureInk(const KeyBitmap& bitmap, Axis axis, int line) {
  return MeasureInk(bitmap, axis, line, Along(bitmap.Bounds(), axis));
}

// Rows and columns in one pass.
PerAxis<std::vector<LineInk>> MeasureAllLines(const KeyBitmap& bitmap);

struct BitmapRun {
  int line = 0;
  int length = 0;  // of the longest run; of a dotted ruling, from its first dot to its last
  bool dotted = false;
};

// For the runs themselves there is KeyBitmap::Project.
BitmapRun FindBitmapRunsInRange(const KeyBitmap& bitmap, Axis axis, int line, CJXQDFLR_IntRange span);

// ---- All lines that have a run of some length, ascending

using BitmapLineSet = PerAxis<std::vector<int>>;  // the indices of rows and columns
using RunMaps = PerAxis<RunMap>;                  // the same with their lengths

std::vector<BitmapRun> FindBitmapRuns(const KeyBitmap& bitmap, Axis axis, int least_length = kShortestRuling);
// Rows and columns in one pass.
RunMaps FindRunMaps(const KeyBitmap& bitmap, PerAxis<int> least_length = {kShortestRuling, kShortestRuling});
BitmapLineSet FindBitmapLines(const KeyBitmap& bitmap, int least_length = kShortestRuling);

BitmapLineSet LinesOf(const RunMaps& runs);
// Returns 0 for a line that is no ruling.
int RunOf(const RunMap& runs, int line);

template <class Test>
std::vector<int> LinesWhere(const RunMap& runs, Test length_passes) {
  std::vector<int> lines;
  for (const auto& [line, length] : runs) {
    if (length_passes(length)) lines.push_back(line);
  }
  return lines;
}

// Returns whether there are that many each way.
template <class Lines>
bool BothHaveAtLeast(const PerAxis<Lines>& lines, size_t count) {
  return RowLines(lines).size() >= count && ColumnLines(lines).size() >= count;
}

// ---- Thick rulings

// Returns, for rows and columns, the share of neighbours in the list that lie side by side. Nothing when
// there are no such.
std::optional<PerAxis<float>> AdjacentIndexRatios(const BitmapLineSet& lines);
// The same, but their ink must lie side by side too.
std::optional<PerAxis<float>> AdjacentLineOverlapRatios(const KeyBitmap& bitmap, const BitmapLineSet& lines);
// Returns whether no two rulings have three pixels side by side.
bool AreRulingsThin(const KeyBitmap& bitmap, const RunMaps& runs);

// Returns whether a range of each have two positions in common.
bool InkRangesOverlap(const CJXQDFLR_IntRangeSet& a, const CJXQDFLR_IntRangeSet& b);
// Returns whether a range of each have three positions in common.
bool InnerRangesOverlap(const CJXQDFLR_IntRangeSet& a, const CJXQDFLR_IntRangeSet& b);

// Every line that crosses a thick ruling seems a ruling itself. Removes those along `axis` that are no more.
void RemoveLinesMatchingCrossPattern(const KeyBitmap& bitmap, BitmapLineSet& lines, RunMaps& runs, Axis axis);

}  // namespace layout
