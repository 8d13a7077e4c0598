#pragma once

// The grid of a table that only its text shows.

#include "layout/paragraph/types/range_facts.h"

namespace layout {

struct TextGrid {
  std::vector<int> row_lines;        // the first line of each row, then the end of the last one
  std::vector<float> column_bounds;  // ascending coordinates
  // Which borders there are: see PruneCellGridLinks. A node for each crossing of the bounds.
  std::vector<PerAxis<bool>> links;

  int Rows() const { return static_cast<int>(row_lines.size()) - 1; }
  int Columns() const { return static_cast<int>(column_bounds.size()) - 1; }
  PerAxis<bool>& LinksAt(int row, int column) { return links[row * column_bounds.size() + column]; }
  const PerAxis<bool>& LinksAt(int row, int column) const {
    return links[row * column_bounds.size() + column];
  }
};

// Gaps up to `gap` part no columns. Nothing when the lines have no columns in common.
std::optional<TextGrid> BuildTextTableGrid(const RangeFacts& range, float gap);

// Returns what a line covers, with the gaps up to `gap` closed.
CJXQDFLR_RangeList CloseNarrowGaps(CJXQDFLR_RangeList extents, float gap);
CJXQDFLR_Rect BoxOfLines(const CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines);
// The bounds of the rows: in the middle between their lines.
std::vector<float> ComputeRowCoordinates(const CJXQDFLR_TextBlockProcessorState& block,
                                         const CJXQDFLR_Rect& box, std::span<const int> row_lines);
// Returns whether the line stands beside the one above or below it.
bool LineOverlapsNeighbour(const CJXQDFLR_TextBlockProcessorState& block, int index);

// The texts of the cells that have one. Nothing when too many cells are empty, or rows and columns are
// lopsided.
std::optional<std::vector<CJXQ_WideString>> CheckTableCells(const RangeFacts& range, const TextGrid& grid);

}  // namespace layout
