#pragma once

// Is it a table at all, and which part of the region is it? Small questions, each about one way in which a
// region with rules is none.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// ---- verdicts/

bool IsTableBox(Fill& fill, const Area& box);
// A frame around a table, and not around a few lines of text.
bool CheckFramedBox(Fill& fill, const Area& box);
// Adds the columns of a header whose rules show them. False when there are none.
bool CompleteHeaderColumnRulings(Fill& fill, const Area& table);
// Images and shaded areas, not cells, divide the region.
bool IsPictureFrameRegion(Fill& fill, const Area& table);
bool HasAlignedColumnRows(Fill& fill, const Area& table);

// An account statement, which is known by its titles. It is filled at once. (boxes/)
bool TryStatementTable(Fill& fill, const Area& table);

// ---- checks/ (more of them, on lines, columns and cells, stand in headers there)

// The lines may be those of one table.
bool IsPlausibleRuledGrid(const Area& table);
// A list of terms: each row has a narrow block of text and a wide one beside it.
bool IsTwoBlockRowTable(const Area& table);
// Column lines change from row to row.
bool HasVaryingRowStructure(const Area& table);
// Column lines lie in the gaps of the content, and break at each row.
bool AreColumnLinesInContentGaps(const Area& table);
// A caption stands between inner rows: there are two tables.
bool HasInnerCaptionRow(const Area& table);
// The box holds no table: nothing, slanted text, or text in one column.
bool IsUndividedCell(const Area& box);
bool HasContentsSlice(const Area& box);
bool HasSliceWithCentredLargeRows(const Area& box);
// The box without rows at its edges that are a caption, a note or nothing. Its height is 0 when no row is
// left.
PixelRect TrimCellEdgeSlices(const Area& table);

// The rows of the first column are numbered, or lettered.
bool IsFirstColumnNumbered(const Area& table);
bool IsRegionTextMostlyLatin1(const Area& box);
// There is no formula in it, or its lines begin at the left edge.
bool PassesFormulaRowCheck(const Area& box);
// It does not begin like a chapter or a form.
bool IsNotChapterOrNameColumn(const Area& box);
// Its lines of text are one number that was too long.
bool IsNumberWrappedInCell(std::span<const TableGridBand> lines, const Area& cell);
// Sentences without columns.
bool IsPunctuatedTextBlock(const Area& box);

// It stands in a table or a frame.
bool HasTableStructureAncestor(const CJXQDFLR_StructureElement& element);

// The line along the axis is drawn over more than a quarter of the cell.
bool IsRulingLineDrawn(const Area& cell, Axis axis, int position);
// The whole line is one caption with a number.
bool IsSingleBlockCaptionBand(const TableGridBand& line);
// Its only line of text is a caption with a number.
bool IsTableCaptionRow(const Area& row);
// All lines of text of these cells have the same columns.
bool DoCellRowsShareColumns(std::span<const Area> cells);

// Its lines of text leave no gap that could divide columns.
bool IsSingleColumnCell(const Area& cell);

}  // namespace layout
