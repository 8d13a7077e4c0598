#pragma once

// Is a key-colour picture, trimmed to its paint, that of a ruled table? A frame or a pair of rules at
// opposite edges counts as one. With `lenient` the rulings of a lone cross may meet far from the middle.

#include "layout/basics/edition.h"
#include "layout/elements/layers/color_histogram.h"
#include "layout/elements/scans/bitmap_runs.h"

namespace layout {

// Tries every test there is.
bool BitmapShowsGrid(const KeyBitmap& bitmap, bool lenient, Edition edition);
inline bool GridTestIfInked(const ColorHistogram& histogram, const KeyBitmap& bitmap, bool lenient,
                            Edition edition) {
  return histogram.colored >= 2 && BitmapShowsGrid(bitmap, lenient, edition);
}

struct RuledTableFinding {
  explicit operator bool() const { return is_table; }

  bool is_table = false;
  RunMaps runs = {};  // the rulings, if they had to be weighed one by one
};

// Judges by how many rulings cross the whole picture, and where.
RuledTableFinding BitmapLooksRuledTable(const KeyBitmap& bitmap, bool lenient, Edition edition);
// These lines are measured by all their ink, not by their longest runs.
RuledTableFinding BitmapLooksRuledTable(const KeyBitmap& bitmap, BitmapLineSet lines, bool lenient,
                                        Edition edition);

// Returns whether it is a table once a background that juts out has been taken away.
bool IsTableWithoutGround(const KeyBitmap& bitmap, const RunMaps& runs);

}  // namespace layout
