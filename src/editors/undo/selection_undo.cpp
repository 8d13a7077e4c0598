/*
 * Undoes and redoes changes of the selection and the focus, and moves of objects, selections and
 * text blocks to another page. The items hold their handles weakly and return false when one they
 * need is gone. Selections are rebuilt from snapshots, while a move between pages takes one handle
 * off and puts its counterpart back. Where an item opens an EditScope and also informs the host,
 * it does so after the scope has closed. Outside content mode the focus is dropped at the end.
 */
#include "editors/undo/selection_undo.h"

#include <algorithm>

#include "editors/manager/edit_manager.h"
#include "pdf/sdk/page_view.h"

namespace {

using Snapshot = CJXQPDF_MixedEditHandle::Snapshot;

// Whether any member still exists. Closing a page destroys them all.
bool IsPageOpen(const Snapshot& snapshot) {
  // One living member is enough. A snapshot without members counts as closed, because any_of over
  // an empty list is false.
  return snapshot.page && std::ranges::any_of(snapshot.members, [](const auto& member) {
           const auto handle = member.lock();
           return handle && handle->GetPDFPage();
         });
}

// Members that no longer exist are skipped; if none is left, the result is an empty rectangle.
CJXQ_FloatRect BoundsOf(const Snapshot& snapshot) {
  CJXQ_FloatRect bounds;
  for (const auto& member : snapshot.members) {
    if (const auto handle = member.lock())
      bounds.UnionNonEmpty(handle->GetBoundingRect(/*with_owner=*/false));
  }
  return bounds;
}

// The set is cleared first, so a failure leaves it empty rather than with old entries. Two handles
// on the same page give a single index.
bool CollectPagesOf(const std::weak_ptr<CJXQPDF_EditHandle>& first,
                    const std::weak_ptr<CJXQPDF_EditHandle>& second, std::set<int>& pages) {
  pages.clear();
  const auto a = first.lock(), b = second.lock();
  if (!a || !b || !a->IsValid() || !b->IsValid()) return false;
  pages = {a->page->PageViewGetPageIndex(), b->page->PageViewGetPageIndex()};
  return true;
}

}  // namespace

// ---- The selection ----

CJXQPDF_SelectionRedoUndo::CJXQPDF_SelectionRedoUndo(IJXQPDF_EditorBase& editor,
                                                     CJXQPDF_MixedEditHandle* selection,
                                                     const CJXQ_FloatRect& first,
                                                     const CJXQ_FloatRect& second, SelectionChange change)
    : editor_(editor), area_(first), change_(change) {
  area_.UnionNonEmpty(second);
  // Without a selection the weak pointer stays empty, and Run returns false.
  if (!selection) return;
  selection_ = selection->weak_from_this();
  snapshot_ = selection->TakeSnapshot();
}

// Both directions first rebuild the selection from the snapshot and scroll to it; only then does
// the kind of change decide whether it is emptied again.
bool CJXQPDF_SelectionRedoUndo::Run(bool redo) {
  const auto live = selection_.lock();
  if (!live || !IsPageOpen(snapshot_)) return false;
  auto& selection = static_cast<CJXQPDF_MixedEditHandle&>(*live);
  {
    const editors::EditScope scope(*editor_.GetManager());
    // The focus is dropped before the members are replaced, and given back to the rebuilt
    // selection below.
    editor_.NotifyChanged(nullptr);
    selection.Restore(snapshot_);
    selection.MarkAllActive();
    {
      const editors::NoRefresh no_refresh(editor_);
      editor_.NotifyChanged(&selection);
    }
    editor_.ScrollIntoView(&selection, area_, /*notify=*/true);
    if (!editors::KeepsFocus(snapshot_.page)) {
      editor_.DeselectHandle(&selection, false);
      editor_.NotifyChanged(nullptr);
    }
    using enum SelectionChange;
    // Redoing Removed or Cleared and undoing Restored empty the selection. Redoing Restored and
    // undoing Removed make it count as present again. Undoing Cleared is neither: the selection is
    // rebuilt, and its deleted flag stays as it is.
    const bool is_gone = redo ? change_ == Removed || change_ == Cleared : change_ == Restored;
    const bool is_back = redo ? change_ == Restored : change_ == Removed;
    if (is_gone) {
      // This comes after the scrolling, which needs the members that Restore brought back.
      selection.Reset();
      SetFlagBits(selection.flags, editors::handle_flag::kDeleted);
      editor_.NotifyChanged(nullptr);
    } else if (is_back) {
      ClearFlagBits(selection.flags, editors::handle_flag::kDeleted);
    }
  }
  editors::NotifyHostPageChanged(snapshot_.page);
  return true;
}

// ---- The focus ----

CJXQPDF_EditFocusChangeRedoUndo::CJXQPDF_EditFocusChangeRedoUndo(IJXQPDF_EditorBase& editor,
                                                                 CJXQPDF_EditHandle* before,
                                                                 CJXQPDF_EditHandle* after,
                                                                 const CJXQ_FloatRect& repaint)
    : editor_(editor),
      alive_(editor.GetManager()->GetMultiSelection().weak_from_this()),
      before_(before),
      after_(after),
      repaint_(repaint) {}

// The target must be before_ or after_ itself, not a copy, because its address tells which of the
// two is the other side. With no target, the focus is dropped and the area of the other handle is
// repainted.
bool CJXQPDF_EditFocusChangeRedoUndo::Focus(const Target& target) {
  // The multi-selection of the manager serves as a sign of life: once it has expired, editor_ is
  // not touched.
  if (alive_.expired()) return false;
  const auto handle = target.handle.lock();
  if (target.is_none) {
    editor_.NotifyChanged(nullptr);
    // What was pasted has gone, whether or not it had the focus.
    const auto other = (&target == &before_ ? after_ : before_).handle.lock();
    if (other && !repaint_.IsEmpty()) editor_.InvalidateArea(other->page, repaint_);
    return true;
  }
  if (!handle || !handle->GetPDFPage()) return false;
  {
    const editors::EditScope scope(*editor_.GetManager());
    {
      std::optional<editors::NoRefresh> no_refresh;
      // Refreshing is held back only if an area will be repainted explicitly. The inner block ends
      // the hold before InvalidateArea is called.
      if (!repaint_.IsEmpty()) no_refresh.emplace(editor_);
      const bool keeps_focus = editors::KeepsFocus(handle->page);
      editor_.NotifyChanged(keeps_focus ? handle.get() : nullptr);
      // A text also returns to editing, through the editor in charge of it, which need not be
      // editor_.
      if (keeps_focus && handle->IsTextHandle()) {
        if (IJXQPDF_EditorBase* const text_editor = editor_.GetManager()->GetEditorOf(handle.get()))
          text_editor->SetEditing(handle.get(), true);
      }
    }
    if (!repaint_.IsEmpty()) editor_.InvalidateArea(handle->page, repaint_);
  }
  editors::NotifyHostPageChanged(handle->page);
  return true;
}

// ---- One object to another page ----

CJXQPDF_MoveObjCrossPageRedoUndo::CJXQPDF_MoveObjCrossPageRedoUndo(IJXQPDF_EditorBase& editor,
                                                                   CJXQPDF_EditHandle& source,
                                                                   CJXQPDF_EditHandle& target)
    : editor_(editor), source_(source.weak_from_this()), target_(target.weak_from_this()) {
  // Records where the source lies in its list, with 0 if it is not found there. Undo needs this
  // index even if Redo has never run.
  if (const auto* const object = dynamic_cast<const CJXQPDF_ObjectEditHandle*>(&source)) {
    if (const CJXQPDF_PageObjects* const list = object->GetObjectList())
      index_ = list->GetObjectIndex(object->object).value_or(0);
  }
}

// Removing the source refreshes index_, and the target is inserted at index 0. A source at index 5
// thus stores 5, and Undo puts it back at 5.
bool CJXQPDF_MoveObjCrossPageRedoUndo::Redo() {
  const auto source = source_.lock(), target = target_.lock();
  return source && target && Exchange(*source, *target, &index_, 0);
}

bool CJXQPDF_MoveObjCrossPageRedoUndo::Undo() {
  const auto source = source_.lock(), target = target_.lock();
  return source && target && Exchange(*target, *source, nullptr, index_);
}

// Takes one handle off its page and puts the other on its own page. Both pages must be open, or
// nothing changes. The index of the outgoing object is only reported if out_index is not null.
bool CJXQPDF_MoveObjCrossPageRedoUndo::Exchange(CJXQPDF_EditHandle& out, CJXQPDF_EditHandle& in,
                                                size_t* out_index, size_t in_index) {
  if (!out.GetPDFPage() || !in.GetPDFPage()) return false;
  {
    const editors::EditScope scope(*editor_.GetManager());
    // The old area and the focus rule are read before the deletion; the area is needed later to
    // repaint the place that was left.
    const CJXQ_FloatRect old_rect = out.GetBoundingRect();
    const bool keeps_focus = editors::KeepsFocus(out.page);
    editor_.Delete(&out, /*mark=*/false, editors::Undoable::No, out_index);
    editor_.RestoreObject(&in, in_index, /*keep_layer=*/true);
    if (keeps_focus) {
      editor_.SelectHandle(&in, false);
    } else {
      editor_.DeselectHandle(&in, true);
    }
    // Both pages have changed, so both are marked, even for a grouped item, which returns right
    // after this.
    for (CJXQPDF_EditHandle* const handle : {&out, &in}) {
      editor_.SetPageModified(handle->page, true);
      editor_.MarkDirty(handle->page, handle->kind);
    }
    if (is_grouped_) return true;
    editor_.InvalidateArea(out.page, old_rect);
    editor_.ScrollIntoView(&in, in.GetBoundingRect(), /*notify=*/false);
    editor_.NotifyChanged(keeps_focus ? &in : nullptr);
  }
  // For other kinds of handles the host is not told here.
  for (const CJXQPDF_EditHandle* const handle : {&out, &in}) {
    if (handle->IsTableHandle() || handle->IsTextHandle()) editors::NotifyHostPageChanged(handle->page);
  }
  return true;
}

bool CJXQPDF_MoveObjCrossPageRedoUndo::CollectPageIndices(std::set<int>& pages) {
  return CollectPagesOf(source_, target_, pages);
}

// ---- A selection to another page ----

bool CJXQPDF_MoveSelectionCrossPageRedoUndo::Show(const Snapshot& from, const Snapshot& to) {
  const auto live = selection_.lock();
  if (!live || !IsPageOpen(from) || !IsPageOpen(to)) return false;
  auto& selection = static_cast<CJXQPDF_MixedEditHandle&>(*live);
  {
    const editors::EditScope scope(*editor_.GetManager());
    // The area on the page that is left must be repainted before Restore, which turns the
    // selection to the other snapshot.
    editor_.InvalidateArea(from.page, BoundsOf(from));
    selection.Restore(to);
    editor_.ScrollIntoView(&selection, selection.GetBoundingRect(), /*notify=*/false);
    editor_.NotifyChanged(&selection);
    selection.MarkAllActive();
    // The selection was focused only for the steps above; outside content mode it loses the focus
    // again.
    if (!editors::KeepsFocus(from.page)) editor_.NotifyChanged(nullptr);
  }
  editors::NotifyHostPageChanged(from.page);
  editors::NotifyHostPageChanged(to.page);
  return true;
}

// ---- A block of text to another page ----

CJXQPDF_MoveTextCrossPageRedoUndo::CJXQPDF_MoveTextCrossPageRedoUndo(
    IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& source, CJXQPDF_EditHandle& target,
    std::unique_ptr<CJXQPDF_EditUndoRedo> delete_source, std::unique_ptr<CJXQPDF_EditUndoRedo> delete_target)
    : editor_(editor),
      source_(source.weak_from_this()),
      target_(target.weak_from_this()),
      delete_source_(std::move(delete_source)),
      delete_target_(std::move(delete_target)) {}

// The target was added by the move, so undoing its deletion shows it. Either nested item may be
// null and is then skipped.
bool CJXQPDF_MoveTextCrossPageRedoUndo::Redo() {
  const auto source = source_.lock(), target = target_.lock();
  if (!source || !target) return false;
  if (delete_source_) delete_source_->Redo();
  if (delete_target_) delete_target_->Undo();
  if (!editors::KeepsFocus(target->page)) editor_.NotifyChanged(nullptr);
  return true;
}

// Runs the nested items in the opposite order of Redo: the target goes first, then the source
// returns.
bool CJXQPDF_MoveTextCrossPageRedoUndo::Undo() {
  const auto source = source_.lock(), target = target_.lock();
  if (!source || !target) return false;
  if (delete_target_) delete_target_->Redo();
  if (delete_source_) delete_source_->Undo();
  if (!editors::KeepsFocus(source->page)) editor_.NotifyChanged(nullptr);
  return true;
}

// Redo and Undo call the nested items directly, so the mark is passed on to keep them in step with
// this item.
void CJXQPDF_MoveTextCrossPageRedoUndo::MarkDone() {
  CJXQPDF_EditUndoRedo::MarkDone();
  if (delete_source_) delete_source_->MarkDone();
  if (delete_target_) delete_target_->MarkDone();
}

bool CJXQPDF_MoveTextCrossPageRedoUndo::CollectPageIndices(std::set<int>& pages) {
  return CollectPagesOf(source_, target_, pages);
}
