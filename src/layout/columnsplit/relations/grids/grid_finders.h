#pragma once

// A grid layout is a way to find rows and columns, and a test of whether two rows are alike: see
// grid_layouts.cpp.

#include <vector>

#include "layout/basics/cell_grid.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

using GridRow = std::vector<GridCellRecord>;

// ---- Rows and columns. Empty when the region is no such grid.
using GridFinder = std::vector<CellGrid>(const ColumnContext& region);

GridFinder FindWrappedFigures;     // equal pictures side by side, row below row
GridFinder FindFiguresInCells;     // each with its text beside it
GridFinder FindFiguresWithTitles;  // the same; texts begin with larger type
GridFinder FindFiguresUnderRules;  // a rule above each row
GridFinder FindLabelsWithDetails;  // no figures: texts side by side, with wide gaps between the rows
GridFinder FindFiguresInOneColumn;
GridFinder FindTextsWithMarks;    // texts with icons or rules
GridFinder FindCaptionedFigures;  // a caption above or below each row

// ---- Two neighbouring rows
using RowTest = bool(const ColumnContext& region, const GridRow& above, const GridRow& below);

RowTest HaveImagesInOrder, HaveFiguresInLine, HaveFiguresAroundGap, HaveTextsInLine, HaveMarksOnly;

}  // namespace layout::ColumnSplit
