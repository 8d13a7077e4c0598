#pragma once

#include "layout/columnsplit/figures/covers/figure_record.h"

namespace layout::ColumnSplit {

// Notes what the figure interrupts, if anything.
void NoteBrokenColumns(const ColumnContext& context, FigureRecord& figure);

// Drops the figures that are painted over text: they hide it, and nothing stands on them.
void DropBlankUnderlays(const ColumnContext& context, std::vector<FigureRecord>& figures);

// Returns whether the figure is a frame around all that stands at its height, or one of the pieces that make
// up a drawing there.
bool EnclosesBlock(const ColumnContext& context, const FigureRecord& figure);

// Drops the figures that lie mostly over the rows of a table.
void DropTableRowFigures(const ColumnContext& context, std::vector<FigureRecord>& figures);

// Returns whether it is mostly made of drawings the size of characters, in a band that is a figure anyway.
bool IsPlainFigure(const ColumnContext& context, const FigureRecord& figure);

// Returns whether a gap is an ordinary one between the lines of a section, across which the text was written
// on.
bool IsCoverGapCandidate(const ColumnContext& context, const CJXQDFLR_FloatRange& gap);

}  // namespace layout::ColumnSplit
