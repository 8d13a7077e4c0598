/*
 * Takes recorded text edits back and applies them again, on blocks that may have gone since the
 * recording. Typing, deleting, layer and merge steps share one path: lock the weak handle, give up
 * with false if it or the manager is gone, take the manager's mutex, select the block, change its
 * section or flags, then deselect where needed and tell the editor. The edit is already in place
 * when its step is recorded, so a Redo with no earlier Undo changes nothing; was_undone_ carries
 * that between the two calls. Grouped steps leave out some or all of the notices and repainting.
 */
#include "editors/text/text_undo.h"

#include <algorithm>

#include "editors/manager/edit_manager.h"
#include "editors/text/text_editor.h"
#include "pdf/page/page.h"

using editors::KeepsFocus;
using editors::NotifyHostPageChanged;
namespace handle_flag = editors::handle_flag;

namespace {

using Handle = CJXQPDF_EditHandle;

// Null for a handle that is not a text block.
CJXQPDF_PageSectionEdit* SectionOf(Handle& handle) {
  const CJXQPDF_TextEditHandle* block = CJXQPDF_TextEditor::AsTextHandle(&handle);
  return block ? block->section.get() : nullptr;
}

CJXQ_FloatRect RectAround(CJXQ_FloatRect rect, const Handle& handle) {
  rect.UnionNonEmpty(handle.GetBoundingRect());
  return rect;
}

}  // namespace

CJXQPDF_TextEditRedoUndo::CJXQPDF_TextEditRedoUndo(CJXQPDF_TextEditor& editor, Handle& handle,
                                                   std::shared_ptr<const editors::Pushes> pushes)
    : editor_(editor), handle_(handle.weak_from_this()), pushes_(std::move(pushes)) {}

// Null once the handle is destroyed or no longer has a PDF page. The step holds only a weak
// pointer, so it does not keep a block alive.
std::shared_ptr<Handle> CJXQPDF_TextEditRedoUndo::GetHandle() const {
  std::shared_ptr<Handle> handle = handle_.lock();
  return handle && handle->GetPDFPage() ? handle : nullptr;
}

// ---- Typing ----

bool CJXQPDF_TextEditRedoUndo::Step(bool redo) {
  const std::shared_ptr<Handle> handle = GetHandle();
  if (!handle || !editor_.GetManager()) return false;
  const std::lock_guard lock(editor_.GetManager()->GetMutex());
  // Read before SelectHandle, so that the state recorded is the one the block had on entry and it
  // can be put back to rest at the end.
  const bool was_at_rest = handle->Has(handle_flag::kWrittenBack);
  if (!editor_.SelectHandle(handle.get(), /*notify=*/false)) return false;
  CJXQPDF_PageSectionEdit& section = *SectionOf(*handle);
  CJXQ_Edit& edit = section.GetEdit();
  // Kept because the step can resize the block: the area repainted later has to cover both the old
  // and the new extent.
  const CJXQ_FloatRect before = handle->GetBoundingRect();
  bool stepped = false;
  {
    const editors::NoRefresh no_refresh(editor_);
    if (is_grouped_) editor_.SetCaretVisible(handle.get(), false);
    // With nothing left in the edit's own history, stepped stays false, yet the clean-up below
    // still runs and the caller gets false.
    stepped = redo ? edit.CanRedo() && edit.Redo() : edit.CanUndo() && edit.Undo();
    edit.Paint();
    if (is_grouped_) editor_.SetCaretVisible(handle.get(), true);
  }
  section.NotifyChanged();
  section.ForgetUndoneChanges();
  section.EndPushes();
  // Pushes are repeated only if the text really changed, backwards for an undo. A step recorded
  // without pushes passes an empty list.
  if (stepped) section.RepeatPushes(pushes_ ? *pushes_ : editors::Pushes{}, /*back=*/!redo);
  const CJXQ_FloatRect area = RectAround(before, *handle);
  const bool keeps_focus = KeepsFocus(handle->page);
  // A block found at rest goes back to rest even inside a group. One that was open stays selected
  // if the step is grouped or the page keeps the focus.
  if (was_at_rest || (!is_grouped_ && !keeps_focus)) editor_.DeselectHandle(handle.get(), /*flag=*/true);
  if (!is_grouped_) {
    editor_.NotifyChanged(keeps_focus ? handle.get() : nullptr);
    editor_.InvalidateArea(handle->page, area);
    NotifyHostPageChanged(handle->page);
  }
  return stepped;
}

bool CJXQPDF_TextEditRedoUndo::Undo() {
  was_undone_ = true;
  return Step(/*redo=*/false);
}

bool CJXQPDF_TextEditRedoUndo::Redo() { return !was_undone_ || Step(/*redo=*/true); }

// ---- Deleting and pasting ----

bool CJXQPDF_TextDeleteRedoUndo::SetDeleted(Handle& handle, bool deleted) {
  CJXQPDF_PageSectionEdit* section = SectionOf(handle);
  // A block already in the wanted state is left alone, so a repeated call does not count its words
  // twice.
  if (!section || handle.Has(handle_flag::kDeleted) == deleted) return false;
  // The whole block counts as one edit of all its words: hiding 12 words counts 12 as deleted,
  // showing them again 12 as inserted. A negative total counts as 0.
  section->CountEdit(deleted ? editors::EditCount::Deleted : editors::EditCount::Inserted,
                     std::max(section->GetTotalWords(), 0));
  section->RememberOpening();
  section->NotifyChanged();
  if (deleted) {
    SetEditDirtyFlags(handle, handle_flag::kDeleted);
  } else {
    ClearFlagBits(handle.flags, handle_flag::kDeleted);
    section->ForgetUndoneChanges();
  }
  return true;
}

bool CJXQPDF_TextDeleteRedoUndo::Show(bool shown) {
  const std::shared_ptr<Handle> handle = GetHandle();
  if (!handle || !editor().GetManager()) return false;
  const std::lock_guard lock(editor().GetManager()->GetMutex());
  if (!editor().SelectHandle(handle.get(), /*notify=*/true)) return false;
  // The block is never destroyed or rebuilt here; hiding and showing only switch its deleted flag,
  // which is why the same handle serves undo and redo.
  SetDeleted(*handle, !shown);
  const bool keeps_focus = KeepsFocus(handle->page);
  // Scrolls only when a single step hides the block, and does so before the block is deselected.
  if (!is_grouped_ && !shown)
    editor().ScrollIntoView(handle.get(), handle->GetBoundingRect(), /*notify=*/true);
  editor().DeselectHandle(handle.get(), /*flag=*/true);
  if (!is_grouped_) {
    editor().NotifyChanged(shown && keeps_focus ? handle.get() : nullptr);
    editor().InvalidateArea(handle->page, handle->GetBoundingRect());
    NotifyHostPageChanged(handle->page);
  }
  return true;
}

bool CJXQPDF_TextPasteRedoUndo::Undo() {
  was_undone_ = true;
  return Show(false);
}

bool CJXQPDF_TextPasteRedoUndo::Redo() {
  if (!was_undone_) return true;
  if (!Show(true)) return false;
  const std::shared_ptr<Handle> handle = GetHandle();
  // Show ends by deselecting the block, so it is selected again here and put back into editing
  // when the page keeps the focus.
  if (KeepsFocus(handle->page)) {
    editor().SelectHandle(handle.get(), /*notify=*/true);
    editor().SetEditing(handle.get(), true);
  }
  return true;
}

// ---- The drawing order ----

bool CJXQPDF_TextLayerEditRedoUndo::SetLayer(int layer) {
  const std::shared_ptr<Handle> handle = GetHandle();
  if (!handle || !editor().GetManager()) return false;
  const std::lock_guard lock(editor().GetManager()->GetMutex());
  const bool was_at_rest = handle->Has(handle_flag::kWrittenBack);
  if (!editor().SelectHandle(handle.get(), /*notify=*/false)) return false;
  // The layer goes to the shared order first, then the section gets its object position. Going
  // back to before_ also restores position_before_; a different layer passes 1.
  order_.SetHandleLayer(*handle, layer, /*may_be_free=*/true);
  CJXQPDF_PageSectionEdit& section = *SectionOf(*handle);
  section.SetObjectPosition(layer == before_ ? position_before_ : 1, /*initial=*/false);
  section.NotifyChanged();
  section.ForgetUndoneChanges();
  if (was_at_rest) editor().DeselectHandle(handle.get(), /*flag=*/true);
  editor().InvalidateArea(handle->page, handle->GetBoundingRect());
  editor().NotifyChanged(KeepsFocus(handle->page) ? handle.get() : nullptr);
  return true;
}

bool CJXQPDF_TextLayerEditRedoUndo::Undo() {
  was_undone_ = true;
  return SetLayer(before_);
}

bool CJXQPDF_TextLayerEditRedoUndo::Redo() { return !was_undone_ || SetLayer(after_); }

// ---- The text box ----

void CJXQPDF_TextResizeRedoUndo::Resize(Handle& handle, bool back) {
  CJXQPDF_PageSectionEdit* const section = SectionOf(handle);
  if (!section) return;
  // The line layout after the resize is captured on the way back, just before it is replaced, so
  // that a later redo can restore it. The base class changes the box first and the saved lines are
  // put in afterwards.
  if (back) lines_after_ = section->GetEdit().GetTypesetState();
  CJXQPDF_ObjResizeUndoAction::Resize(handle, back);
  section->GetEdit().RestoreTypesetState(back ? lines_before_ : lines_after_);
}

// ---- Merging and splitting ----

bool CJXQPDF_TextMergeSplitRedoUndo::ShowWhole(bool whole_shown) {
  const std::shared_ptr<Handle> whole = GetHandle();
  if (!whole || parts_.empty() || !editor().GetManager()) return false;
  const std::lock_guard lock(editor().GetManager()->GetMutex());
  CPDFSDK_ViewPage* const page = whole->page;
  const bool keeps_focus = KeepsFocus(page);
  const CJXQ_FloatRect area = whole->GetBoundingRect();
  // Turns one handle on or off through its deleted flag, after ending any editing in it. A handle
  // that cannot be selected is skipped without failing the whole step.
  const auto show = [&](Handle& handle, bool shown) {
    if (!editor().SelectHandle(&handle, /*notify=*/true)) return;
    editor().SetEditing(&handle, false);
    if (shown) {
      ClearFlagBits(handle.flags, handle_flag::kDeleted);
      SectionOf(handle)->ForgetUndoneChanges();
      if (!keeps_focus) editor().DeselectHandle(&handle, /*flag=*/true);
    } else {
      SetEditDirtyFlags(handle, handle_flag::kDeleted);
    }
  };
  show(*whole, whole_shown);
  // The parts always get the opposite state of the whole, so the same text is not shown twice.
  // Parts that no longer exist are passed over.
  for (const auto& weak_part : parts_) {
    if (const std::shared_ptr<Handle> part = weak_part.lock()) show(*part, !whole_shown);
  }
  if (!is_grouped_) editor().NotifyChanged(keeps_focus && whole_shown ? whole.get() : nullptr);
  editor().InvalidateArea(page, area);
  if (!is_grouped_) NotifyHostPageChanged(page);
  return true;
}

bool CJXQPDF_TextMergeSplitRedoUndo::Undo() {
  was_undone_ = true;
  // For a merge, merged_ is true, so undo hides the whole and shows the parts, and redo does the
  // reverse. For a split it is false and both directions swap.
  return ShowWhole(!merged_);
}

bool CJXQPDF_TextMergeSplitRedoUndo::Redo() { return !was_undone_ || ShowWhole(merged_); }

// ---- Scanned text ----

bool CJXQPDF_TextRestoreRedoUndo::Undo() {
  const std::shared_ptr<Handle> handle = GetHandle();
  if (!handle) return false;
  was_undone_ = true;
  // Only marks the handle; the text itself is not touched in this call.
  SetEditDirtyFlags(*handle, handle_flag::kRebuildOnDeselect | handle_flag::kRestoreState);
  return true;
}

bool CJXQPDF_TextRestoreRedoUndo::Redo() {
  const std::shared_ptr<Handle> handle = GetHandle();
  if (!handle || !editor().GetManager()) return false;
  if (!was_undone_) return true;
  const std::lock_guard lock(editor().GetManager()->GetMutex());
  // Both marks set by Undo are cleared before the block is selected and perhaps deselected, so
  // neither is still set when those calls run.
  ClearFlagBits(handle->flags, handle_flag::kRebuildOnDeselect | handle_flag::kRestoreState);
  editor().SelectHandle(handle.get(), /*notify=*/true);
  if (!KeepsFocus(handle->page)) editor().DeselectHandle(handle.get(), /*flag=*/true);
  NotifyHostPageChanged(handle->page);
  return true;
}

// ---- Selections ----

bool CJXQPDF_TextSelectRedoUndo::Select() {
  const std::shared_ptr<Handle> handle = handle_.lock();
  if (!handle || !handle->GetPDFPage() || !editor_.GetManager()) return false;
  const std::lock_guard lock(editor_.GetManager()->GetMutex());
  // Clearing a selection in a mixed handle goes through its members, and those without a text
  // section are skipped.
  if (!selects_ && handle->IsMixedHandle()) {
    for (const auto& member : static_cast<CJXQPDF_MixedEditHandle&>(*handle).GetMembers()) {
      if (CJXQPDF_PageSectionEdit* section = SectionOf(*member)) section->SelectNone();
    }
    return true;
  }
  CJXQPDF_PageSectionEdit* const section = SectionOf(*handle);
  if (!section) return true;
  if (!selects_) {
    section->SelectNone();
  } else if (KeepsFocus(handle->page)) {
    editor_.NotifyChanged(handle.get());
    section->GetEdit().SetSelByIndex(start_, end_);
  } else {
    editor_.NotifyChanged(nullptr);
  }
  if (!is_grouped_) editor_.InvalidateArea(handle->page, handle->GetBoundingRect());
  return true;
}
