#pragma once

// The ruling lines of a key-colour picture. Lines along X are its rows.

#include <optional>
#include <vector>

#include "layout/elements/layers/key_bitmap.h"

namespace layout {

struct BitmapRun {
  int line = 0;
  int length = 0;  // of the longest run of rule pixels; of a dotted ruling, from its first dot to its last
  bool dotted = false;
  CJXQDFLR_IntRangeSet ink;
};

BitmapRun FindBitmapRunsInRange(const KeyBitmap& bitmap, Axis axis, int line, CJXQDFLR_IntRange span);
// The lines that have a run of that length, ascending.
std::vector<BitmapRun> FindBitmapRuns(const KeyBitmap& bitmap, Axis axis, int least_length = 3);

// The indices of rows (x) and columns (y), ascending.
using BitmapLineSet = PerAxis<std::vector<int>>;
BitmapLineSet FindBitmapLines(const KeyBitmap& bitmap, int least_length = 3);

// For rows and columns, the share of neighbours in the list that lie side by side, as in a thick ruling.
// Nothing when there are no such.
std::optional<PerAxis<float>> AdjacentIndexRatios(const BitmapLineSet& lines);

}  // namespace layout
