#pragma once

#include <memory>
#include <utility>

#include "editors/manager/editor_base.h"

namespace editors {

// A change of one page object by an editor. Done records the undo item, repaints the old and the new place of
// the object, and keeps the focus:
//
//   ObjectChange change(*this, handle, undoable);
//   auto* const path = change.Object<CJXQPDF_PathObject>();
//   if (!path) return false;
//   const float before = std::exchange(path->stroke_style.GetModify().line_width, width);
//   path->RecalcBBox();
//   return change.Done<CJXQPDF_PathLineWidthUndoAction>(before, width);
class ObjectChange {
 public:
  // The handle may be null or invalid. Object returns null then.
  ObjectChange(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle* handle, Undoable undoable);
  ObjectChange(const ObjectChange&) = delete;
  ObjectChange& operator=(const ObjectChange&) = delete;

  explicit operator bool() const { return handle_ != nullptr; }
  // Returns null if the object is of another kind.
  template <class Wanted>
  Wanted* Object() const {
    return handle_ ? dynamic_cast<Wanted*>(handle_->GetPageObject()) : nullptr;
  }
  const CJXQ_FloatRect& OldRect() const { return old_rect_; }

  // Ends the change. If it can't be undone, nothing is recorded or repainted. Returns true.
  template <class UndoItem, class... States>
  bool Done(States&&... states) {
    if (undoable_ == Undoable::No) return Finish(nullptr);
    return Finish(std::make_unique<UndoItem>(editor_, *handle_, std::forward<States>(states)...));
  }
  // Does the same with an undo item that exists already, or is null.
  bool Finish(std::unique_ptr<IJXQPDF_EditUndoRedo> item);

 private:
  IJXQPDF_EditorBase& editor_;
  CJXQPDF_EditHandle* const handle_;  // null if invalid
  const Undoable undoable_;
  CJXQ_FloatRect old_rect_;
};

}  // namespace editors
