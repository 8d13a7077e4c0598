#pragma once

// Lines of the grid that lie side by side: mostly one thick line, seldom two thin ones drawn on purpose.

#include "layout/generators/tables/grid/line_flags.h"
#include "layout/generators/tables/table_region.h"

namespace layout {

// Tells true double lines from thick ones, by the elements that draw them. It does not follow changes of the
// region's marks.
class DoubleLines {
 public:
  explicit DoubleLines(const TableRegion& region);

  // Returns whether two thin paths, well apart on the page, draw the line and the next one, with text between
  // them. Without text they are one double border.
  bool IsTrueDoubleLine(Axis axis, int position) const;
  // Returns whether the middle of a text lies between two places across the lines.
  bool HasTextBetween(Axis axis, const CJXQDFLR_FloatRange& places) const;

 private:
  PerAxis<std::map<int, CJXQDFLR_Rect>> drawn_;  // around the thin paths on each line
  std::vector<CJXQDFLR_Rect> texts_;
};

// Takes out the lines that are only the second row of pixels of a full one. The first and the last line stay.
void DropLinesBesideFullLines(RulingGrid& rulings, const DoubleLines& doubles, Axis axis,
                              const std::vector<int>& full_lines);

// Leaves one of two neighbours, unless both are known to be lines of their own.
void ResolveAdjacentLinePairs(TableRegion& region, const DoubleLines& doubles, Axis axis);

// Returns whether both lines are ruled side by side for more than a few pixels.
bool AdjacentLinesShareRuns(const KeyBitmap& bitmap, Axis axis, int line, int other);

}  // namespace layout
