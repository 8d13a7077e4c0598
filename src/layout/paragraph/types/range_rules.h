#pragma once

// What speaks for or against taking lines for something, as rows of rules.

#include "layout/framework/verdicts.h"
#include "layout/paragraph/types/line_break.h"
#include "layout/paragraph/types/range_facts.h"

namespace layout {

using BreakVeto = Rule<bool(const LineBreak&)>;
using RangeVeto = Rule<bool(const RangeFacts&)>;

// A question of the block as a condition, and as a veto.
template <bool (CJXQDFLR_TextBlockProcessorState::*Test)(CJXQDFLR_IntRange) const>
bool Holds(const RangeFacts& range) {
  return (range.block.*Test)(range.lines);
}
template <bool (CJXQDFLR_TextBlockProcessorState::*Test)(CJXQDFLR_IntRange) const>
bool Fails(const RangeFacts& range) {
  return !Holds<Test>(range);
}

inline bool HasOutlineLine(const RangeFacts& range) { return !range.block.NoOutlineLines(range.lines); }

}  // namespace layout
