#pragma once

// Which single lines are entries of a table of contents? Only lines of the current segment count as
// neighbours.

#include "layout/paragraph/text_block_state.h"

namespace layout {

// Returns whether it ends with the number of a page.
inline bool HasPageReference(const CJXQDFLR_StatisticLine& line) {
  return line.is_contents_entry || line.is_known_contents_entry;
}
// Returns whether it has a leader, as contents do and forms don't.
inline bool IsLeaderLine(const CJXQDFLR_TextBlockProcessorState& block, const CJXQDFLR_StatisticLine& line) {
  return line.has_leader && !block.is_form_instructions;
}

// Returns whether an entry ends with this line.
bool IsEntryLine(const CJXQDFLR_TextBlockProcessorState& block, int index);
// The same for a line without a number between entries that have one.
bool IsLooseEntryLine(const CJXQDFLR_TextBlockProcessorState& block, int index);
// Returns whether the lines around it look like contents.
bool IsContentsRegionLine(const CJXQDFLR_TextBlockProcessorState& block, int index);
// Returns whether the line, alone or with its neighbours, ends in a column as narrow as one of page numbers.
bool HasTrailingNumberColumn(const CJXQDFLR_TextBlockProcessorState& block, int index);
// The same for columns that are known; `size` is that of the text.
bool NarrowLastColumn(const CJXQDFLR_RangeList& columns, float size);

}  // namespace layout
