#pragma once

// Where an object lies on its page, and how it is brought elsewhere. Objects in forms follow as the page
// shows them, however the form is scaled, turned or mirrored.

#include <memory>
#include <optional>

#include "base/geometry.h"
#include "editors/handles/edit_handle.h"
#include "editors/objects/object_change.h"
#include "editors/undo/undo_item.h"

namespace editors {

// Null for an object that has none, such as text.
CJXQ_Matrix* MatrixForChange(CJXQPDF_PageObject& object);

// The object's box if its matrix were followed by another one. The object stays as it is.
CJXQ_FloatRect BoxUnder(const CJXQPDF_PageObject& object, const CJXQ_Matrix& then);

// `page_step` is what the object goes through on the page. Answers the same step in the space of its form;
// nothing if the form is flat.
std::optional<CJXQ_Matrix> StepInObjectSpace(const CJXQPDF_EditHandle& handle, const CJXQ_Matrix& page_step);

// The box of the object's form follows its content.
void RefreshForm(CJXQPDF_EditHandle& handle);

// Brings the object and its clip elsewhere. False, and nothing happens, if that is not possible.
bool TransformOnPage(CJXQPDF_EditHandle& handle, const CJXQ_Matrix& page_step);

// An object as it is: place, shape and style, to be restored to the last digit. It shares all that is not
// changed.
struct ObjectState {
  static ObjectState Of(const CJXQPDF_EditHandle& handle);
  void Restore(CJXQPDF_EditHandle& handle) const;

  std::shared_ptr<const CJXQPDF_PageObject> object;
  CJXQPDF_Stream* form_stream = nullptr;   // which other pages may show too
  std::optional<CJXQ_FloatRect> form_box;  // as the form's dictionary has it
};

// Moving an object there and back leaves rounding errors, and a colour may have lost its colour space. This
// adds the exact states to another item.
class ExactUndo final : public CJXQPDF_EditUndoRedo {
 public:
  // The change has been made already.
  ExactUndo(CJXQPDF_EditHandle& handle, const ObjectState& before, std::unique_ptr<CJXQPDF_EditUndoRedo> item)
      : handle_(handle.weak_from_this()),
        before_(before),
        after_(ObjectState::Of(handle)),
        item_(std::move(item)) {}

  bool Undo() override { return Run(&IJXQPDF_EditUndoRedo::Undo, before_); }
  bool Redo() override { return Run(&IJXQPDF_EditUndoRedo::Redo, after_); }
  void MarkDone() override {
    CJXQPDF_EditUndoRedo::MarkDone();
    item_->MarkDone();
  }
  bool CollectPageIndices(std::set<int>& pages) override { return item_->CollectPageIndices(pages); }

 private:
  bool Run(bool (IJXQPDF_EditUndoRedo::*step)(), const ObjectState& state) {
    if (!((*item_).*step)()) return false;
    if (const auto handle = handle_.lock(); handle && handle->IsValid()) state.Restore(*handle);
    return true;
  }

  const std::weak_ptr<CJXQPDF_EditHandle> handle_;
  const ObjectState before_, after_;
  const std::unique_ptr<CJXQPDF_EditUndoRedo> item_;
};

// Ends a change whose undo item is Item(editor, handle, states...).
template <class Item, class... States>
bool DoneExactly(ObjectChange& change, IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle, bool record,
                 const ObjectState& before, States&&... states) {
  if (!record) return true;
  return change.Finish(std::make_unique<ExactUndo>(
      handle, before, std::make_unique<Item>(editor, handle, std::forward<States>(states)...)));
}

}  // namespace editors
