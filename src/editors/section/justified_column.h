#pragma once

// What the other texts of a column tell about a block whose own lines are too few, or too even, to show that
// they are justified.

#include <optional>

#include "base/geometry.h"
#include "pdf/page/fwd.h"
#include "pdf/text/merge/merge_records.h"

namespace editors {

struct JustifiedColumn {
  float blank_width;  // in font sizes, where nobody has stretched it
};

// Returns nothing unless several other lines end at `edge` as well, with blanks that differ from line to
// line, and none runs further but for its punctuation. Where the block has stretched all its blanks, which
// are `unstretched` wide by their font, it is enough that several other lines have not: then nobody spaces
// all words so. It is 0 otherwise. `to_upright` leads from the page to the axes of the block. For text that
// runs to the right.
std::optional<JustifiedColumn> FindJustifiedColumn(const TextBoxBlock& block, float edge, float unstretched,
                                                   const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright);

}  // namespace editors
