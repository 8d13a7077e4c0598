#include "editors/objects/object_change.h"

#include "editors/manager/edit_manager.h"

namespace editors {

ObjectChange::ObjectChange(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle* handle, Undoable undoable)
    : editor_(editor), handle_(handle && handle->IsValid() ? handle : nullptr), undoable_(undoable) {
  if (handle_) old_rect_ = handle_->GetObjectRect();
}

bool ObjectChange::Finish(std::unique_ptr<IJXQPDF_EditUndoRedo> item) {
  if (undoable_ == Undoable::No || !handle_) return true;
  if (item) editor_.RecordUndo(handle_->page, std::move(item), handle_->kind);
  if (!editor_.IsBatchMode()) {
    const NoRefresh no_refresh(editor_);
    editor_.NotifyChanged(handle_);
  }
  CJXQ_FloatRect area = handle_->GetObjectRect();
  area.UnionNonEmpty(old_rect_);
  editor_.InvalidateArea(handle_->page, area);
  return true;
}

}  // namespace editors
