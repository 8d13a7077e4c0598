#pragma once

// Missing columns. Rules that know a layout claim a strip; else the gaps in its text propose separators, its
// rows vote, and what is left is committed. A rule that claims answers yes, and the strip is settled.
//
// A rule without a file of its own stands in columns/unwritten_rules.cpp and stays silent: write the file,
// and take the rule out there.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// ---- The search

// Finds the columns of a part of the table, strip by strip. Also known as DispatchRegion, FillRegion.
void DetectColumnSeparators(Fill& fill, const Area& part);
// Looks once more right of the first column, when its lines divide otherwise. Also known as RefineNewColumns,
// RedispatchFirstColumn.
void SplitFirstColumn(Fill& fill, const Area& table);

// ---- What a strip without inner lines may be, in the order in which they are asked

// Every row leaves the same gap: in a tall column, and in the leftmost one.
bool SplitTallColumnAtSharedGap(Fill& fill, const Area& strip);
bool SplitLeftColumnAtSharedGap(Fill& fill, const Area& strip);
// Group titles above column titles, with a line between them or without.
bool SplitBelowSubdividedHeader(Fill& fill, const Area& strip);
bool SplitSpanningHeaderLine(Fill& fill, const Area& strip);
// "12a  Bolt, galvanised" is one column.
bool IsNumberedItemStrip(Fill& fill, const Area& strip);
// Whether its lines leave gaps at all.
bool StripNeedsColumnSplit(Fill& fill, const Area& strip);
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
  CJXQDFLR_Rect header_cell;
  const CJXQDFLR_RangeList &all, &header, &body;
  float character_width;
  bool has_ruled_header = false;
};
// The places of separators, from the gaps that header and body share.
std::vector<float> ProposeHeaderSeparators(Fill& fill, const HeaderGaps& gaps);

// A cell of the part has a gap that runs through all its lines, along the axis of the missing line.
bool HasSplittableCell(Fill& fill, const Area& part, Axis axis, bool is_top_level = true);

}  // namespace layout
