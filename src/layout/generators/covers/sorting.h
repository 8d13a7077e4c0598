#pragma once

// Which graphics belong to the columns, and which lie across a gap between them?

#include "layout/generators/covers/bands.h"

namespace layout::covers {

// Small graphics of one kind that were drawn in a row with recognised characters: icons, signs. They become
// content, but no part of any column yet.
void AbsorbSmallGraphicRuns(CoverContext& context);

// Decides about those candidates that lie clearly in a column, in a line or across a gap. False when there is
// nothing to go by.
bool ClassifyGraphics(CoverContext& context);

// Decides about the others, one after the other: a cover is what would leave fewer gaps. False without
// columns.
bool SettleGraphicsByGapCount(CoverContext& context);

// Gives the covers what was drawn just before or after them and right beside them. Whether there was any.
bool AttachDrawingNeighbours(CoverContext& context);

// Returns whether the item stands in a line of text, beside content that it only partly overlaps.
bool IsInlineGraphic(const CoverItems& content, const CoverItem& item);

}  // namespace layout::covers
