#pragma once

#include "layout/paragraph/types/range_facts.h"

namespace layout {

// Refuses ranges of lines that cannot be running text: with headings, list items, table rows, labels, or with
// a change of size, style or spacing.
class ParagraphGate {
 public:
  explicit ParagraphGate(const RangeFacts& range) : range_(range) {}

  // Judges the lines that `range` has been measured for.
  bool ParagraphRangeAcceptable();
  // Returns whether the last refusal holds for all longer ranges from the same line.
  bool GivesUp() const { return gives_up_; }

 private:
  bool HasLastingVeto();

  const RangeFacts& range_;
  // Lines against which no lasting veto has been found.
  CJXQDFLR_IntRange passed_;
  bool gives_up_ = false;
};

}  // namespace layout
