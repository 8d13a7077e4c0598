#pragma once

// What makes a line or a block likely, or unlikely, to be what a bookmark leads to.

#include "base/wide_string.h"
#include "layout/elements/fwd.h"

namespace layout {

struct StyleSummary {
  bool bold = false;    // all of its text
  float font_size = 0;  // the mean over its length
  CJXQ_WideString text;
};
StyleSummary ElementStyleSummary(const CJXQDFLR_StructureElement& element, bool collect_text = true);

// Returns whether it lies within a header, a footer or a watermark.
bool IsInPageDecoration(const CJXQDFLR_StructureElement& element);

// The text blocks, tables and figures at or below the element, but for decorations and artifacts.
StructureList CollectBlockElements(CJXQDFLR_StructureElement& element);

// Returns whether it is the last line of a page, low on it and after a full line: the running text before a
// heading that only comes on the next page.
bool IsTrailingLineAtPageBottom(const CJXQDFLR_StructureElement& line);

}  // namespace layout
