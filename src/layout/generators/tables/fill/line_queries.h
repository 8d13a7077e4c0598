#pragma once

// Which lines run where? Positions come in ascending order.
//
//   CollectLinesInRect(lines, kColumnLines, header).size() == 2   // nothing divides it

#include <cstdlib>

#include "layout/generators/tables/fill/border_info.h"

namespace layout {

// ---- Lines that run all along something

// Returns the lines that cover the stretch `span` but for a few pixels at its ends. The first and the last
// line of the table are always among them.
std::vector<int> CollectRulingPositionsInSpan(const CJXQDFLR_BorderInfoData& lines, Axis axis,
                                              CJXQDFLR_IntRange span);
// Returns the lines that run through a box, its own sides included.
std::vector<int> CollectLinesInRect(const CJXQDFLR_BorderInfoData& lines, Axis axis, const PixelRect& box);
// The same as the first, with the edges of text that was cut out of the table.
std::vector<int> CollectSpanRulings(const CJXQDFLR_BorderInfoData& lines, Axis axis, CJXQDFLR_IntRange span);

// Returns whether all lines but those at the edges of the picture were measured, and are at least that long.
bool AreLinesDrawn(const CJXQDFLR_BorderInfoData& lines, Axis axis, float least_length);

// Returns the two neighbouring positions that have the box between them.
std::optional<CJXQDFLR_IntRange> FindEnclosingPositions(std::vector<int> positions, Axis axis,
                                                        const PixelRect& box);
// Returns whether a line at most one pixel away from `position` covers the span without a break.
bool LineCoversSpan(const LineRuns& runs, int position, CJXQDFLR_IntRange span);
// Returns whether two positions are the same, or next to each other.
inline bool AreBeside(int a, int b) { return std::abs(a - b) <= 1; }
// Returns whether the pixel line lies within the range.
inline bool IsLineInside(CJXQDFLR_IntRange range, int position) { return range.ContainsValue(position); }

// ---- Boxes

// Returns whether no line divides the box.
bool IsSingleBox(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box);
// Returns whether every column line runs through every row, with at least two rows and two columns.
bool IsFullGrid(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box);
// Returns whether something upright is drawn in a box that no line divides.
bool HasLongVerticalRunInBox(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box);
// Returns whether a rule lies inside the box. With `only_long`, strokes that begin and end well inside don't
// count.
bool HasRuleInsideRect(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box, bool only_long);
// Returns whether the rules between rows, taken together, reach from side to side.
bool InnerRulesCoverWidth(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box);
// Removes the positions at which the outline of the box itself is drawn.
void RemoveEdgeLinesSpanningRect(const CJXQDFLR_BorderInfoData& lines, Axis axis, const PixelRect& box,
                                 std::vector<int>& positions);
// Returns where the rules of a row break off beside its content: up to two columns of pixels.
std::vector<int> FindRuleBreakAroundRect(const CJXQDFLR_BorderInfoData& lines, const PixelRect& cell,
                                         const CJXQDFLR_Rect& content);

// ---- Places on the page

// Returns the drawn line that runs through a box on the page. With `restriction`, only lines that reach into
// that stretch of pixels count.
std::optional<int> FindLineInPageRect(const CJXQDFLR_BorderInfoData& lines, Axis axis,
                                      const CJXQDFLR_Rect& box,
                                      std::optional<CJXQDFLR_IntRange> restriction = std::nullopt);
// Returns whether a rule lies between two lines of a cell's text, and doesn't merely end beside its columns.
bool HasRuleInTextGap(const CJXQDFLR_BorderInfoData& lines, const PixelRect& cell,
                      const CJXQDFLR_RangeList& text_rows);
// Returns whether a line over `span` may get this place on the page: neither it nor its neighbours know
// better.
bool IsLineCoordinateConsistent(const CJXQDFLR_BorderInfoData& lines, Axis axis, CJXQDFLR_IntRange span,
                                int position, float page_position);
// Returns whether a row of pixels lies between lines of text, with some room.
bool IsRowInWideGap(const CJXQDFLR_BorderInfoData& lines, const CJXQDFLR_RangeList& text_rows, int row);

}  // namespace layout
