#pragma once

// Converts text objects of a page into styled HTML text that has the same place in other programs.

#include <vector>

#include "editors/html_paste/html_items.h"
#include "pdf/text/merge/merge_records.h"

class CJXQPDF_Page;
class IJXQ_Edit_FontMap;

namespace editors {

struct PageTextRun {
  HtmlRun run;         // its kerning is the space behind each character
  CJXQ_FloatRect box;  // on the page
};

// Both return one run for a text with even spacing, else one for each character.

// Takes the text as its own font gives it. Returns nothing for a text without a font.
std::vector<PageTextRun> ExtractTextRuns(const CJXQPDF_Page& page, const TextObjAttr& text);
// Puts the text into fonts of the map, and makes it no wider than it is. Returns nothing if they can't show
// it.
std::vector<PageTextRun> ExtractSubstitutedTextRuns(const CJXQPDF_Page& page, IJXQ_Edit_FontMap& fonts,
                                                    const TextObjAttr& text);
// Returns what serves other programs: the text in its own font, unless they can't use that.
std::vector<PageTextRun> TextRunsOf(const CJXQPDF_Page& page, IJXQ_Edit_FontMap& fonts,
                                    const TextObjAttr& text);

}  // namespace editors
