#pragma once

// Tests of a whole region before any of it is filled: frames inside a frame, header bands, captions, text
// that runs up the page.

#include "layout/generators/tables/fill/border_info.h"

namespace layout {

// ---- Header bands (header_bands.cpp)

// Return the rows of pixels of a header: a low band at the top that a long rule closes, where its column
// lines end, or others begin, or both. `known` is a band to be confirmed; it may lie in the box already.
std::optional<CJXQDFLR_IntRange> TestVerticalsEndAtRule(const CJXQDFLR_BorderInfoData& lines,
                                                        const PixelRect& box, CJXQDFLR_IntRange known = {});
std::optional<CJXQDFLR_IntRange> TestVerticalsMeetRule(const CJXQDFLR_BorderInfoData& lines,
                                                       const PixelRect& box, CJXQDFLR_IntRange known = {});
std::optional<CJXQDFLR_IntRange> TestColumnStrips(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box);
// Returns the header that the first of these tests finds.
std::optional<CJXQDFLR_IntRange> MatchesAnyCellTest(const CJXQDFLR_BorderInfoData& lines,
                                                    const PixelRect& box, CJXQDFLR_IntRange known = {});

// ---- Frames (inner_frames.cpp)

// Returns whether there is a frame inside the cell, away from its sides.
bool HasInnerFrame(const CJXQDFLR_BorderInfoData& lines, const PixelRect& cell);
// Returns whether a large cell of the table has such a frame.
bool HasPlainLargeCell(const CJXQDFLR_BorderInfoData& lines);
// Returns whether a rectangle was painted into a box that no line divides.
bool HasInnerRectangleInBox(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box);
// Returns whether a chart, a figure or notes fill most of the table.
bool HasLargeNestedElement(const CJXQDFLR_BorderInfoData& lines);
// Returns whether boxes stand side by side on a rule that stops short of the table's sides.
bool HasPartialRuleOverRegionRow(const CJXQDFLR_BorderInfoData& lines, const PixelRect& table,
                                 std::span<const PixelRect> boxes);
// Returns whether the only rules are a row and a column line that meet in a corner or a T. Only for
// half-ruled tables.
bool HasCornerRulePair(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box, bool full_length);

// ---- The whole table (table_layout.cpp)

// Returns whether there are only one row and one column line near the edges, like the axes of a chart.
bool IsFewRowLayout(const CJXQDFLR_BorderInfoData& lines);
bool IsCoveredByRotatedText(const CJXQDFLR_BorderInfoData& lines);
bool IsBottomRuleFullWidth(const CJXQDFLR_BorderInfoData& lines);
bool HasCaptionInTopRows(const CJXQDFLR_BorderInfoData& lines);
// Sets `has_caption` if there is such a caption. The tests below go by it.
void NoteCaptionInTopRows(CJXQDFLR_BorderInfoData& lines);
// Returns the rows of pixels of a low shaded band below the top rule, or below the caption.
std::optional<CJXQDFLR_IntRange> FindShadedHeaderBand(const CJXQDFLR_BorderInfoData& lines);

// Returns the elements whose pixels overlap the box, in drawing order.
ElementList CollectElementsInRect(const TableRegion& region, const PixelRect& box, bool only_text = false);

}  // namespace layout
