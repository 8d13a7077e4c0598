#pragma once

#include <vector>

#include "pdf/text/merge/merge_records.h"

namespace pdf {

// Single lines don't tell how they are aligned, their column does: numbers that end at one place are set to
// the right, and the head of a centred column is centred.
void AlignColumns(std::vector<TextBoxBlock>& blocks);

}  // namespace pdf
