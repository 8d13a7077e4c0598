#pragma once

// A column's profile should have one band for each line of text. Where part of a line is raised or lowered it
// has more: a fraction, reading aids above Chinese characters, "x²". Here these bands are joined.

#include <unordered_map>

#include "layout/columnsplit/context/column_block.h"
#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

void CloseInLineBandGaps(const ColumnContext& context, ColumnBlock& column);
// Joins bands of two lines that go on beyond the column, where another column has them as one.
void JoinContinuedLineBands(const ColumnContext& context, ColumnBlock& column);

// Returns whether the last band is a line of text and those above it hold its reading aids. `bands` go down
// the page.
bool IsRubyBandGroup(const ColumnContext& context, ElementSpan elements, const CJXQDFLR_RangeList& bands);

// Returns whether the bands are a line with small pieces above or below it, such as digits and punctuation.
bool AreLineWithSmallPieces(const ColumnContext& context, ElementSpan elements,
                            const CJXQDFLR_RangeList& bands);

// The line that holds a gap inside it; null when the gap lies between lines.
const ColumnTextLine* LineAround(const ColumnContext& context, const CJXQDFLR_FloatRange& gap);

// The elements of a block by the lines that they meet.
class ElementsByLine {
 public:
  ElementsByLine(const ColumnContext& context, ElementSpan elements);

  ElementSpan Of(const ColumnTextLine& line) const {
    const auto found = elements_.find(line.index);
    return found == elements_.end() ? ElementSpan() : found->second;
  }

 private:
  std::unordered_map<int, ElementList> elements_;
};

}  // namespace layout::ColumnSplit
