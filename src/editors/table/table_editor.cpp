/*
 * Sets up the table editor with its operators, and finds the table or the text editor that belongs
 * to a handle. The lookups give null where nothing fits, so callers must test the result.
 */
#include "editors/table/table_editor.h"

#include "editors/manager/edit_manager.h"
#include "editors/table/cells/border_commands.h"
#include "editors/table/cells/cell_background.h"
#include "editors/table/cells/cell_format.h"
#include "editors/table/cells/merge_cells.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/texts/calculate_cells.h"
#include "editors/text/text_editor.h"

CJXQPDF_TableEditor::CJXQPDF_TableEditor(CPDFDoc_Environment& environment, CJXQPDF_EditManager* manager)
    : IJXQPDF_EditorBase(environment, manager),
      background_(std::make_unique<CJXQPDF_TableCellBackgroundOperator>(*this)),
      borders_(std::make_unique<CJXQPDF_TableBorderOperator>(*this)),
      format_(std::make_unique<CJXQPDF_TableCellFormatOperator>(*this)),
      merging_(std::make_unique<CJXQPDF_TableCellMergeOperator>(*this)),
      calculation_(std::make_unique<CJXQPDF_TableCellCalcOperator>(*this)),
      lines_(std::make_unique<TableOperationContext>(*this)) {}

// Defined here because the header only declares the operator classes, and deleting them needs
// their full types.
CJXQPDF_TableEditor::~CJXQPDF_TableEditor() = default;

CJXQPDF_TableEditHandle* CJXQPDF_TableEditor::AsTableHandle(Handle* handle) {
  return handle && handle->IsValid() ? dynamic_cast<Table*>(handle) : nullptr;
}

CJXQPDF_TableEditHandle* CJXQPDF_TableEditor::TableOf(Handle* handle) {
  Table* const table = AsTableHandle(handle);
  // A null handle ends here with null, before its owner is asked for. Anything else that is no
  // valid table is looked up through its owner.
  return table || !handle ? table : AsTableHandle(handle->GetOwner());
}

CJXQPDF_TextEditor* CJXQPDF_TableEditor::GetTextEditor(const Handle* text) const {
  // Without a text handle, the editor of ordinary text is meant.
  const editors::Kind kind = text && text->IsTextHandle() ? text->kind : editors::Kind::Text;
  return GetManager() ? dynamic_cast<CJXQPDF_TextEditor*>(GetManager()->GetEditorByKind(kind)) : nullptr;
}
