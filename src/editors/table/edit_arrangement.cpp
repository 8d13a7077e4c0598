// Begins and ends the editing of tables. An unchanged table, or one whose changes were all undone, keeps the
// rulings and fills of the page. TableChange replaces them.

#include <cmath>

#include "editors/manager/edit_manager.h"
#include "editors/table/table_editor.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/form_host.h"
#include "pdf/sdk/page_view.h"

namespace flag = editors::handle_flag;

bool CJXQPDF_TableEditor::CheckPageIsUpright(const CPDFSDK_ViewPage* page, bool notify) const {
  if (!page) return false;
  if (editors::IsNearZero(static_cast<float>(page->PageViewGetRotationDegrees()))) return true;
  if (notify) GetEnvironment().GetHost().HostNotifyUnsupported(pdf::UnsupportedEdit::TableOnTurnedPage);
  return false;
}

bool CJXQPDF_TableEditor::SelectHandle(Handle* handle, bool notify) {
  Table* const table = AsTableHandle(handle);
  if (!table || !CheckPageIsUpright(table->page, notify)) return false;
  ClearFlagBits(table->flags, flag::kWrittenBack);
  return true;
}

bool CJXQPDF_TableEditor::BeginTrack(Handle* handle) {
  Table* const table = AsTableHandle(handle);
  if (!table || !GetManager()) return false;
  if (!table->Has(flag::kWrittenBack)) return true;
  {
    const editors::NoRefresh no_refresh(*this);
    table->ForEachCell([&](const TableCellPtr& cell) {
      for (const auto& content : cell->GetContents()) {
        IJXQPDF_EditorBase* const editor = GetManager()->GetEditorOf(content.get());
        if (content->Has(flag::kNewText) || !editor || !editor->BeginTrack(content.get())) continue;
        editor->SetEditing(content.get(), false);
      }
    });
  }
  InvalidateArea(table->page, table->GetObjectRect());
  ClearFlagBits(table->flags, flag::kWrittenBack);
  return true;
}

bool CJXQPDF_TableEditor::DeselectHandle(Handle* handle, bool /*flag*/) {
  Table* const table = AsTableHandle(handle);
  if (!table || !GetManager()) return false;
  if (table->Has(flag::kWrittenBack)) return true;
  ClearFlagBits(table->flags, flag::kActive);
  {
    const editors::NoRefresh no_refresh(*this);
    table->ForEachCell([&](const TableCellPtr& cell) {
      for (const auto& content : cell->GetContents()) {
        if (IJXQPDF_EditorBase* const editor = GetManager()->GetEditorOf(content.get()))
          editor->DeselectHandle(content.get(), true);
      }
    });
  }
  InvalidateArea(table->page, table->GetObjectRect());
  SetEditDirtyFlags(*table, flag::kWrittenBack);
  return true;
}

bool CJXQPDF_TableEditor::ApplyEdits(Handle* handle) { return CommitHandle(handle); }

bool CJXQPDF_TableEditor::CommitHandle(Handle* handle) {
  Table* const table = AsTableHandle(handle);
  if (!table) return false;
  DeselectHandle(handle, true);
  // The rulings and fills of the editor belong to the page from now on.
  if (table->IsModified()) table->drawing.Keep(*table);
  table->SetModified(false);
  return true;
}
