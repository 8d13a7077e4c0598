#pragma once

// Exports a table as HTML and as plain text for the clipboard.

#include <string>

class CJXQPDF_EditHandle;
class CJXQPDF_TableEditor;

namespace editors {

// Returns the table in the clipboard's HTML format.
std::u16string GetTableCopyHtml(CJXQPDF_TableEditor& editor, CJXQPDF_EditHandle* table);
std::u16string GetCopyHtmlHead();
// Returns a "table" element. Empty if the handle is not one of a table.
std::u16string GetTableHtml(CJXQPDF_TableEditor& editor, CJXQPDF_EditHandle* table);
// Returns a line of text for each row, or with `selected_only` for each selected cell.
std::u16string GetTablePlainText(CJXQPDF_TableEditor& editor, CJXQPDF_EditHandle* table, bool selected_only);

}  // namespace editors
