#pragma once

// Lines and paragraphs as they are compared across a break of a page or a column: the tail, which ends before
// it, and the head, which begins behind it.

#include <vector>

#include "layout/elements/element_access.h"
#include "layout/framework/page_records.h"

namespace layout {

struct CJXQDFLR_ParaLine {
  explicit CJXQDFLR_ParaLine(CJXQDFLR_StructureElement& line);
  // The last line of a paragraph on an earlier page: its text is that of the whole paragraph.
  explicit CJXQDFLR_ParaLine(const JXQDFLR_CrossPageParagraph& summary);

  float MeanSize() const { return (font_start + font_end) / 2; }
  ReadingFrame Frame() const { return ReadingFrame(element->GetOrientation()); }
  float Length() const { return Frame().Along(box).Length(); }

  CJXQDFLR_StructureElement* element = nullptr;
  int key = -1;                                    // of the earlier page's paragraph
  StructureType type = StructureType::kParagraph;  // of what holds the line
  CJXQ_WideString text;
  CJXQDFLR_Rect box;
  CJXQDFLR_RangeList char_ranges;  // along the line

  // These hold at its first and at its last characters. NaN, 0 and kNoIndex where that is not known.
  float font_start = kNaN, font_end = kNaN;
  int first_weight = kNoIndex, last_weight = kNoIndex;
  Argb first_color = 0, last_color = 0;

  // Where its content begins and ends, and how far that lies inside its column.
  float line_start = kNaN, line_end = kNaN;
  float start_indent = kNaN, end_indent = kNaN;
  float ragged = 0;  // of a tail on an earlier page: how far the lines above it end inside the column
};

struct CJXQDFLR_ParaLineArray {
  // The array is without lines where the paragraph stands in no section.
  explicit CJXQDFLR_ParaLineArray(CJXQDFLR_StructureElement& paragraph);

  const CJXQDFLR_ParaLine* First() const { return lines.empty() ? nullptr : &lines.front(); }
  const CJXQDFLR_ParaLine* Last() const { return lines.empty() ? nullptr : &lines.back(); }

  CJXQDFLR_StructureElement& element;
  std::vector<CJXQDFLR_ParaLine> lines;
};

// ---- The key that the parts of one paragraph, or of one table, share: 0 or less stands for none

int GetCrossKey(const CJXQDFLR_StructureElement& element);
void SetCrossKey(CJXQDFLR_StructureElement& element, int key, int value = 0);

// ---- Parts of the above

// The texts of its spans in the order of the tree; without any, what its runs say, with a blank for each gap.
CJXQ_WideString TextOfLine(const CJXQDFLR_StructureElement& line);
CJXQDFLR_RangeList BuildLineCharRanges(const CJXQDFLR_StructureElement& line);
// The null box for a line in no section.
CJXQDFLR_Rect GetLineColumnRect(const CJXQDFLR_StructureElement& line);

// Returns how far the full lines of its section end before the column does; 0 in justified text.
float RaggednessAbove(const CJXQDFLR_ParaLine& line);

// Returns whether blocks of text stand in it: in a group, or directly on the page.
bool HoldsBlocks(const CJXQDFLR_StructureElement& element);
// The nearest section, the element itself included; null without one.
CJXQDFLR_StructureElement* SectionOf(const CJXQDFLR_StructureElement& element);
// The children that are lines.
StructureList ChildLines(const CJXQDFLR_StructureElement& element);

}  // namespace layout
