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

// Rows between the same two brackets are one formula. Tall brackets of several pieces bring some of its rows
// into one line, which is as high as two of text and overlaps the line with the others.
inline bool EndsInsideMatrix(const RangeFacts& range) {
  constexpr float kTwoLines = 1.7f, kLeastOverlap = 0.2f;  // in heights of the first line
  const CJXQDFLR_TextBlockProcessorState& block = range.block;
  const auto height_of = [&](const auto& line) { return block.frame.Across(line.upright_box).Length(); };
  const float height = height_of(range.First());
  return range.lines.end < block.segment_lines.end && height_of(range.Last()) > kTwoLines * height &&
         -block.LineGapBefore(range.lines.end) > kLeastOverlap * height;
}

}  // namespace layout
