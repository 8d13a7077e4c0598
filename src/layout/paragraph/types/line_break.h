#pragma once

#include "layout/paragraph/text_block_state.h"

namespace layout {

// What two neighbouring lines tell about the break between them.
struct LineBreak {
  // `index` is that of the lower line.
  LineBreak(const CJXQDFLR_TextBlockProcessorState& block, int index)
      : block(block),
        index(index),
        above(*block.lines[index - 1]),
        line(*block.lines[index]),
        room(above.end_indent),
        last(above.LastChar()),
        first(line.FirstChar()) {}

  const CJXQDFLR_TextBlockProcessorState& block;
  int index;
  const CJXQDFLR_StatisticLine& above;
  const CJXQDFLR_StatisticLine& line;
  float room;            // left free at the end of the line above
  char16_t last, first;  // the characters beside the break; 0 when there is no text

  float LengthAbove() const { return block.LengthOf(above); }
  float Length() const { return block.LengthOf(line); }
  bool HadRoomForNextWord() const { return above.HasRoomFor(line); }
  // Returns how much further in the lower line starts.
  float Indent() const { return line.start_indent - above.start_indent; }
  // Returns the length of the rule or box behind the text of a line, which is there to be filled in.
  float BlankBehind(const CJXQDFLR_StatisticLine& text) const;
};

}  // namespace layout
