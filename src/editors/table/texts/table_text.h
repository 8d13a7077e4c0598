#pragma once

// A table as clipboards take it. Usually it is a copy that lies on no page; see CreateEditHandle.

#include <string>

class CJXQPDF_EditHandle;
class CJXQPDF_TableEditor;

namespace editors {

// HTML with the header that clipboards want.
std::u16string GetTableCopyHtml(CJXQPDF_TableEditor& editor, CJXQPDF_EditHandle* table);
std::u16string GetCopyHtmlHead();
// A "table" element. Empty if the handle is none of a table.
std::u16string GetTableHtml(CJXQPDF_TableEditor& editor, CJXQPDF_EditHandle* table);
// A line for each row; of the selected cells, a line for each cell.
std::u16string GetTablePlainText(CJXQPDF_TableEditor& editor, CJXQPDF_EditHandle* table, bool selected_only);

}  // namespace editors
