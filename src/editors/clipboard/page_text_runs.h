#pragma once

// The text objects of a page, as styled text that other programs can set at the same place.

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

// The whole text if its characters stand evenly, else one run for each. Empty without a font. Where other
// programs cannot use the font, or its codes say nothing about their characters, the text gets fonts of the
// map that have its characters; it never gets wider by that.
std::vector<PageTextRun> TextRunsOf(const CJXQPDF_Page& page, const TextObjAttr& text, CPWL_FontMap& fonts);

}  // namespace editors
