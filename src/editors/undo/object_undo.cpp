/*
 * Undoes and redoes changes of a whole object by calling the editor's own operations with
 * Undoable::No. Most items pass their change to Apply as a callback, often inside WhileSelected,
 * which selects the handle for the change and restores its state of rest. The replacing items
 * exchange two handles themselves and then share Exchanged, which updates the selection. Grouped
 * items skip the scrolling and notifying that a lone item does at its end. The functions at the
 * end decide whether the focus stays and whether the host hears of a change.
 */
#include "editors/undo/object_undo.h"

#include "editors/manager/edit_manager.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

namespace {

// Selects the handle during the change, and deselects it afterwards if the page contains its text. A text
// that was released without a change has no section.
void WhileSelected(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle, base::FunctionRef<void()> change) {
  // Both states are read before SelectHandle, because they describe how the handle was found and
  // decide what happens after the change.
  const bool was_released = handle.IsTextHandle() && handle.GetPDFPage() && !editors::SectionOf(handle);
  // A handle that was neither released nor written back, such as a text with an open section,
  // stays selected after the change.
  const bool was_at_rest = was_released || handle.Has(editors::handle_flag::kWrittenBack);
  editor.SelectHandle(&handle, false);
  if (was_released) editor.SetEditing(&handle, false);  // so that its bullets follow
  change();
  if (was_at_rest) editor.DeselectHandle(&handle, true);
}

}  // namespace

// The index comes from the constructor. A deleting item passes the former index of the object,
// while an adding item passes 0, so redoing an addition inserts the object at index 0.
void CJXQPDF_ObjDeleteUndoAction::PutBack(CJXQPDF_EditHandle& handle) {
  Apply(handle, [&] {
    WhileSelected(editor(), handle, [&] { editor().RestoreObject(&handle, index_, /*keep_layer=*/false); });
  });
}

// Delete is not asked for the index here, so a later PutBack uses the same index_ however often
// the item is undone and redone.
void CJXQPDF_ObjDeleteUndoAction::TakeOff(CJXQPDF_EditHandle& handle) {
  Apply(handle, [&] {
    WhileSelected(editor(), handle, [&] { editor().Delete(&handle, /*mark=*/false, editors::Undoable::No); });
  });
  // This does not ask KeepsFocus as ApplyUndo does, since the object has left the page and cannot
  // keep the focus even in content mode.
  if (!is_grouped_) editor().NotifyChanged(nullptr);
}

// The new place is read from the page here, so the item must be created after the object has moved
// in its list, while last_place still holds the old place. For a handle that is not an object
// handle both places stay empty, and only the layer number is restored.
CJXQPDF_ObjLayerEditUndoAction::CJXQPDF_ObjLayerEditUndoAction(IJXQPDF_EditorBase& editor,
                                                               CJXQPDF_EditHandle& handle,
                                                               EditHandleLayerOrder& order, int before,
                                                               int after)
    : ObjectUndoItem(editor, handle), order_(order), before_(before), after_(after) {
  const auto* const object = dynamic_cast<const CJXQPDF_ObjectEditHandle*>(&handle);
  if (!object) return;
  place_before_ = object->last_place;
  // A negative index means that the object was not found; then ApplyAfter sets the layer alone.
  if (const int index = object->GetObjectIndex(/*lowest=*/true); index >= 0)
    place_after_ = editors::ListPlace::Of(*object->GetPDFPage(), index);
}

void CJXQPDF_ObjLayerEditUndoAction::RestoreBefore(CJXQPDF_EditHandle& handle) {
  Apply(handle, [&] {
    // The layer comes first and the exact place in the list second, so that the recorded place
    // decides the final order.
    order_.SetHandleLayer(handle, before_, /*may_be_free=*/true);
    if (place_before_) order_.ReturnTo(handle, *place_before_);
  });
}

void CJXQPDF_ObjLayerEditUndoAction::ApplyAfter(CJXQPDF_EditHandle& handle) {
  Apply(handle, [&] {
    order_.SetHandleLayer(handle, after_);
    if (place_after_) order_.ReturnTo(handle, *place_after_);
  });
}

void CJXQPDF_ObjMoveUndoAction::Move(CJXQPDF_EditHandle& handle, bool back) {
  Apply(handle, [&] {
    WhileSelected(editor(), handle, [&] {
      if (is_grouped_) editor().SetCaretVisible(&handle, false);
      CJXQ_FloatRect target = back ? before_ : after_;
      // A text is measured anew each time instead of trusting before_. Suppose it moved from left
      // 100 to 150, but now begins at 103. Redo stores a way of 150 - 103 = 47 and moves it to
      // 150; the next undo subtracts 47 and returns it to 103, not 100.
      if (handle.IsTextHandle()) {
        // Its lines may begin elsewhere in its box than they did when that was moved.
        const CJXQ_FloatRect now = static_cast<CJXQPDF_TextEditHandle&>(handle).GetTextRect();
        if (back) {
          target = now;
          target.Translate(-way_.x, -way_.y);
        } else {
          way_ = {after_.left - now.left, after_.top - now.top};
        }
      }
      editor().Move(&handle, target, binds_to_table_, editors::Undoable::No);
      if (is_grouped_) editor().SetCaretVisible(&handle, true);
    });
  });
  if (!is_grouped_ && handle.IsTextHandle()) editors::NotifyHostPageChanged(handle.page);
}

// The first rectangle is the present one and the second the wanted one, so undoing goes from
// after_ to before_. A subclass may replace this step; ResizeSelected still selects the handle
// around it.
void CJXQPDF_ObjResizeUndoAction::Resize(CJXQPDF_EditHandle& handle, bool back) {
  editor().Resize(&handle, back ? after_ : before_, back ? before_ : after_, binds_to_table_,
                  editors::Undoable::No);
}

void CJXQPDF_ObjResizeUndoAction::ResizeSelected(CJXQPDF_EditHandle& handle, bool back) {
  Apply(handle, [&] {
    WhileSelected(editor(), handle, [&] {
      if (is_grouped_) editor().SetCaretVisible(&handle, false);
      Resize(handle, back);
      if (is_grouped_) editor().SetCaretVisible(&handle, true);
    });
  });
  if (!is_grouped_ && handle.IsTextHandle()) editors::NotifyHostPageChanged(handle.page);
}

// Undo passes the negated angle with the same centre, so a turn by 30 degrees is taken back by
// -30. Only undo passes the former place of a text; redo passes an empty rectangle.
void CJXQPDF_ObjRotateUndoAction::Rotate(CJXQPDF_EditHandle& handle, float degrees,
                                         const CJXQ_FloatRect& text_rect) const {
  Apply(handle, [&] {
    WhileSelected(editor(), handle, [&] {
      editor().Rotate(&handle, degrees, centre_, text_rect, binds_to_table_, editors::Undoable::No);
    });
  });
  if (!is_grouped_ && handle.IsTextHandle()) editors::NotifyHostPageChanged(handle.page);
}

// ---- Replacing ----

CJXQPDF_ObjReplaceUndoAction::CJXQPDF_ObjReplaceUndoAction(IJXQPDF_EditorBase& editor,
                                                           CJXQPDF_EditHandle& old_handle,
                                                           CJXQPDF_EditHandle& new_handle,
                                                           bool copies_opacity,
                                                           CJXQPDF_MixedEditHandle* selection)
    : ObjectUndoItem(editor, old_handle),
      new_handle_(new_handle.weak_from_this()),
      selection_(selection ? selection->weak_from_this() : std::weak_ptr<CJXQPDF_EditHandle>()),
      copies_opacity_(copies_opacity) {}

// The opacity is not copied on the way back, as the old object still has its own. The bounds are
// taken before the exchange, while the outgoing object is still on the page.
void CJXQPDF_ObjReplaceUndoAction::RestoreBefore(CJXQPDF_EditHandle& old_handle) {
  const auto in_use = new_handle();
  if (!in_use) return;
  const CJXQ_FloatRect rect = in_use->GetBoundingRect();
  if (Exchange(*in_use, old_handle, /*copies_opacity=*/false)) Exchanged(*in_use, old_handle, rect);
}

void CJXQPDF_ObjReplaceUndoAction::ApplyAfter(CJXQPDF_EditHandle& old_handle) {
  const auto replacement = new_handle();
  if (!replacement) return;
  const CJXQ_FloatRect rect = old_handle.GetBoundingRect();
  if (Exchange(old_handle, *replacement, copies_opacity_)) Exchanged(old_handle, *replacement, rect);
}

// Does nothing unless both pages are open. Delete reports the index of the outgoing object, and
// the incoming one is inserted there, so it takes the same place in the drawing order.
bool CJXQPDF_ObjReplaceUndoAction::Exchange(CJXQPDF_EditHandle& out, CJXQPDF_EditHandle& in,
                                            bool copies_opacity) const {
  if (!out.GetPDFPage() || !in.GetPDFPage()) return false;
  const editors::EditScope scope(*editor().GetManager());
  const editors::NoRefresh no_refresh(editor());
  size_t index = 0;
  editor().Delete(&out, /*mark=*/true, editors::Undoable::No, &index);
  editor().RestoreObject(&in, index, /*keep_layer=*/false);
  // An outgoing object that reports no opacity counts as fully opaque, 1.0.
  if (copies_opacity)
    editor().SetOpacity(&in, editor().GetOpacity(&out).value_or(1.0f), editors::Undoable::No);
  return true;
}

void CJXQPDF_ObjReplaceUndoAction::Exchanged(CJXQPDF_EditHandle& out, CJXQPDF_EditHandle& in,
                                             const CJXQ_FloatRect& old_rect) const {
  const editors::EditScope scope(*editor().GetManager());
  const auto selection = selection_.lock();
  // The selection is held weakly and may be gone or invalid by now; the exchange on the page
  // stands without it.
  if (selection && selection->IsValid()) {
    auto& members = static_cast<CJXQPDF_MixedEditHandle&>(*selection);
    members.RemoveMember(&out);
    members.AddMember(&in);
  }
  if (is_grouped_) return;
  editor().ScrollIntoView(&in, old_rect, /*notify=*/true);
  if (!editors::KeepsFocus(out.page)) editor().NotifyChanged(nullptr);
}

void CJXQPDF_SharedFormObjReplaceUndoAction::RestoreBefore(CJXQPDF_EditHandle& old_handle) {
  if (const auto in_use = new_handle()) ExchangeForms(*in_use, old_handle);
}

void CJXQPDF_SharedFormObjReplaceUndoAction::ApplyAfter(CJXQPDF_EditHandle& old_handle) {
  if (const auto replacement = new_handle()) ExchangeForms(old_handle, *replacement);
}

// Exchanges the whole forms on the page rather than the objects within them. The form taken off is
// owned by its handle in form_off_page until the opposite step moves it back to the page.
void CJXQPDF_SharedFormObjReplaceUndoAction::ExchangeForms(CJXQPDF_EditHandle& out,
                                                           CJXQPDF_EditHandle& in) const {
  auto* const leaving = dynamic_cast<CJXQPDF_ObjectEditHandle*>(&out);
  auto* const coming = dynamic_cast<CJXQPDF_ObjectEditHandle*>(&in);
  if (!leaving || !coming || !leaving->form || !coming->form || !out.GetPDFPage()) return;
  const editors::EditScope scope(*editor().GetManager());
  const CJXQ_FloatRect rect = out.GetBoundingRect();
  CJXQPDF_Page& page = *out.GetPDFPage();
  // A form at index 4 is replaced by one at index 4. If the outgoing form is not on the page,
  // nothing is removed and the incoming one goes to index 0.
  const std::optional<size_t> index = page.GetObjectIndex(leaving->form);
  if (index) leaving->form_off_page = page.RemoveObject(*index);
  if (coming->form_off_page) page.InsertObject(index.value_or(0), std::move(coming->form_off_page));
  SetFlagBits(out.flags, editors::handle_flag::kDeleted);
  ClearFlagBits(in.flags, editors::handle_flag::kDeleted);
  Exchanged(out, in, rect);
}

// ---- What all undo items do ----

namespace editors {

// False for a null page. Callers then drop the focus, so an undo outside content mode leaves
// nothing focused.
bool KeepsFocus(const CPDFSDK_ViewPage* page) {
  return page && page->GetSDKDocument().GetEditMode() == pdf::EditMode::Content;
}

void NotifyHostPageChanged(const CPDFSDK_ViewPage* page) {
  if (page && !KeepsFocus(page))
    page->GetEnvironment().GetHost().HostPageChanged(page->PageViewGetPageIndex());
}

// Returns false without running the change if the page was closed. A grouped item still marks the
// page as modified, but returns before scrolling and changing the focus.
bool ApplyUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle, bool is_grouped,
               base::FunctionRef<void()> change) {
  if (!handle.GetPDFPage()) return false;
  // A note in use would stay behind when the object takes it along.
  handle.page->GetSDKDocument().LeaveNote();
  const EditScope scope(*editor.GetManager());
  // The old bounds must be taken before the change, since the handle reports its new ones
  // afterwards.
  const CJXQ_FloatRect old_rect = handle.GetBoundingRect();
  change();
  editor.SetPageModified(handle.page, true);
  editor.MarkDirty(handle.page, handle.kind);
  if (is_grouped) return true;
  editor.ScrollIntoView(&handle, old_rect, /*notify=*/true);
  if (!KeepsFocus(handle.page)) editor.NotifyChanged(nullptr);
  return true;
}

}  // namespace editors
