#pragma once

// Which lines run where? Positions come in ascending order.
//
//   CollectLinesInRect(lines, kColumnLines, header).size() == 2   // nothing divides it

#include "layout/generators/tables/fill/border_info.h"

namespace layout {

// ---- Lines that run all along something

// Those that cover the stretch `span`, but for a few pixels at its ends. The first and the last line of the
// table always count.
std::vector<int> CollectRulingPositionsInSpan(const CJXQDFLR_BorderInfoData& lines, Axis axis,
                                              CJXQDFLR_IntRange span);
// Those that run through a box, its own sides included.
std::vector<int> CollectLinesInRect(const CJXQDFLR_BorderInfoData& lines, Axis axis, const PixelRect& box);
// The same as the first, with the edges of text that was cut out of the table.
std::vector<int> CollectSpanRulings(const CJXQDFLR_BorderInfoData& lines, Axis axis, CJXQDFLR_IntRange span);

// All lines were measured, but for those at the edges of the picture; and what was measured is at least that
// long.
bool AreLinesDrawn(const CJXQDFLR_BorderInfoData& lines, Axis axis, float least_length);

// Neighbours in the list, sorted, that have the box between them.
std::optional<CJXQDFLR_IntRange> FindEnclosingPositions(std::vector<int> positions, Axis axis,
                                                        const PixelRect& box);
// A line at most one pixel away has a stretch that covers the range.
bool LineCoversSpan(const LineRuns& runs, int position, CJXQDFLR_IntRange span);
// Whether the pixel line lies within the range.
inline bool IsLineInside(CJXQDFLR_IntRange range, int position) { return range.ContainsValue(position); }

// ---- Boxes

// Nothing divides it.
bool IsSingleBox(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box);
// Every column goes through every row, and there are two of each.
bool IsFullGrid(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box);
// Something upright is drawn in a box that no line divides.
bool HasLongVerticalRunInBox(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box);
// Something is ruled inside. With `only_long`, strokes that begin and end well inside do not count.
bool HasRuleInsideRect(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box, bool only_long);
// The rules between rows, taken together, reach from side to side.
bool InnerRulesCoverWidth(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box);
// Drops the positions at which the outline of the box itself is drawn.
void RemoveEdgeLinesSpanningRect(const CJXQDFLR_BorderInfoData& lines, Axis axis, const PixelRect& box,
                                 std::vector<int>& positions);
// Where the rules of a row break off beside its content: none, one or two columns of pixels.
std::vector<int> FindRuleBreakAroundRect(const CJXQDFLR_BorderInfoData& lines, const PixelRect& cell,
                                         const CJXQDFLR_Rect& content);

// ---- Places on the page

// The drawn line that runs through a box on the page. With `restriction`, only lines that reach into that
// stretch of pixels count.
std::optional<int> FindLineInPageRect(const CJXQDFLR_BorderInfoData& lines, Axis axis,
                                      const CJXQDFLR_Rect& box,
                                      std::optional<CJXQDFLR_IntRange> restriction = std::nullopt);
// A rule lies between two of the lines of text of a cell, and does not merely end beside its columns.
bool HasRuleInTextGap(const CJXQDFLR_BorderInfoData& lines, const PixelRect& cell,
                      const CJXQDFLR_RangeList& text_rows);
// Whether a line over `span` may get this place on the page: neither it nor its neighbours know better.
bool IsLineCoordinateConsistent(const CJXQDFLR_BorderInfoData& lines, Axis axis, CJXQDFLR_IntRange span,
                                int position, float page_position);
// The row of pixels lies between lines of text, with some room.
bool IsRowInWideGap(const CJXQDFLR_BorderInfoData& lines, const CJXQDFLR_RangeList& text_rows, int row);

}  // namespace layout
