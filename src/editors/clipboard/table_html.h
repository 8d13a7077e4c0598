#pragma once

// Exports a recognised table: as HTML in which each line of text has its place as on the page, and as the
// structure that pasted HTML is converted into.

#include "editors/html_paste/html_items.h"
#include "editors/section_merge/layout_records.h"

class CPWL_FontMap;
class CJXQPDF_Page;

struct LayoutTableHtml {
  std::u16string html;  // with the clipboard's header
  HtmlTable table;
};

LayoutTableHtml ExportLayoutTable(const CJXQPDF_Page& page, CPWL_FontMap& fonts,
                                  const MergeSectionRecord& table);
