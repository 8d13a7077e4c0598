#pragma once

// Short lines in the cells of a table: do they go on in the next one?

#include "base/geometry.h"
#include "pdf/page/fwd.h"
#include "pdf/text/merge/merge_records.h"

namespace editors {

// Returns whether the lines fill a cell with rules at both sides: none leaves room for the next one's first
// word. `to_upright` leads from the page to the axes of the block.
bool WrapInCell(const TextBoxBlock& block, const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright);

}  // namespace editors
