#pragma once

// Exports a recognised table: as HTML in which each line of text has its place as on the page, and as the
// structure that pasted HTML is read into.

#include "editors/html_paste/html_items.h"
#include "editors/section_merge/layout_records.h"

class CJXQPDF_Page;
class IJXQ_Edit_FontMap;

struct LayoutTableHtml {
  std::u16string html;  // with the clipboard's header
  HtmlTable table;      // turned upright
};

// `page` is the table's own. The fonts are for text whose own font serves no other program.
LayoutTableHtml ExportLayoutTable(const CJXQPDF_Page& page, IJXQ_Edit_FontMap& fonts,
                                  const MergeSectionRecord& table);
