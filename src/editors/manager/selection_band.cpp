// Handles the selection rectangle, which the user draws on the page or over a table.

#include <algorithm>

#include "editors/manager/edit_manager.h"
#include "editors/table/model/table_edit_handle.h"
#include "pdf/sdk/page_view.h"
#include "services/engine_context.h"

using editors::Band;
using editors::TableZone;

bool CJXQPDF_EditManager::BeginBand(CJXQ_PointF point) {
  Handle* const focus = GetFocusHandle();
  const Handle* const owner = focus ? focus->GetOwner() : nullptr;
  if (owner && owner->IsTableHandle()) band_ = Band::Cells;
  if (!focus && button_down_ && drag_ == editors::DragKind::None) band_ = Band::Page;
  IJXQPDF_EditorBase* const editor = GetEditorOf(focus);
  if (!editor || !focus->IsTableHandle()) return true;
  if (point == table_border_.point) return false;
  if (editor->HitMoveAreaAt(focus, point) || is_table_line_pressed_) {
    band_ = Band::None;
    is_table_line_pressed_ = false;
    return true;
  }
  const auto begin = [&](TableZone zone, Band band) {
    const std::optional<int> index = editor->HitTableZone(focus, point, zone);
    if (!index) return false;
    band_ = band;
    band_line_ = *index;
    editor->SelectTableZone(focus, zone, *index, /*extend=*/false);
    return true;
  };
  if (!begin(TableZone::RowHeader, Band::Rows) && !begin(TableZone::ColumnHeader, Band::Columns) &&
      !begin(TableZone::RowSelector, Band::Rows))
    begin(TableZone::ColumnSelector, Band::Columns);
  return true;
}

bool CJXQPDF_EditManager::TrackBand(CPDFSDK_ViewPage& page, CJXQ_PointF point, pdf::EventFlags flags) {
  if (!button_down_ || band_ == Band::None) return false;
  if (&page == press_page_) {
    band_rect_ = CJXQ_FloatRect{press_point_.x, point.x, press_point_.y, point.y}.Normalized();
    if (editors::IsNearZero(band_rect_.Width())) band_rect_.right = band_rect_.left;
    if (editors::IsNearZero(band_rect_.Height())) band_rect_.top = band_rect_.bottom;
  }
  const auto keep = focus_.lock();
  Handle* focus = keep.get();
  IJXQPDF_EditorBase* editor = GetEditorOf(focus);
  switch (band_) {
    case Band::None:
      return false;
    case Band::Page:
      if (const editors::Outline outline{band_rect_, {}}; !band_rect_.IsEmpty() && press_page_)
        PostOutlines(*press_page_, {&outline, 1}, editors::color::kFrame);
      return true;
    case Band::Cells: {
      constexpr float kLeastBand = 0.01f;  // a straight way down a column has no area
      if (!editor) return false;
      if (Handle* const table = focus->GetOwner()) {
        IJXQPDF_EditorBase* const tables = GetEditorOf(table);
        const TableCellPtr cell = static_cast<CJXQPDF_TableEditHandle*>(table)->CellAtPoint(point);
        // Within one cell, the pointer selects its text.
        if (!tables || !cell || (cell->row == focus->cell_row && cell->column == focus->cell_column))
          return false;
        editor->DeselectHandle(focus, false);
        tables->SelectHandle(table, false);
        SetFocusHandle(table);
        focus = table;
        editor = tables;
      }
      CJXQ_FloatRect band = band_rect_;
      band.Inflate(kLeastBand, kLeastBand);
      if (point != press_point_) editor->SelectTableCells(focus, band);
      RefreshPageFrames(&page);
      return true;
    }
    case Band::Rows:
    case Band::Columns: {
      if (!editor) return false;
      const bool is_row = band_ == Band::Rows;
      const TableZone zone = is_row ? TableZone::RowHeader : TableZone::ColumnHeader;
      const int line = editor->FindTableLine(focus, point, is_row).value_or(band_line_);
      editor->SelectTableZone(focus, zone, band_line_, /*extend=*/false);
      for (int i = std::min(line, band_line_); i <= std::max(line, band_line_); ++i)
        editor->SelectTableZone(focus, zone, i, /*extend=*/true);
      UpdateCursor(page, focus, point, flags);
      RefreshPageFrames(&page);
      return true;
    }
  }
  return false;
}

void CJXQPDF_EditManager::EndBand(CPDFSDK_ViewPage* page) {
  if (page && band_ == Band::Page) {
    const EditHandleRegistry::Handles handles = registry_.CollectInRect(page, band_rect_);
    multi_selection_->Reset();
    multi_selection_->SetPage(page);
    for (const auto& handle : handles) {
      const CJXQ_FloatRect rect = handle->GetBoundingRect();
      IJXQPDF_EditorBase* const editor = GetEditorOf(handle.get());
      if (!editor || handle->GetOwner() || handle->Has(editors::handle_flag::kNewText)) continue;
      if (!rect.IsEmpty() && !band_rect_.ContainsRect(rect)) continue;
      if (!editor->SelectHandle(handle.get(), false)) continue;
      editor->SetEditing(handle.get(), false);
      multi_selection_->AddMember(handle.get());
    }
    FocusSelection();
  } else if (band_ == Band::Cells) {
    Handle* const focus = GetFocusHandle();
    if (IJXQPDF_EditorBase* const editor = GetEditorOf(focus)) editor->FinishTableSelection(focus);
  }
  const CJXQ_EngineContext* const context = GetThreadEngineContext();
  const bool are_lines = band_ == Band::Rows || band_ == Band::Columns;
  last_lines_ = are_lines && context && context->Options().table_editor_switch ? band_ : Band::None;
  DropBand();
  PostNotice(pdf::EditNotice::HideOutlines);
}
