#pragma once

#include <vector>

#include "pdf/text/merge/merge_records.h"

// Divides blocks whose text belongs to different layers, or of which the page covers a part. Who edits a
// block writes all of it anew, and what was hidden must not be shown then, nor the other way round. Covered
// text comes last.
void SplitBlocksByLayer(const CJXQPDF_PageObjects& page, std::vector<TextBoxBlock>& blocks);
