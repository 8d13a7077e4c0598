#pragma once

// Measures and transforms objects as the page shows them, also within forms that are scaled, turned or
// mirrored.

#include <memory>
#include <optional>

#include "base/geometry.h"
#include "editors/handles/edit_handle.h"
#include "editors/objects/object_change.h"
#include "editors/undo/undo_item.h"

namespace editors {

// Returns null for an object without a matrix, such as text.
CJXQ_Matrix* MatrixForChange(CJXQPDF_PageObject& object);

// Returns the box that the object would have after another transformation. The object is not changed.
CJXQ_FloatRect BoxUnder(const CJXQPDF_PageObject& object, const CJXQ_Matrix& then);

// Converts a transformation of the page into the space of the form that contains the object. Returns nothing
// if the matrix of the form can't be inverted.
std::optional<CJXQ_Matrix> StepInObjectSpace(const CJXQPDF_EditHandle& handle, const CJXQ_Matrix& page_step);

// Adapts the box of the form that contains the object to its content.
void RefreshForm(CJXQPDF_EditHandle& handle);
// Does so only if the object, which has just been put into the form, does not fit. That is much faster for
// thousands of them.
void MakeRoomInForm(CJXQPDF_EditHandle& handle);

// Transforms the object and its clip path. Returns false, without a change, if that is not possible.
bool TransformOnPage(CJXQPDF_EditHandle& handle, const CJXQ_Matrix& page_step);

// The complete state of an object, which can be restored exactly. It shares unchanged data with the object.
struct ObjectState {
  static ObjectState Of(const CJXQPDF_EditHandle& handle);
  void Restore(CJXQPDF_EditHandle& handle) const;

  std::unique_ptr<const CJXQPDF_PageObject> object;
  CJXQPDF_Stream* form_stream = nullptr;   // other pages may use it too
  std::optional<CJXQ_FloatRect> form_box;  // from the dictionary of the form
};

// Undoes a change by another item, and then restores the exact state. Moving an object back, for instance,
// leaves rounding errors, and a changed colour may have lost its colour space.
class ExactUndo final : public CJXQPDF_EditUndoRedo {
 public:
  ExactUndo(CJXQPDF_EditHandle& handle, ObjectState before, std::unique_ptr<CJXQPDF_EditUndoRedo> item)
      : handle_(handle.weak_from_this()), other_state_(std::move(before)), item_(std::move(item)) {}

  bool Undo() override { return Run(&IJXQPDF_EditUndoRedo::Undo, /*undone=*/true); }
  bool Redo() override { return Run(&IJXQPDF_EditUndoRedo::Redo, /*undone=*/false); }
  void MarkDone() override {
    CJXQPDF_EditUndoRedo::MarkDone();
    item_->MarkDone();
  }
  bool CollectPageIndices(std::set<int>& pages) override { return item_->CollectPageIndices(pages); }
  std::shared_ptr<CJXQPDF_EditHandle> handle() const { return handle_.lock(); }

 private:
  bool Run(bool (IJXQPDF_EditUndoRedo::*step)(), bool undone) {
    const auto handle = handle_.lock();
    const bool has_state = handle && handle->IsValid() && undone != was_undone_;
    ObjectState state = has_state ? ObjectState::Of(*handle) : ObjectState();
    if (!((*item_).*step)()) return false;
    if (!has_state) return true;
    other_state_.Restore(*handle);
    other_state_ = std::move(state);
    was_undone_ = undone;
    return true;
  }

  const std::weak_ptr<CJXQPDF_EditHandle> handle_;
  // Before the change, or after it while it is undone. The object itself has the other one, which saves a
  // copy of each of the thousands of objects that may be changed at once.
  ObjectState other_state_;
  const std::unique_ptr<CJXQPDF_EditUndoRedo> item_;
};

// Ends a change and records ExactUndo with the item Item(editor, handle, states...).
template <class Item, class... States>
bool DoneExactly(ObjectChange& change, IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle,
                 Undoable undoable, ObjectState before, States&&... states) {
  if (undoable == Undoable::No) return true;
  return change.Finish(std::make_unique<ExactUndo>(
      handle, std::move(before), std::make_unique<Item>(editor, handle, std::forward<States>(states)...)));
}

}  // namespace editors
