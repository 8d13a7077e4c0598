#pragma once

// Drawings whose lines look like the rulings of a table.

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether there are frames here and there, with few other rules between them.
bool DetectScatteredBoxes(const TableRegion& region);

// Returns whether the rules are frames that stand apart, most of them around several lines of text, such as
// notices.
bool DetectFramedNotices(const TableRegion& region);

// Returns whether a few open lines, mostly slanted, reach over nearly all of the region: curves in a diagram.
// Of a half-ruled one they need not reach as far.
bool DetectSlantedPathFigure(const TableRegion& region);

// Returns whether, in a close net of lines, bars of different heights stand on the bottom, or lines that end
// anywhere.
bool DetectBarChartGrid(const TableRegion& region);

}  // namespace layout
