#pragma once

#include <memory>
#include <utility>

#include "editors/manager/editor_base.h"

namespace editors {

// A change of one page object by an editor. It knows where the object was, records the undo item, repaints
// both places and keeps the focus:
//
//   ObjectChange change(*this, handle, record);
//   auto* const path = change.Object<CJXQPDF_PathObject>();
//   if (!path) return false;
//   const float before = std::exchange(path->stroke_style.GetModify().line_width, width);
//   path->RecalcBBox();
//   return change.Done<CJXQPDF_PathLineWidthUndoAction>(before, width);
class ObjectChange {
 public:
  // The handle may be null or invalid: there is no object then.
  ObjectChange(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle* handle, bool record);
  ObjectChange(const ObjectChange&) = delete;
  ObjectChange& operator=(const ObjectChange&) = delete;

  explicit operator bool() const { return handle_ != nullptr; }
  // Null if the handle has none of this kind.
  template <class Wanted>
  Wanted* Object() const {
    return handle_ ? dynamic_cast<Wanted*>(handle_->GetPageObject()) : nullptr;
  }
  const CJXQ_FloatRect& OldRect() const { return old_rect_; }

  // Ends the change; without `record` nothing is recorded or repainted. Always true.
  template <class UndoItem, class... States>
  bool Done(States&&... states) {
    if (!record_) return Finish(nullptr);
    return Finish(std::make_unique<UndoItem>(editor_, *handle_, std::forward<States>(states)...));
  }
  // The same for an item that was made already, or for none.
  bool Finish(std::unique_ptr<IJXQPDF_EditUndoRedo> item);

 private:
  IJXQPDF_EditorBase& editor_;
  CJXQPDF_EditHandle* const handle_;  // null if invalid
  const bool record_;
  CJXQ_FloatRect old_rect_;
};

}  // namespace editors
