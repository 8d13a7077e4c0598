#pragma once

// Tests that tell whether a region with rules is a table at all, and which part of it is. Each knows one way
// in which it is not.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// ---- The whole

// Returns whether the box is a table. Adds the columns that only the rules of its header show.
bool AcceptTableBox(Fill& fill, const Area& box);
// Returns whether a frame holds a table rather than a few lines of text.
bool CheckFramedBox(const Fill& fill, const Area& box);
// Adds the columns that the rules of the header show. Returns whether there are any.
bool CompleteHeaderColumnRulings(Fill& fill, const Area& table);
// Returns whether images and shaded areas, and not cells, divide the region.
bool IsPictureFrameRegion(const Fill& fill, const Area& table);
bool HasAlignedColumnRows(const Fill& fill, const Area& table);
// Returns the table below a title across all columns, which says nothing about them.
Area WithoutTitleAcross(const Area& table);

// An account statement, which is known by its titles. It is filled at once. (boxes/)
bool TryStatementTable(Fill& fill, const Area& table);

// ---- Its parts (more of them, on lines, columns and cells, stand in the headers of checks/)

// Returns whether the lines may be those of one table.
bool IsPlausibleRuledGrid(const Area& table);
// Returns whether it is a list of terms: each row has a narrow block of text and a wide one beside it.
bool IsTwoBlockRowTable(const Area& table);
// Returns whether the column lines change from row to row.
bool HasVaryingRowStructure(const Area& table);
// Returns whether the column lines lie in the gaps of the content, and break at each row.
bool AreColumnLinesInContentGaps(const Area& table);
// Returns whether a caption stands between inner rows, so that there are two tables.
bool HasInnerCaptionRow(const Area& table);
// Returns whether the box holds no table: it is empty, or has slanted text, or text in one column.
bool IsUndividedCell(const Area& box);
bool HasContentsSlice(const Area& box);
bool HasSliceWithCentredLargeRows(const Area& box);
// Returns the box without those rows at its edges that are empty, or hold a caption or a note. Its height is
// 0 when no row is left.
PixelRect TrimCellEdgeSlices(const Area& table);

// Returns whether the rows of the first column are numbered or lettered.
bool IsFirstColumnNumbered(const Area& table);
bool IsRegionTextMostlyLatin1(const Area& box);
// Returns whether the box has no formula, or all its lines begin at the left edge.
bool PassesFormulaRowCheck(const Area& box);
// Returns whether the box begins neither like a chapter nor like a form.
bool IsNotChapterOrNameColumn(const Area& box);
// Returns whether the lines of a cell are one number that was too long for it.
bool IsNumberWrappedInCell(std::span<const TableGridBand> lines, const Area& cell);
// Returns whether the box holds sentences, not columns.
bool IsPunctuatedTextBlock(const Area& box);

// Returns whether the element stands in a table or a frame.
bool HasTableStructureAncestor(const CJXQDFLR_StructureElement& element);

// Returns whether a line along the axis is drawn over more than a quarter of the cell.
bool IsRulingLineDrawn(const Area& cell, Axis axis, int position);
// Returns whether the whole line is a caption with a number.
bool IsSingleBlockCaptionBand(const TableGridBand& line);
// Returns whether the row's only line of text is a caption with a number.
bool IsTableCaptionRow(const Area& row);
// Returns whether all lines of text of these cells have the same columns.
bool DoCellRowsShareColumns(std::span<const Area> cells);

// Returns whether the lines of text leave no gap that could divide columns.
bool IsSingleColumnCell(const Area& cell);

}  // namespace layout
