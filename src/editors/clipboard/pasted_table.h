#pragma once

#include <memory>

#include "editors/clipboard/rich_paste.h"
#include "editors/section_merge/layout_records.h"
#include "editors/table/table_editor.h"

namespace editors {

// A table from HTML, laid out already, as the table editor takes it. Its upper left corner comes to the
// point.
MergeSectionRecord BuildTableModel(const HtmlTable& table, CJXQ_PointF corner);

// Lays the table out, puts it onto the page with its text, and records that. Null for a table that cannot
// stand there.
std::shared_ptr<CJXQPDF_TableEditHandle> PasteTable(CJXQPDF_TableEditor& editor, CPDFSDK_ViewPage& page,
                                                    HtmlTable table, CJXQ_PointF corner, CPWL_FontMap& fonts,
                                                    bool record);

}  // namespace editors
