#pragma once

// Cuts lines that are contents into entries, and these into items.

#include "layout/paragraph/contents/contents_recognizer.h"

namespace layout {

// Who asks: the range may hold entries only, or lines between entries that are known.
enum class ContentsRange : uint8_t { kFound, kOneLineBetween, kTwoLinesBetween };

// Returns null when the lines are no entries, or begin at several indent levels.
RecordRef BuildContentsRecord(const RangeFacts& range, float unit, ContentsRange kind,
                              CJXQDFLR_TBPTOCRecognizer& creator);

}  // namespace layout
