#pragma once

#include <vector>

#include "pdf/text/merge/merge_records.h"

namespace pdf {

// Cuts lines that run across columns. A narrow gutter is no wider than a line is high, but the lines above
// and below have it at the same place, with running text on both sides.
std::vector<TextGroup> CutAtGutters(std::vector<TextGroup> lines);

}  // namespace pdf
