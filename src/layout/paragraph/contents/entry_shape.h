#pragma once

// Have one to three lines the shape of one entry of a table of contents?

#include "layout/paragraph/types/range_facts.h"

namespace layout {

inline constexpr int kMaxLinesOfEntry = 3;

// The smallest line height, by which all further tests measure; nothing for other lines.
std::optional<float> EntryShapeTest(const RangeFacts& range);

// Returns whether a title with its number is followed by the leader, on a line of its own.
bool IsSplitPageReference(const CJXQDFLR_StatisticLine& first, const CJXQDFLR_StatisticLine& second);
// Returns whether a title goes on for a line or two before its number comes. `height` is the smallest line
// height.
bool IsWrappedEntry(const CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines, float height);

}  // namespace layout
