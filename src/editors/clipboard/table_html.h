#pragma once

// A recognised table as HTML in which each line stands where the page has it, and as the cells that pasted
// HTML gives.

#include "editors/html_paste/html_items.h"
#include "editors/section_merge/layout_records.h"

class CPWL_FontMap;
class CJXQPDF_Page;

struct LayoutTableHtml {
  std::u16string html;  // with the header that clipboards want
  HtmlTable table;
};

LayoutTableHtml ExportLayoutTable(const CJXQPDF_Page& page, CPWL_FontMap& fonts,
                                  const MergeSectionRecord& table);
