#pragma once

#include <vector>

#include "pdf/text/merge/merge_records.h"

// Divides blocks whose text belongs to different layers. Who edits a block writes all of it anew, and what a
// hidden layer holds must not be shown then, nor the other way round.
void SplitBlocksByLayer(std::vector<TextBoxBlock>& blocks);
