#pragma once

// What the lines of a region tell of it as a whole, before any of it is filled: frames inside a frame, header
// bands, captions, text that runs up the page. Only `has_caption` and `is_turned_text` are ever set.

#include "layout/generators/tables/fill/border_info.h"

namespace layout {

// ---- Header bands (header_bands.cpp)

// A low band at the top is closed by a long rule, and its column lines end there, or begin there, or do so in
// every column. `known` is a band to be confirmed; it may lie in the box already.
std::optional<CJXQDFLR_IntRange> TestVerticalsEndAtRule(const CJXQDFLR_BorderInfoData& lines,
                                                        const PixelRect& box, CJXQDFLR_IntRange known = {});
std::optional<CJXQDFLR_IntRange> TestVerticalsMeetRule(const CJXQDFLR_BorderInfoData& lines,
                                                       const PixelRect& box, CJXQDFLR_IntRange known = {});
std::optional<CJXQDFLR_IntRange> TestColumnStrips(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box);
// The first of them that finds one.
std::optional<CJXQDFLR_IntRange> MatchesAnyCellTest(const CJXQDFLR_BorderInfoData& lines,
                                                    const PixelRect& box, CJXQDFLR_IntRange known = {});

// ---- Frames (inner_frames.cpp)

// Something is framed inside the cell, away from its sides.
bool HasInnerFrame(const CJXQDFLR_BorderInfoData& lines, const PixelRect& cell);
// The same for any large cell of the table.
bool HasPlainLargeCell(const CJXQDFLR_BorderInfoData& lines);
// The same by what was painted into a box that no line divides.
bool HasInnerRectangleInBox(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box);
// A chart, a figure or notes fill most of the table.
bool HasLargeNestedElement(const CJXQDFLR_BorderInfoData& lines);
// Boxes stand side by side on a rule that stops short of the table's sides.
bool HasPartialRuleOverRegionRow(const CJXQDFLR_BorderInfoData& lines, const PixelRect& table,
                                 std::span<const PixelRect> boxes);
// All that is ruled is one row and one column that meet in a corner or a T. Only of half-ruled tables.
bool HasCornerRulePair(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box, bool full_length);

// ---- The whole table (table_layout.cpp)

// Nothing but one row and one column near the edges, as around the axes of a chart.
bool IsFewRowLayout(const CJXQDFLR_BorderInfoData& lines);
bool IsCoveredByRotatedText(const CJXQDFLR_BorderInfoData& lines);
bool IsBottomRuleFullWidth(const CJXQDFLR_BorderInfoData& lines);
bool HasCaptionInTopRows(const CJXQDFLR_BorderInfoData& lines);
// The rows of pixels of a low shaded band below the top rule.
std::optional<CJXQDFLR_IntRange> FindShadedHeaderBand(const CJXQDFLR_BorderInfoData& lines);

// Elements whose pixels overlap the box, in drawing order.
ElementList CollectElementsInRect(const TableRegion& region, const PixelRect& box, bool only_text = false);

}  // namespace layout
