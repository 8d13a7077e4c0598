#pragma once

// What is measured where a paragraph may go on from one column to the next.

#include <array>
#include <optional>

#include "layout/processors/continuation/para_line.h"

class CJXQPDF_Font;

namespace layout {

// The line at the break and its paragraph. Both sides are measured alike: "next" is the other line nearest to
// the break.
struct BreakSide {
  const CJXQDFLR_ParaLineArray* paragraph;
  const CJXQDFLR_ParaLine* line;
  float size;  // that most of the text in the two lines has

  float in_paragraph;          // the tail's end, or the head's start, in the paragraph's box
  float next_start, next_end;  // how far the next line begins and ends from the line; 0 without one
  float length, paragraph_width, column_width;
  int first_weight, last_weight;
  Argb first_color, last_color;
  char16_t last_character;  // of the paragraph
  bool ends_paragraph;
  bool is_list_like;  // the section has mostly paragraphs of one line

  bool IsOneLine() const { return paragraph->lines.size() == 1; }
};

struct CJXQDFLR_CrossPara_InPageFeatureData {
  static constexpr size_t kFeatureCount = 45;

  // Returns nothing without text on both sides. `texts` are the indices of the page's text objects.
  static std::optional<CJXQDFLR_CrossPara_InPageFeatureData> Of(const CJXQDFLR_ParaLineArray& tail,
                                                                const CJXQDFLR_ParaLineArray& head,
                                                                const CJXQDFLR_IntRangeSet& texts);

  bool IsSameStyleBreak() const;
  float ColumnWidthDifference() const { return std::fabs(tail.column_width - head.column_width); }
  // Returns what a trained model takes.
  std::array<float, kFeatureCount> GetFeatureVector() const;

  BreakSide tail, head;
  bool is_linked;  // no other text was painted in between
  bool ends_open;
  bool bracket_open;
  bool edge_class_match, dominant_class_match;  // of the characters at the break, and of most
  bool edge_script_match, dominant_script_match;
  bool same_edge_font;
};

}  // namespace layout
