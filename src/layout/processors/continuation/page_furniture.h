#pragma once

// What at the edges of a page is no running text, and how the page is laid out.

#include "layout/basics/range_queries.h"
#include "layout/processors/continuation/para_line.h"

namespace layout {

// Returns whether it is a landscape page that shows two pages side by side.
bool IsTwoPageSpread(const CJXQDFLR_StructureElement& root, const CJXQDFLR_Rect& page);

bool IsSectBesideRule(const CJXQDFLR_StructureElement& section);  // a running head, or notes under a rule
bool IsMidDivSect(const CJXQDFLR_StructureElement& section);
bool IsOverBackgroundFigure(const CJXQDFLR_StructureElement& element);
bool IsDecorationOnlySect(const CJXQDFLR_StructureElement& section);
bool IsFigureCaptionBlock(const CJXQDFLR_StructureElement& element);
// Returns whether it stands in one of two columns that were found as a table of one row.
bool IsInTwoCellColumnTable(const CJXQDFLR_StructureElement& section);

// Looks right above or below it.
bool HasAdjacentTableOrFigure(const CJXQDFLR_StructureElement& section, Beside side);

}  // namespace layout
