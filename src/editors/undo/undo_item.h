#pragma once

// Undo items of page content. An editor makes the change first and records the item then:
//
//   RecordUndo(handle->page, std::make_unique<CJXQPDF_ObjReverseUndoAction>(*this, *handle, vertical),
//   handle->kind);
//
// Undoing calls the same operation of the editor, without recording. An item whose handle is gone, since its
// page was closed, does nothing. That a handle exists also means that its editor does: both are the
// manager's.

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
  // It is one step together with others: who undoes them all also shows where.
  virtual void MarkDone() { is_grouped_ = true; }
  bool IsGrouped() const { return is_grouped_; }

 protected:
  bool is_grouped_ = false;
  // The host calls Redo when it gets an item, but the editor has made the change already. So most items
  // ignore Redo until they have been undone.
  bool was_undone_ = false;
};

namespace editors {

// Runs what an undo item does to a handle: under the lock, then shows the place, unless the item is one of a
// group. False, and nothing is done, without a page.
bool ApplyUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle, bool is_grouped,
               base::FunctionRef<void()> change);
// For documents that are not open for editing: the page must be shown anew.
void NotifyHostPageChanged(const CPDFSDK_ViewPage* page);
// The focus stays on what was undone only while content is being edited.
bool KeepsFocus(const CPDFSDK_ViewPage* page);

}  // namespace editors

// A change of one object by one editor.
template <class Editor>
class CJXQPDF_ObjEditUndoRedo : public CJXQPDF_EditUndoRedo {
 public:
  CJXQPDF_ObjEditUndoRedo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle)
      : handle_(handle.weak_from_this()), editor_(static_cast<Editor&>(editor)) {}

  bool Undo() final {
    const auto handle = handle_.lock();
    if (!handle || !handle->GetPDFPage()) return false;
    was_undone_ = true;
    RestoreBefore(*handle);
    return true;
  }
  bool Redo() final {
    const auto handle = handle_.lock();
    if (!handle || !handle->GetPDFPage()) return false;
    if (was_undone_) ApplyAfter(*handle);
    return true;
  }

 protected:
  virtual void RestoreBefore(CJXQPDF_EditHandle& handle) = 0;
  virtual void ApplyAfter(CJXQPDF_EditHandle& handle) = 0;

  Editor& editor() const { return editor_; }
  std::shared_ptr<CJXQPDF_EditHandle> handle() const { return handle_.lock(); }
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
struct SetterTraits<Result (E::*)(CJXQPDF_EditHandle*, Value, bool)> {
  using Editor = E;
  using State = std::remove_cvref_t<Value>;
};

}  // namespace editors

// The undo item of a setter `Result Editor::Set(CJXQPDF_EditHandle*, Value, bool record)`:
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
    this->Apply(handle, [&] { (this->editor().*Setter)(&handle, state, false); });
  }

  const State before_, after_;
};
