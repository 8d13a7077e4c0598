#pragma once

// Can these lines be a list? The first of them has a label, or is an entry of a bibliography.

#include <span>

#include "layout/paragraph/types/range_rules.h"

namespace layout {

// Returns whether the lines are the entries of a bibliography, which are known beforehand.
bool IsPresetListRange(std::span<const CJXQDFLR_IntRange> ranges, CJXQDFLR_IntRange lines);

// Returns whether something refuses all longer ranges from the same line, too.
bool HasLastingListVeto(const RangeFacts& range);
// Serves lines that have passed the lasting vetoes.
bool IsListRange(const RangeFacts& range);

// ---- What it asks about several lines

// Returns whether neighbouring lines are of one kind: no heading with its text, no sentence with what does
// not belong to it.
bool ListLinesConsistent(const RangeFacts& range);
// Returns whether each label begins an item, and is no number at the head of a line of running text. `unit`
// is the smallest line height.
bool ListItemStartsPlausible(const RangeFacts& range, float unit);

// Whether a line counts on from an item above it, and what stands between them lies further in: "2." below
// "1." and its bullets. Then it belongs to no item of theirs, however full their last line is.
bool IsNextItemFurtherOut(const CJXQDFLR_TextBlockProcessorState& block, int index);

}  // namespace layout
