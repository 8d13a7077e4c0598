#pragma once

// Rules that join two paragraphs at a break of columns, or keep them apart, before a trained model is asked.

#include "layout/processors/continuation/break_facts.h"

namespace layout {

using BreakFacts = CJXQDFLR_CrossPara_InPageFeatureData;

enum class MergeVerdict : uint8_t { kNone, kMerge, kApart };
// Returns the verdict of the first rule that has one.
MergeVerdict DecideBreak(const BreakFacts& facts);

}  // namespace layout
