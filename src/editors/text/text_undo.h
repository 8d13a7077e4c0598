#pragma once

// Undo items of text blocks. The handle of a block that was deleted or merged stays in the registry, marked
// as deleted.

#include <vector>

#include "editors/handles/layer_order.h"
#include "editors/section/room_below/room_below.h"
#include "editors/undo/object_undo.h"
#include "pdf/edit/text_slice.h"

class CJXQPDF_TextEditor;

// Undoes one step of the edit engine that belongs to a block.
class CJXQPDF_TextEditRedoUndo : public CJXQPDF_EditUndoRedo {
 public:
  // `pushes` is what the step moves on the page; it may be null.
  CJXQPDF_TextEditRedoUndo(CJXQPDF_TextEditor& editor, CJXQPDF_EditHandle& handle,
                           std::shared_ptr<const editors::Pushes> pushes = {});
  bool Undo() override;
  bool Redo() override;

 protected:
  // Returns null if the page of the block was closed.
  std::shared_ptr<CJXQPDF_EditHandle> GetHandle() const;
  CJXQPDF_TextEditor& editor() const { return editor_; }

 private:
  bool Step(bool redo);

  CJXQPDF_TextEditor& editor_;
  const std::weak_ptr<CJXQPDF_EditHandle> handle_;
  const std::shared_ptr<const editors::Pushes> pushes_;
};

class CJXQPDF_TextDeleteRedoUndo : public CJXQPDF_TextEditRedoUndo {
 public:
  using CJXQPDF_TextEditRedoUndo::CJXQPDF_TextEditRedoUndo;
  bool Undo() override { return Show(true); }
  bool Redo() override { return Show(false); }

  // Returns false if nothing changes.
  static bool SetDeleted(CJXQPDF_EditHandle& handle, bool deleted);

 protected:
  bool Show(bool shown);
};

class CJXQPDF_TextPasteRedoUndo final : public CJXQPDF_TextDeleteRedoUndo {
 public:
  using CJXQPDF_TextDeleteRedoUndo::CJXQPDF_TextDeleteRedoUndo;
  bool Undo() override;
  bool Redo() override;
};

class CJXQPDF_TextLayerEditRedoUndo final : public CJXQPDF_TextEditRedoUndo {
 public:
  CJXQPDF_TextLayerEditRedoUndo(CJXQPDF_TextEditor& editor, CJXQPDF_EditHandle& handle,
                                EditHandleLayerOrder& order, int before, int after, int position_before)
      : CJXQPDF_TextEditRedoUndo(editor, handle),
        order_(order),
        before_(before),
        after_(after),
        position_before_(position_before) {}
  bool Undo() override;
  bool Redo() override;

 private:
  bool SetLayer(int layer);

  EditHandleLayerOrder& order_;
  const int before_, after_;
  const int position_before_;  // see CJXQPDF_PageSectionEdit::GetObjectPosition
};

// Restores the lines of a resized block exactly. Typesetting the text anew might place them differently.
class CJXQPDF_TextResizeRedoUndo final : public CJXQPDF_ObjResizeUndoAction {
 public:
  // `lines` are the former lines.
  CJXQPDF_TextResizeRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle,
                             const CJXQ_FloatRect& before, const CJXQ_FloatRect& after, bool binds_to_table,
                             pdf::TypesetState lines)
      : CJXQPDF_ObjResizeUndoAction(editor, handle, before, after, binds_to_table),
        lines_before_(std::move(lines)) {}

 private:
  void Resize(CJXQPDF_EditHandle& handle, bool back) override;

  const pdf::TypesetState lines_before_;
  pdf::TypesetState lines_after_;
};

// Undoes the merging of several blocks into one, or the splitting of one into several.
class CJXQPDF_TextMergeSplitRedoUndo final : public CJXQPDF_TextEditRedoUndo {
 public:
  CJXQPDF_TextMergeSplitRedoUndo(CJXQPDF_TextEditor& editor, CJXQPDF_EditHandle& whole,
                                 std::vector<std::weak_ptr<CJXQPDF_EditHandle>> parts, bool merged)
      : CJXQPDF_TextEditRedoUndo(editor, whole), parts_(std::move(parts)), merged_(merged) {}
  bool Undo() override;
  bool Redo() override;

 private:
  bool ShowWhole(bool whole_shown);

  const std::vector<std::weak_ptr<CJXQPDF_EditHandle>> parts_;
  const bool merged_;
};

// Makes a scanned text restore its part of the scan when it loses the focus next.
class CJXQPDF_TextRestoreRedoUndo final : public CJXQPDF_TextEditRedoUndo {
 public:
  using CJXQPDF_TextEditRedoUndo::CJXQPDF_TextEditRedoUndo;
  bool Undo() override;
  bool Redo() override;
};

// Restores the selection of characters that other items of its group need; none for a selection of several
// blocks.
class CJXQPDF_TextSelectRedoUndo final : public CJXQPDF_EditUndoRedo {
 public:
  CJXQPDF_TextSelectRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle)
      : editor_(editor), handle_(handle.weak_from_this()) {}
  CJXQPDF_TextSelectRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle, int start, int end)
      : editor_(editor), handle_(handle.weak_from_this()), start_(start), end_(end), selects_(true) {}
  bool Undo() override { return Select(); }
  bool Redo() override { return Select(); }

 private:
  bool Select();

  IJXQPDF_EditorBase& editor_;
  const std::weak_ptr<CJXQPDF_EditHandle> handle_;
  const int start_ = 0, end_ = 0;
  const bool selects_ = false;
};

// Tells the application that the page has changed, when it is undone or redone.
class CJXQPDF_TextPageRefreshUndoAction final : public CJXQPDF_ObjEditUndoRedo<IJXQPDF_EditorBase> {
 public:
  using CJXQPDF_ObjEditUndoRedo::CJXQPDF_ObjEditUndoRedo;

 private:
  void RestoreBefore(CJXQPDF_EditHandle& handle) override { editors::NotifyHostPageChanged(handle.page); }
  void ApplyAfter(CJXQPDF_EditHandle& handle) override { RestoreBefore(handle); }
};
