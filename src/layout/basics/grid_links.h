#pragma once

// A table as a net. Its nodes are the crossings of row and column lines, its links the stretches of border
// between neighbouring crossings.

#include <span>

#include "base/axis.h"

namespace layout {

// Takes out the links that can enclose no cell: borders that end inside the table, or turn a corner there.
// `links` has one entry a node, row by row: the link to the right (x) and the one down (y).
void PruneCellGridLinks(int rows, int columns, std::span<base::PerAxis<bool>> links);

}  // namespace layout
