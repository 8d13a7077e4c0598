#pragma once

// Gives the cells of a pasted table their places: rows and columns that all of them share.

#include "base/function_ref.h"
#include "editors/html_paste/html_items.h"

namespace editors {

// What a cell's text needs.
struct CellSize {
  float width = 0, height = 0;  // unless its lines are wrapped
  float least_width = 0;        // of the longest word
};

// The upper left corner of the table is at the origin. Columns are as wide as the HTML says, or else as their
// text; a table wider than `room` is made to fit. Where the HTML has fewer cells than the grid, empty ones
// are added. False, and nothing is changed, for a table without cells, or with too many.
bool LayoutTableGrid(HtmlTable& table, float room, base::FunctionRef<CellSize(const HtmlCell&)> measure);

}  // namespace editors
