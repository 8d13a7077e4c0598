#pragma once

// A few lines of text, as those of one cell: how do they stand in it, and are they rows?

#include <optional>
#include <span>

#include "layout/generators/tables/fill/border_info.h"
#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

// The lines, when each of them holds text and nothing else.
std::optional<std::vector<TableGridBand>> CopyBandsAsTextBands(std::span<const TableGridBand> lines);

// ---- Where they stand

enum class LinePlacement : uint8_t { kNoLine, kTop, kMiddle, kUnclear };
// One to three lines of about the same size.
LinePlacement ClassifyBandsVerticalPlacement(std::span<const TableGridBand> lines, const CJXQDFLR_Rect& cell);

// Returns whether all are centred on one axis, and few as wide as the text: a title or an announcement.
bool AreBandsCentredLines(const CJXQDFLR_BorderInfoData& table, std::span<const TableGridBand> lines);

// ---- Are they rows?

// Returns whether they are two lines of much the same size, with room for a third between them. The upper one
// comes first.
bool AreBandsSimilarSeparateLines(const TableGridBand& upper, const TableGridBand& lower);

// Returns whether two or three lines hold one number that was too long for the column:
//
//   1,234,567,
//          890
bool IsNumberWrappedAcrossBands(std::span<const TableGridBand> lines, const CJXQDFLR_FloatRange& column);

// Returns whether they are a paragraph: lines at even distances that reach the right edge and go on in the
// next one, as a reading-order model tells. Without one the answer is no. With a cell, they must fill it.
bool AreBandsWrappedParagraph(const CJXQDFLR_BorderInfoData& table, std::span<const TableGridBand> lines,
                              const PixelRect* cell = nullptr);
// The same without regard to pictures in the lines.
bool AreTextBandsWrappedParagraph(const CJXQDFLR_BorderInfoData& table, std::span<const TableGridBand> lines,
                                  const PixelRect* cell = nullptr);

// ---- Is there a column line at `x`? Separators are places on the page, from the top.

// Returns whether there is one line of text between each two separators, all beside the place. Lines of
// square characters say nothing.
bool RowBandsClearOfPosition(std::span<const TableGridBand> lines, std::span<const float> separators,
                             float x);
// Returns false if only one line of several leaves a gap there, of `rows` on the page.
bool HasNoLoneGapInLineRun(std::span<const TableGridBand> lines, const CJXQDFLR_FloatRange& rows, float x);
// Returns whether the gap of `columns` at the place is narrow, but most lines leave it, or it lies between
// short words.
bool IsNarrowGapSharedByBands(const CJXQDFLR_RangeList& columns, std::span<const TableGridBand> lines,
                              float x, float width);

}  // namespace layout
