#pragma once

// Underlines, lines through text and grounds behind it: what new ones have from those of the page.

#include <span>
#include <vector>

#include "editors/section/section_edit.h"

namespace editors {

// A line or ground that the page had with its words, at the place where these stand now.
struct PageMark {
  pdf::Decoration kind;
  CJXQ_FloatRect rect;
  CJXQ_FloatRect line;  // of the text
  float baseline = 0;
  float font_size = 0;  // 0 if no word of it is left
};

std::vector<PageMark> FindPageMarks(const CJXQPDF_PageSectionEdit& section,
                                    std::span<const CJXQPVT_Word> words);

// One rectangle around the marks of a run's words; empty if they are not marked so. A line that the page had
// keeps its height and thickness, and new ones look like those of the same text.
CJXQ_FloatRect MarkOf(std::span<const PageMark> page_marks, std::span<const CJXQPVT_Word> run,
                      pdf::Decoration kind, uint32_t style, CJXQ_FloatRect (*rect_of)(const CJXQPVT_Word&));

}  // namespace editors
