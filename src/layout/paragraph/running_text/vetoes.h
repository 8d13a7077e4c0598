#pragma once

// What speaks against taking lines for running text.
//
// A veto on a break looks at two neighbouring lines only, so it refuses all ranges that hold both. Vetoes on
// a range measure by its mean line height, or ask which line is the last: a longer range may pass.

#include "layout/framework/verdicts.h"
#include "layout/paragraph/types/line_break.h"
#include "layout/paragraph/types/range_facts.h"

namespace layout {

using BreakVeto = Rule<bool(const LineBreak&)>;
using RangeVeto = Rule<bool(const RangeFacts&)>;
using BreakInRangeVeto = Rule<bool(const LineBreak&, const RangeFacts&)>;

// ---- On a break

bool IsRefusedByLabels(const LineBreak& b);       // the lower line begins a list item or a section
bool IsRefusedByLineEnds(const LineBreak& b);     // dialogues, captions, forms, choices, typed tables
bool IsHeadingAboveText(const LineBreak& first);  // only of the first two lines
// Whether the line ends with the leader of a table of contents.
bool IsContentsEntry(const CJXQDFLR_TextBlockProcessorState& block, const CJXQDFLR_StatisticLine& line);
// Whether the gaps within the lines are none of a table. In the lite edition the line below the range counts
// too, unless the range is long.
bool ParagraphNoTabBreak(const CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines);

// ---- On a range of two lines or more

bool IsRefusedBySizes(const RangeFacts& range);
bool IsRefusedByShape(const RangeFacts& range);         // lines that look alike, or stand apart
bool IsRefusedByContinuation(const RangeFacts& range);  // the text does not go on from line to line
bool IsRefusedBySpacing(const RangeFacts& range);       // within the range, and to the lines around it
bool IsRefusedAsPair(const RangeFacts& range);          // two lines, and no more

template <class Vetoes>
bool AnyBreakRefused(const RangeFacts& range, const Vetoes& vetoes) {
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    if (AnyOf(*range.block.context, vetoes, LineBreak(range.block, i), range)) return true;
  }
  return false;
}

}  // namespace layout
