#pragma once

// Converts text objects of a page into styled HTML text that has the same place in other programs.

#include <vector>

#include "editors/html_paste/html_items.h"
#include "pdf/text/merge/merge_records.h"

class CPWL_FontMap;
class CJXQPDF_Page;

namespace editors {

struct PageTextRun {
  HtmlRun run;
  CJXQ_FloatRect box;  // on the page
  float letter_spacing = 0;
};

// Returns one run for a text object with even spacing, else one for each character; none if it has no font.
// If other programs can't use the font, or its codes have no known characters, the text gets fonts from the
// map. It never becomes wider than it was.
std::vector<PageTextRun> TextRunsOf(const CJXQPDF_Page& page, const TextObjAttr& text, CPWL_FontMap& fonts);

}  // namespace editors
