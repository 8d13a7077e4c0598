#pragma once

#include <optional>

#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"
#include "layout/elements/fwd.h"

namespace layout::ColumnSplit {

// Characters set one below the other, in a region of lines.
struct StackedText {
  CJXQDFLR_RangeList down;    // what the stacks cover of the page's height
  CJXQDFLR_RangeList across;  // and of its width, without their margins
  int stacked_chars = 0;
  int char_count = 0;

  float Share() const { return static_cast<float>(stacked_chars) / char_count; }
};
// Returns false for text of long words. Words lie in lines: of their characters only the first and the last
// can have another above or below.
bool MayHoldStacks(const ColumnContext& context, ElementSpan elements);
// Returns nothing unless most of the characters stand in narrow stacks.
std::optional<StackedText> CollectStackedGlyphRuns(const ColumnContext& context, ElementSpan elements);

}  // namespace layout::ColumnSplit
