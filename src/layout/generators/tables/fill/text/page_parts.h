#pragma once

// Lines of text in a frame that are no rows of a table.

#include <span>

#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

// Returns whether it is a table of contents: its lines end in dots, up to a common edge, or the first one
// says so.
bool IsTableOfContentsRegion(std::span<const TableGridBand> lines);

// Returns whether there are titles among text: centred, in clearly larger type, and set apart.
bool HasCentredLargeTextRows(std::span<const TableGridBand> lines);

}  // namespace layout
