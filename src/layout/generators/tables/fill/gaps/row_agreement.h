#pragma once

// Do many lines have the same columns? Or many columns the same lines?

#include <span>
#include <vector>

#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

// Returns whether all divide as the first one does, but for a quarter of its pieces. There must be at least
// so many lists, with at least so many pieces in the first.
bool AreRowListsConsistent(std::span<const CJXQDFLR_RangeList> lists, int least_lists = 2,
                           int least_pieces = 2);
// The same for the lines of several cells that stand side by side.
bool AreGroupedRowsColumnConsistent(std::span<const std::vector<TableGridBand>> cells, int least_cells = 2,
                                    int least_lines = 2);
// The same for cells with lines in all of them: together these make at most one line more or less than those
// of the first cell, and no two cells divide their height in other ways.
bool AreBandGroupDivisionsCompatible(std::span<const std::vector<TableGridBand>> cells);

}  // namespace layout
