#pragma once

#include <memory>

#include "editors/clipboard/rich_paste.h"
#include "editors/section_merge/layout_records.h"
#include "editors/table/table_editor.h"

namespace editors {

// Converts an HTML table that has its layout into the model of the table editor, with its upper left corner
// at `corner`.
MergeSectionRecord BuildTableModel(const HtmlTable& table, CJXQ_PointF corner);

// Adds an HTML table with its text to the page. Returns null if that is not possible there.
std::shared_ptr<CJXQPDF_TableEditHandle> PasteTable(CJXQPDF_TableEditor& editor, CPDFSDK_ViewPage& page,
                                                    HtmlTable table, CJXQ_PointF corner, CPWL_FontMap& fonts,
                                                    Undoable undoable);

}  // namespace editors
