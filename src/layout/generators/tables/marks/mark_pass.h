#pragma once

// Which strokes of a region are rulings? Its first picture goes by their size. These stages mend that both
// ways: a ruling may be drawn as a thin fill or as a chain of dots, and an underline or an arrow is none.

#include "layout/generators/tables/region_queries.h"

namespace layout {

// All stages that the region's kind asks for, before its rulings are sought.
void CorrectMarks(TableRegion& region);

// ---- The stages, in their order

// Strips painted side by side, each in a slightly different shade.
void DemoteGradients(TableRegion& region);
// Bars too thick for a rule, which together make long thin lines.
void PromoteThinFillBars(TableRegion& region);
// Fills one pixel thick that make a line.
void PromoteHairlineChains(TableRegion& region);
// Shading behind a single blank, on a ground of the same colour: nobody sees it.
void DemoteUnseenStrips(TableRegion& region);
// Cells of colour with white lines between them: these are the rulings, and not the edges of the cells.
void SwapWhiteRuleMarks(TableRegion& region);
void DemoteUnderlineHairlines(TableRegion& region, TextDecoration decoration);
void DemoteStrikeThroughHairlines(TableRegion& region);
// Small squares with an answer beside them. Those of all rows line up, as rulings do.
void DemoteTickBoxes(TableRegion& region);
// Tags and bars with frames of their own, between two rules across the table. They touch nothing, and other
// texts of their row have no frame.
void DemoteFramesInRows(TableRegion& region);
// Rows of dashes count as rulings only where nothing better does. An edge that has come out on two lines of
// pixels by turns is put on one.
void ResolveTextDrawnRules(TableRegion& region);

// Serves only ruled tables: demotes shafts whose heads are drawn as triangles, and the boxes that they join.
void DemoteArrows(TableRegion& region);
// Merges a ruling whose pieces have come out on two neighbouring lines.
void MergeDoubledHairlines(TableRegion& region);
// Serves only half-ruled ones: pictures that are as thin as a rule, and strips of one picture.
void DemoteLineImages(TableRegion& region);

// ---- What they ask

// Returns whether the box is part of one line of pixels, which has marks nearly throughout and no mere text.
bool IsHairlineOnMarks(const KeyBitmap& bitmap, const PixelRect& box);

// Returns where a triangle points, if two of its sides are equal and the third runs along an axis.
std::optional<Side> ArrowheadDirection(const std::array<CJXQDFLR_Point, 3>& corners);

}  // namespace layout
