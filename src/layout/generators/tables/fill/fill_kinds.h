#pragma once

// How the lines of each kind of table are completed: which part of the region is a table, where it comes
// apart, and which boxes are searched for rows and columns. The order of the passes is the design.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// Adds the edges of shaded rows and columns. Returns whether there are lines to work on.
bool AddShadedEdges(Fill& fill);
// The same for half-ruled tables, whose shaded columns may have rows of their own.
bool AddShadedEdgesOfHalfTable(Fill& fill);

// Both answer no when it turns out to be no table; and yes, without filling anything, when it is none that
// this stage knows. They are GenerateByKind of CJXQDFLR_TableBorderFillGenerator and
// CJXQDFLR_HalftableBorderFillGenerator, as the third is of CJXQDFLR_BorderlessFillGenerator.
bool GenerateRuledTable(Fill& fill);
bool GenerateHalfRuledTable(Fill& fill);
// Returns false without two lines each way; it is a table in any case.
bool GenerateBorderlessTable(Fill& fill);

}  // namespace layout
