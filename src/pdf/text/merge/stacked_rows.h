#pragma once

#include <vector>

#include "pdf/text/merge/merge_records.h"

namespace pdf {

// A label beside two rows of words, or a tall sign, shares some height with both and brings them into one
// row. Returns the rows from top to bottom; the label stays in the first.
std::vector<TextGroup> PartStackedRows(TextGroup row);

}  // namespace pdf
