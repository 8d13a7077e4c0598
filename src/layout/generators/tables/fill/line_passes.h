#pragma once

// What shows, before any cell is looked at, that a line is missing, or goes further than it is drawn. Each
// pass adds lines to a whole table.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// ---- Shading (shading/)

// The edges of shaded rows, and of shaded columns.
void CompleteBandRulings(Fill& fill);
void CompleteColumnBandRulings(Fill& fill);
// Columns of shaded cells in a ruled table: false when it is none.
bool RunGridPass(Fill& fill);
// The same for a table without column lines. False when it has no content.
bool CompleteHalfTableFillRulings(Fill& fill);
// Rows shaded from side to side, over half the width, and boxes with rows of their own.
void AddWideFillRowRulings(Fill& fill, const Area& table);
void AddHalfFillRowRulings(Fill& fill, const Area& table);
void AddBoxFillRulings(Fill& fill, const Area& table);

// ---- Headers and edges (lines/)

// A header line below a caption divides the whole header.
void ExtendHeaderLinesBelowCaption(Fill& fill, const Area& table);
// The thin first row has the columns of the second.
void CompleteThinHeaderBand(Fill& fill, const Area& table);
// Columns go on beside the only title or unit when it stands in one of them.
void ExtendColumnsToLoneTitle(Fill& fill, const Area& table);
// They go on between titles that stand in one cell, each above a column.
void ExtendColumnsBetweenTitles(Fill& fill, const Area& table);
// They go on through a row with a picture, if nothing stands in their way.
void ExtendColumnsBesidePictures(Fill& fill, const Area& table);
// Above the first stripe stand the titles and a row.
void DivideWhiteHead(Fill& fill, const Area& table);
// A tall first row holds titles on two levels.
void SplitSubdividedHeader(Fill& fill, const Area& table);
// Lines that stop short in a table of a single cell reach to the next one.
bool BridgeDanglingRulingsBothWays(Fill& fill, const Area& cell);
// Text that runs from the first column across the next is taken out, and gets a row of its own.
void RecordCrossingLineCuts(Fill& fill, const Area& cell);
void CommitLineCuts(Fill& fill, const PixelRect& box);
// A table whose text runs up the page.
void BuildSeparatorsFromTextGaps(Fill& fill, const Area& table);
// Rows that turned text covers need no more lines.
void MarkRotatedTextRows(Fill& fill, const Area& table);

// ---- What does not belong to the table (boxes/): they answer with the box that is left

// "Table 3 (continued)" above the header, and a note below the last row.
PixelRect CutContinuedTableCaption(Fill& fill, const Area& table);
PixelRect CutTrailingNoteLine(Fill& fill, const Area& table);

}  // namespace layout
