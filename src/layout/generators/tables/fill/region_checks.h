#pragma once

// Is it a table at all, and which part of the region is it? Small questions, each about one way in which a
// region with rules is none.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// ---- verdicts/

// Also known as IsFillableRegion, IsTableLikeRegion.
bool IsTableBox(Fill& fill, const Area& box);
// A frame around a table, and not around a few lines of text. Also known as AcceptContentBox.
bool CheckFramedBox(Fill& fill, const Area& box);
// Adds the columns of a header whose rules show them. False when there are none.
bool CompleteHeaderColumnRulings(Fill& fill, const Area& table);
// Images and shaded areas, not cells, divide the region. Also known as IsGridContradictedByContent,
// IsImageBandedPage.
bool IsPictureFrameRegion(Fill& fill, const Area& table);
bool HasAlignedColumnRows(Fill& fill, const Area& table);

// An account statement, which is known by its titles. It is filled at once. Also known as TrySplitByContent,
// TryFillWholeTable. (boxes/)
bool TryStatementTable(Fill& fill, const Area& table);

// ---- checks/ (more of them, on lines, columns and cells, stand in headers there)

// The lines may be those of one table. Also known as IsPlausibleTableRegion, AcceptsTableBox.
bool IsPlausibleRuledGrid(const Area& table);
// A list of terms: each row has a narrow block of text and a wide one beside it. Also known as
// IsTwoColumnListRegion.
bool IsTwoBlockRowTable(const Area& table);
// Column lines change from row to row. Also known as IsBoxedIrregularRegion, IsPlainFramedGrid.
bool HasVaryingRowStructure(const Area& table);
// Column lines lie in the gaps of the content, and break at each row. Also known as
// HasBrokenVerticalSeparators, IsBandedList.
bool AreColumnLinesInContentGaps(const Area& table);
// A caption stands between inner rows: there are two tables. Also known as HasBrokenInnerBand.
bool HasInnerCaptionRow(const Area& table);
// The box holds no table: nothing, slanted text, or text in one column. Also known as IsNonTabularRegion,
// IsUnsplittableBand.
bool IsUndividedCell(const Area& box);
// Also known as HasTableOfContentsStrip, HasMergedRowBand.
bool HasContentsSlice(const Area& box);
// Also known as IsHeadedTextColumn, IsPlainTextList.
bool HasSliceWithCentredLargeRows(const Area& box);
// The box without rows at its edges that are a caption, a note or nothing. Its height is 0 when no row is
// left. Also known as TrimTableRect, RefineTableBox.
PixelRect TrimCellEdgeSlices(const Area& table);

// The rows of the first column are numbered, or lettered. Also known as HasSequenceLabelColumn,
// HasNumberedFirstColumn, IsFilledRowBand.
bool IsFirstColumnNumbered(const Area& table);
// Also known as IsMostlyLatinCellText.
bool IsRegionTextMostlyLatin1(const Area& box);
// There is no formula in it, or its lines begin at the left edge. Also known as PassesFormulaTest.
bool PassesFormulaRowCheck(const Area& box);
// It does not begin like a chapter or a form. Also known as HasNoHeadingRow, PassesLabelTextTest.
bool IsNotChapterOrNameColumn(const Area& box);
// Its lines of text are one number that was too long. Also known as IsWrappedNumberTable, IsWrappedTextCell.
bool IsNumberWrappedInCell(std::span<const TableGridBand> lines, const Area& cell);
// Sentences without columns. Also known as IsPunctuatedTextColumn, IsTextBlockStrip.
bool IsPunctuatedTextBlock(const Area& box);

// It stands in a table or a frame. Also known as HasMarkedKindInChain, HasStructureTypeInOwnerChain.
bool HasTableStructureAncestor(const CJXQDFLR_StructureElement& element);

// The line along the axis is drawn over more than a quarter of the cell. Also known as
// IsSubstantialBorderLine.
bool IsRulingLineDrawn(const Area& cell, Axis axis, int position);
// The whole line is one caption with a number. Also known as IsSingleRunCaptionBand.
bool IsSingleBlockCaptionBand(const TableGridBand& line);
// Its only line of text is a caption with a number. Also known as IsCaptionStrip.
bool IsTableCaptionRow(const Area& row);
// All lines of text of these cells have the same columns. Also known as TestFillRectPair.
bool DoCellRowsShareColumns(std::span<const Area> cells);

// Its lines of text leave no gap that could divide columns. Also known as HasSharedGap (which says the
// opposite of what it is), IsSingleTextColumn.
bool IsSingleColumnCell(const Area& cell);

}  // namespace layout
