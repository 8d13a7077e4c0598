#pragma once

#include "layout/paragraph/running_text/paragraph_layout.h"
#include "layout/paragraph/running_text/paragraph_recognizer.h"

namespace layout {

using ParagraphRecordRef = CJXQDFLR_RefCountRef<CJXQDFLR_TBPParagraphRecord>;

// The best way to cut the range into paragraphs, scored; null when no way holds.
ParagraphRecordRef BuildParagraphCandidates(const ParagraphLayout& layout, CJXQDFLR_TBPSubProcessor& creator);

}  // namespace layout
