#pragma once

// Is it a table at all, and which part of the region is it? Small questions, each about one way in which a
// region with rules is none.
//
// A check without a file of its own stands in an unwritten_rules.cpp of the folder that is named, and has no
// objection: write the file, and take the check out there.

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

// ---- checks/

// Also known as IsPlausibleTableRegion, AcceptsTableBox.
bool IsPlausibleRuledGrid(const Area& table);
// Each row has two blocks of text side by side. Also known as IsTwoColumnListRegion.
bool IsTwoBlockRowTable(const Area& table);
// Column lines change from row to row. Also known as IsBoxedIrregularRegion, IsPlainFramedGrid.
bool HasVaryingRowStructure(const Area& table);
// Column lines lie in the gaps of the content, and break at each row. Also known as
// HasBrokenVerticalSeparators, IsBandedList.
bool AreColumnLinesInContentGaps(const Area& table);
// A caption stands between inner rows. Also known as HasBrokenInnerBand.
bool HasInnerCaptionRow(const Area& table);
// Also known as IsNonTabularRegion, IsUnsplittableBand.
bool IsUndividedCell(const Area& box);
// Also known as HasTableOfContentsStrip, HasMergedRowBand.
bool HasContentsSlice(const Area& box);
// Also known as IsHeadedTextColumn, IsPlainTextList.
bool HasSliceWithCentredLargeRows(const Area& box);
// The box without empty strips at its edges. Also known as TrimTableRect, RefineTableBox.
PixelRect TrimCellEdgeSlices(const Area& table);

// Its only line of text is a caption with a number. (text/) Also known as IsCaptionStrip.
bool IsTableCaptionRow(const Area& row);
// All lines of text of these cells have the same columns. Also known as TestFillRectPair.
bool DoCellRowsShareColumns(std::span<const Area> cells);

// Its lines of text leave no gap that could divide columns. Also known as HasSharedGap (which says the
// opposite of what it is), IsSingleTextColumn.
bool IsSingleColumnCell(const Area& cell);

}  // namespace layout
