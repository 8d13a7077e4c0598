#pragma once

// Missing columns. Rules that know a layout claim a strip; else the gaps in its text propose separators, its
// rows vote, and what is left is committed. A rule that claims answers yes, and the strip is settled.
// The rules stand in columns/.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// ---- The search

// Finds the columns of a part of the table, strip by strip.
void DetectColumnSeparators(Fill& fill, const Area& part);
// Looks once more right of the first column, when its lines divide otherwise.
void SplitFirstColumn(Fill& fill, const Area& table);

// ---- What a strip without inner lines may be, in the order in which they are asked

// Every row leaves the same gap: in a tall column, and in the leftmost one.
bool SplitTallColumnAtSharedGap(Fill& fill, const Area& strip);
bool SplitLeftColumnAtSharedGap(Fill& fill, const Area& strip);
// Rules set titles of groups apart, and all rows between them leave the same gap.
bool SplitBetweenTitlesOfGroups(Fill& fill, const Area& strip);
// Group titles above column titles, with a line between them or without.
// `part` is the part of the table that the strip was cut from.
bool SplitBelowSubdividedHeader(Fill& fill, const Area& strip, const Area& part);
bool SplitSpanningHeaderLine(Fill& fill, const Area& strip);
// "12a  Bolt, galvanised" is one column.
bool SettleNumberedItems(Fill& fill, const Area& strip);
// So is a list whose items begin with bullets.
bool SettleBulletedItems(Fill& fill, const Area& strip);
// Returns whether its lines leave gaps at all.
bool StripNeedsColumnSplit(const Fill& fill, const Area& strip);
// None of these: every gap is a proposal.
void SplitStripColumns(Fill& fill, const Area& strip);
// A part that no column line divides: a list is one column, "Name:  Miller" two.
bool ResolveUnruledStrip(Fill& fill, const Area& part);

// ---- Headers

// What the line below a header, or in it, says about its cells: the columns of pixels that each spans.
struct HeaderCells {
  std::vector<CJXQDFLR_IntRange> columns;
  int line = -1;  // the row of pixels in which they are drawn
};
// With `bridge`, the breaks of the line count as cells too. Nothing when no line divides the header.
std::optional<HeaderCells> BuildHeaderCellList(Fill& fill, const Area& header, bool bridge);

// What is known of the lines and gaps of a strip with a header band.
struct HeaderGaps {
  const TextRows& rows;
  CJXQDFLR_Rect header_box;
  CJXQDFLR_RangeList& all;  // of header and body; only gaps beside the titles stay open
  const CJXQDFLR_RangeList &header, &body;
  float character_width;
};
// The places of separators, from the gaps that header and body share.
std::vector<float> ProposeHeaderSeparators(const Fill& fill, const HeaderGaps& gaps);

// Remembers that the text of the cell has a row of its own, and returns the content without it. All
// stays when it overlaps another such cell of the same columns.
RowContent RecordLineCut(Fill& fill, const Area& cell);

// Whether a cell of the part has a gap that runs through all its lines. `axis` is that of the missing lines:
//
//   kColumnLines, row by row       kRowLines, column by column
//   | Bolt     12 |                | Bolt |  12 |
//   +-------------+                |      |     |
//   | Nut       7 |                | Nut  |   7 |
bool HasSplittableCell(const Fill& fill, const Area& part, Axis axis, bool is_top_level = true);

}  // namespace layout
