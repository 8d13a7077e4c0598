#pragma once

// Undo items for changes of a whole object. They call the operations of the editor.

#include "editors/handles/layer_order.h"
#include "editors/undo/undo_item.h"

using ObjectUndoItem = CJXQPDF_ObjEditUndoRedo<IJXQPDF_EditorBase>;

class CJXQPDF_ObjDeleteUndoAction : public ObjectUndoItem {
 public:
  // `index` is the former index of the object in its list.
  CJXQPDF_ObjDeleteUndoAction(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle, size_t index)
      : ObjectUndoItem(editor, handle), index_(index) {}

 protected:
  void RestoreBefore(CJXQPDF_EditHandle& handle) override { PutBack(handle); }
  void ApplyAfter(CJXQPDF_EditHandle& handle) override { TakeOff(handle); }
  void PutBack(CJXQPDF_EditHandle& handle);
  void TakeOff(CJXQPDF_EditHandle& handle);

 private:
  const size_t index_;
};

class CJXQPDF_ObjAddUndoAction : public CJXQPDF_ObjDeleteUndoAction {
 public:
  CJXQPDF_ObjAddUndoAction(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle)
      : CJXQPDF_ObjDeleteUndoAction(editor, handle, 0) {}

 protected:
  void RestoreBefore(CJXQPDF_EditHandle& handle) override { TakeOff(handle); }
  void ApplyAfter(CJXQPDF_EditHandle& handle) override { PutBack(handle); }
};

class CJXQPDF_ObjLayerEditUndoAction final : public ObjectUndoItem {
 public:
  CJXQPDF_ObjLayerEditUndoAction(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle,
                                 EditHandleLayerOrder& order, int before, int after);

 private:
  void RestoreBefore(CJXQPDF_EditHandle& handle) override;
  void ApplyAfter(CJXQPDF_EditHandle& handle) override;

  EditHandleLayerOrder& order_;
  const int before_, after_;
  std::optional<editors::ListPlace> place_before_, place_after_;
};

// Makes a scanned object restore its part of the scan when it is selected next.
class CJXQPDF_ObjRestoreRedoUndo final : public ObjectUndoItem {
 public:
  CJXQPDF_ObjRestoreRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle)
      : ObjectUndoItem(editor, handle) {
    was_undone_ = true;
  }

 private:
  void RestoreBefore(CJXQPDF_EditHandle& handle) override { SetFlagBits(handle.flags, kBits); }
  void ApplyAfter(CJXQPDF_EditHandle& handle) override { ClearFlagBits(handle.flags, kBits); }

  static constexpr uint32_t kBits =
      editors::handle_flag::kRebuildOnDeselect | editors::handle_flag::kRestoreState;
};

class CJXQPDF_ObjMoveUndoAction final : public ObjectUndoItem {
 public:
  CJXQPDF_ObjMoveUndoAction(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle,
                            const CJXQ_FloatRect& before, const CJXQ_FloatRect& after, bool binds_to_table)
      : ObjectUndoItem(editor, handle), before_(before), after_(after), binds_to_table_(binds_to_table) {}

 private:
  void RestoreBefore(CJXQPDF_EditHandle& handle) override { Move(handle, /*back=*/true); }
  void ApplyAfter(CJXQPDF_EditHandle& handle) override { Move(handle, /*back=*/false); }
  void Move(CJXQPDF_EditHandle& handle, bool back);

  const CJXQ_FloatRect before_, after_;
  const bool binds_to_table_;
  CJXQ_PointF way_ = {after_.left - before_.left, after_.top - before_.top};  // that a text went last
};

class CJXQPDF_ObjResizeUndoAction : public ObjectUndoItem {
 public:
  CJXQPDF_ObjResizeUndoAction(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle,
                              const CJXQ_FloatRect& before, const CJXQ_FloatRect& after, bool binds_to_table)
      : ObjectUndoItem(editor, handle), before_(before), after_(after), binds_to_table_(binds_to_table) {}

 protected:
  // This is called while the handle is selected.
  virtual void Resize(CJXQPDF_EditHandle& handle, bool back);

 private:
  void RestoreBefore(CJXQPDF_EditHandle& handle) override { ResizeSelected(handle, /*back=*/true); }
  void ApplyAfter(CJXQPDF_EditHandle& handle) override { ResizeSelected(handle, /*back=*/false); }
  void ResizeSelected(CJXQPDF_EditHandle& handle, bool back);

  const CJXQ_FloatRect before_, after_;
  const bool binds_to_table_;
};

class CJXQPDF_ObjRotateUndoAction final : public ObjectUndoItem {
 public:
  // `text_rect` is the former place of a text block.
  CJXQPDF_ObjRotateUndoAction(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle, float degrees,
                              const CJXQ_FloatRect& centre, bool binds_to_table,
                              const CJXQ_FloatRect& text_rect = {})
      : ObjectUndoItem(editor, handle),
        degrees_(degrees),
        centre_(centre),
        text_rect_(text_rect),
        binds_to_table_(binds_to_table) {}

 private:
  void RestoreBefore(CJXQPDF_EditHandle& handle) override { Rotate(handle, -degrees_, text_rect_); }
  void ApplyAfter(CJXQPDF_EditHandle& handle) override { Rotate(handle, degrees_, {}); }
  void Rotate(CJXQPDF_EditHandle& handle, float degrees, const CJXQ_FloatRect& text_rect) const;

  const float degrees_;
  const CJXQ_FloatRect centre_, text_rect_;
  const bool binds_to_table_;
};

// Mirrors the object, both to undo and to redo.
class CJXQPDF_ObjReverseUndoAction final : public ObjectUndoItem {
 public:
  CJXQPDF_ObjReverseUndoAction(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle, bool vertical)
      : ObjectUndoItem(editor, handle), vertical_(vertical) {}

 private:
  void RestoreBefore(CJXQPDF_EditHandle& handle) override {
    Apply(handle, [&] { editor().Flip(&handle, vertical_, editors::Undoable::No); });
  }
  void ApplyAfter(CJXQPDF_EditHandle& handle) override { RestoreBefore(handle); }

  const bool vertical_;
};

using CJXQPDF_ObjOpacityUndoAction = SetterUndo<&IJXQPDF_EditorBase::SetOpacity>;

// Repaints two areas after the other items of its group.
class CJXQPDF_ObjRefreshUndoAction final : public ObjectUndoItem {
 public:
  CJXQPDF_ObjRefreshUndoAction(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle, CJXQ_FloatRect first,
                               const CJXQ_FloatRect& second)
      : ObjectUndoItem(editor, handle), area_(first) {
    area_.UnionNonEmpty(second);
  }

 private:
  void RestoreBefore(CJXQPDF_EditHandle& handle) override { editor().InvalidateArea(handle.page, area_); }
  void ApplyAfter(CJXQPDF_EditHandle& handle) override { RestoreBefore(handle); }

  CJXQ_FloatRect area_;
};

// Replaces an object by another one, on the page and in the selection.
class CJXQPDF_ObjReplaceUndoAction : public ObjectUndoItem {
 public:
  // `selection` contained the old object; it may be null.
  CJXQPDF_ObjReplaceUndoAction(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& old_handle,
                               CJXQPDF_EditHandle& new_handle, bool copies_opacity,
                               CJXQPDF_MixedEditHandle* selection);

 protected:
  void RestoreBefore(CJXQPDF_EditHandle& old_handle) override;
  void ApplyAfter(CJXQPDF_EditHandle& old_handle) override;
  // Replaces `out` by `in` in the selection, and scrolls to the latter.
  void Exchanged(CJXQPDF_EditHandle& out, CJXQPDF_EditHandle& in, const CJXQ_FloatRect& old_rect) const;
  std::shared_ptr<CJXQPDF_EditHandle> new_handle() const { return new_handle_.lock(); }

 private:
  bool Exchange(CJXQPDF_EditHandle& out, CJXQPDF_EditHandle& in, bool copies_opacity) const;

  const std::weak_ptr<CJXQPDF_EditHandle> new_handle_;
  const std::weak_ptr<CJXQPDF_EditHandle> selection_;
  const bool copies_opacity_;
};

// The same for an object in a form that other pages use too, for which this page gets a copy of the form. The
// forms have been exchanged already when the host calls Redo for the first time.
class CJXQPDF_SharedFormObjReplaceUndoAction final : public CJXQPDF_ObjReplaceUndoAction {
 public:
  CJXQPDF_SharedFormObjReplaceUndoAction(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& old_handle,
                                         CJXQPDF_EditHandle& new_handle, bool copies_opacity,
                                         CJXQPDF_MixedEditHandle* selection)
      : CJXQPDF_ObjReplaceUndoAction(editor, old_handle, new_handle, copies_opacity, selection) {
    was_undone_ = true;
  }

 private:
  void RestoreBefore(CJXQPDF_EditHandle& old_handle) override;
  void ApplyAfter(CJXQPDF_EditHandle& old_handle) override;
  void ExchangeForms(CJXQPDF_EditHandle& out, CJXQPDF_EditHandle& in) const;
};
