#pragma once

#include "layout/paragraph/types/range_facts.h"

namespace layout {

// How the lines of a range are set, and how exactly they keep to it.
//
// Offsets are measured from the edges of the range: from where its outermost line starts, and ends.
struct ParagraphLayout {
  explicit ParagraphLayout(const RangeFacts& range);

  const RangeFacts& range;
  float mean_height;
  float min_start_indent = kNaN, min_end_indent = kNaN;
  float start_edge = kNaN, end_edge = kNaN;  // coordinates of the lines that have them

  // How the range may be aligned. More than one can be open.
  bool may_align_start = true, may_align_end = true, may_be_centred = true;

  float StartOffset(const CJXQDFLR_StatisticLine& line) const { return line.start_indent - min_start_indent; }
  float EndOffset(const CJXQDFLR_StatisticLine& line) const { return line.end_indent - min_end_indent; }

  // Returns what an offset may reach and still count as none. A quotation mark or a fullwidth bracket may
  // hang out.
  float Tolerance(const CJXQDFLR_StatisticLine& line) const {
    return line.starts_with_open_quote ? quote_tolerance : plain_tolerance;
  }
  // The same for lines after the first of a paragraph.
  float NextTolerance(const CJXQDFLR_StatisticLine& line) const {
    return line.starts_with_open_quote ? next_quote_tolerance : next_plain_tolerance;
  }

  float quote_tolerance, plain_tolerance, next_quote_tolerance, next_plain_tolerance;
};

// Closes the alignments that the lines contradict.
void AnalyseParagraphAlignment(ParagraphLayout& layout);

}  // namespace layout
