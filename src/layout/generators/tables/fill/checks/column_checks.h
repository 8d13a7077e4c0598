#pragma once

// Does the text of a part of the table run in rows and columns? In a real table the text of a cell stands in
// its middle, and the rows of the columns line up.

#include "layout/generators/tables/fill/area.h"

namespace layout {

// ---- Columns with the same rows

// Returns whether all neighbouring columns divide their height alike. With `rows`, they must have just these
// lines of text, and a rule must run between two of them.
bool DoColumnsShareRowDivision(const Area& part, const CJXQDFLR_RangeList* rows = nullptr);
// The same where every second column is empty, as between double lines, and where one at the side is.
bool AreAlternatingColumnsAligned(const Area& part);
bool AreColumnsAlignedBesideEmptyEdge(const Area& part);

// Returns whether all lines of text stand at the height of those of the first column. There must be so many
// columns, and lines in the first.
bool DoStripsShareLines(const Area& part, int least_columns = 2, int least_lines = 2);
// The same, but other columns may go on further down.
bool AreStripLinesAligned(const Area& part);

// Returns whether one of several columns with the same lines has numbers in all of them, maybe below a title.
// These are rows even where no line parts them; addresses side by side are none.
bool HasRowsOfNumbers(const Area& part);

// ---- Rows with the same columns

// Returns whether each row has one line of text at most, and all leave a gap at the same place. Not below a
// caption.
bool HasClearColumnGapAcrossRows(const Area& part);
// Returns whether two projections have the same pieces in most columns of the part.
bool AreListsAlignedPerStrip(const Area& part, const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b,
                             float tolerance);

// ---- Text in the middle of its cells

// Returns whether it is a single row, in which some columns are divided and filled, and the others centred.
bool IsRowOfCentredCells(const Area& row);
// Returns whether most rows have one label in the middle beside several lines.
bool HasCentredLabelRows(const Area& part);
// Returns whether columns line up below a low header.
bool IsHeaderedColumnGrid(const Area& part);

}  // namespace layout
