#pragma once

#include "layout/generators/cascade.h"

namespace layout {

// A table whose rows are told apart by shading every second one. It may begin with white titles and end with
// a white row:
//
//   Item      Price    Stock
//   ░Bolt░░░░░░12.5░░░░░340░
//   Nut        12.7     344
//   ░Washer░░░░12.9░░░░░348░
//
// Or a table of which only the titles are shaded, with nothing else drawn but a rule at its foot.
//
// Returns its box on the page, or nothing. The shading is measured as it was painted: in the section's
// picture a stripe is hardly higher than a pixel.
std::optional<CJXQDFLR_Rect> FindStripedTable(ElementSpan elements);

// Returns whether such a table is all that the section holds.
bool IsStripedTable(const Attempt& attempt);

// Returns whether the section is a table whose shaded titles stand above rules, or above a grid that begins
// below them, with a rule at its foot.
bool IsGridBelowShadedHead(const Attempt& attempt);

// Returns whether the section is a full grid of shaded cells, with white between them or without:
//
//   ░Item░░ ░Price░ ░Stock░
//   ░Bolt░░ ░12.5░░ ░340░░░
//   ░Nut░░░ ░12.7░░ ░344░░░
bool IsGridOfShadedCells(const Attempt& attempt);

// Cuts a section above and below such a table.
namespace StripedTableCut {
bool Run(Attempt& attempt);
}  // namespace StripedTableCut

}  // namespace layout
