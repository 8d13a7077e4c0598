#pragma once

// The table that is drawn around a text on its page.

#include <optional>

#include "editors/section/drawn_table.h"
#include "editors/section/fwd.h"

namespace editors {

// Ornaments that touch the frame of a page don't make a table of it, which would have to grow.
bool IsFrameOfPage(const CJXQ_FloatRect& cell, const CJXQ_FloatRect& page);

// Returns the table that a text stands in, or nothing.
std::optional<DrawnTable> FindTableAround(const Surroundings& around);
// Returns the table whose row has to grow with the text, or the frame or ground of a note, or nothing.
std::optional<DrawnTable> FindGrowingTable(const Surroundings& around);

}  // namespace editors
