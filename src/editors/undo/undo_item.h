#pragma once

// The base of undo items for page content. An editor makes the change first, and then records the item:
//
//   RecordUndo(handle->page, std::make_unique<CJXQPDF_ObjReverseUndoAction>(*this, *handle, vertical),
//   handle->kind);
//
// Undo calls the same operation of the editor without recording. An item does nothing once its page was
// closed, which destroys the handles. The manager owns both handles and editors, so an editor exists as long
// as its handles.

#include <memory>
#include <type_traits>
#include <utility>

#include "base/function_ref.h"
#include "editors/fwd.h"
#include "editors/handles/edit_handle.h"
#include "editors/manager/editor_base.h"
#include "pdf/interaction/change.h"

class CJXQPDF_EditUndoRedo : public IJXQPDF_EditUndoRedo {
 public:
  // This is called when the item becomes part of a group, which repaints for all of its items.
  virtual void MarkDone() { is_grouped_ = true; }
  bool IsGrouped() const { return is_grouped_; }

 protected:
  bool is_grouped_ = false;
  // The host calls Redo when it receives an item, but the editor has made the change already. Most items
  // therefore ignore Redo until they have been undone.
  bool was_undone_ = false;
};

namespace editors {

// Changes a handle for an undo item while the editors are locked, and scrolls to it unless the item belongs
// to a group. Returns false, without a change, if the handle has no page.
bool ApplyUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle, bool is_grouped,
               base::FunctionRef<void()> change);
// Tells the host to render the page anew if it is not open for editing.
void NotifyHostPageChanged(const CPDFSDK_ViewPage* page);
// Returns whether an undone object keeps the focus. It does so only while content is being edited.
bool KeepsFocus(const CPDFSDK_ViewPage* page);

}  // namespace editors

// The base of items that change one object by the operations of one editor.
template <class Editor>
class CJXQPDF_ObjEditUndoRedo : public CJXQPDF_EditUndoRedo {
 public:
  CJXQPDF_ObjEditUndoRedo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle)
      : handle_(handle.weak_from_this()), editor_(static_cast<Editor&>(editor)) {}

  std::shared_ptr<CJXQPDF_EditHandle> handle() const { return handle_.lock(); }  // null: the page was closed

  bool Undo() final {
    const auto handle = handle_.lock();
    if (!handle || !handle->GetPDFPage()) return false;
    was_undone_ = true;
    RestoreBefore(*handle);
    editor_.MarkDirty(handle->page, handle->kind);
    return true;
  }
  bool Redo() final {
    const auto handle = handle_.lock();
    if (!handle || !handle->GetPDFPage()) return false;
    if (!was_undone_) return true;
    ApplyAfter(*handle);
    editor_.MarkDirty(handle->page, handle->kind);
    return true;
  }

 protected:
  virtual void RestoreBefore(CJXQPDF_EditHandle& handle) = 0;
  virtual void ApplyAfter(CJXQPDF_EditHandle& handle) = 0;

  Editor& editor() const { return editor_; }
  void Apply(CJXQPDF_EditHandle& handle, base::FunctionRef<void()> change) const {
    editors::ApplyUndo(editor_, handle, is_grouped_, change);
  }

 private:
  const std::weak_ptr<CJXQPDF_EditHandle> handle_;
  Editor& editor_;
};

namespace editors {

template <class>
struct SetterTraits;
template <class E, class Result, class Value>
struct SetterTraits<Result (E::*)(CJXQPDF_EditHandle*, Value, Undoable)> {
  using Editor = E;
  using State = std::remove_cvref_t<Value>;
};

}  // namespace editors

// The undo item of a setter `Result Editor::Set(CJXQPDF_EditHandle*, Value, Undoable)`:
//
//   using CJXQPDF_PathLineWidthUndoAction = SetterUndo<&CJXQPDF_PathEditor::SetLineWidth>;
template <auto Setter>
class SetterUndo final
    : public CJXQPDF_ObjEditUndoRedo<typename editors::SetterTraits<decltype(Setter)>::Editor> {
 public:
  using Editor = typename editors::SetterTraits<decltype(Setter)>::Editor;
  using State = typename editors::SetterTraits<decltype(Setter)>::State;

  SetterUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle, State before, State after)
      : CJXQPDF_ObjEditUndoRedo<Editor>(editor, handle),
        before_(std::move(before)),
        after_(std::move(after)) {}

 private:
  void RestoreBefore(CJXQPDF_EditHandle& handle) override { Set(handle, before_); }
  void ApplyAfter(CJXQPDF_EditHandle& handle) override { Set(handle, after_); }
  void Set(CJXQPDF_EditHandle& handle, const State& state) const {
    this->Apply(handle, [&] { (this->editor().*Setter)(&handle, state, editors::Undoable::No); });
  }

  const State before_, after_;
};
