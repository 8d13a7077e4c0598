#pragma once

#include "layout/paragraph/types/range_facts.h"

namespace layout {

// Does a range of lines read like entries of a table of contents, judged by the lines around it: numbers of
// pages, leaders, a narrow last column?
class ContentsBlockTest {
 public:
  explicit ContentsBlockTest(const CJXQDFLR_TextBlockProcessorState& block) : block_(block) {}

  // `height` is what EntryShapeTest has answered.
  bool operator()(const RangeFacts& range, float height);

 private:
  // Returns whether many lines have labels, and there are no leaders.
  bool IsReferenceList();
  // Returns whether lines without leaders end in numbers that can't be those of pages.
  bool IsColumnOfFigures();
  bool IsInRegion(const RangeFacts& range);

  const CJXQDFLR_TextBlockProcessorState& block_;
  std::optional<bool> is_reference_list_, is_column_of_figures_;
};

}  // namespace layout
