#pragma once

// Does a line go on in another one behind the break?

#include "layout/processors/continuation/para_line.h"

namespace layout {

// Judges by font, indents and punctuation: from -0.1 to 0.8.
float TailHeadLineScore(const CJXQDFLR_ParaLine& tail, const CJXQDFLR_ParaLine& head);

// Judges whole paragraphs of one page: -1 without lines. A score below the threshold is not looked at
// closely.
float ScoreInPage(const CJXQDFLR_ParaLineArray& tail, const CJXQDFLR_ParaLineArray& head, float threshold);

// Judges from page to page: -1 where the two can't be one paragraph.
float ScoreAcrossPages(const CJXQDFLR_ParaLine& tail, const CJXQDFLR_ParaLineArray& head);

}  // namespace layout
