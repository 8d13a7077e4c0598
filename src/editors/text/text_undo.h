#pragma once

// Undo items of text blocks. A block that was deleted, merged away or not yet pasted stays in the registry; a
// flag of its handle decides whether it is there.

#include <vector>

#include "editors/handles/layer_order.h"
#include "editors/undo/object_undo.h"
#include "pdf/edit/text_slice.h"

class CJXQPDF_TextEditor;

// One step of the edit engine of a block's section, which has done it already.
class CJXQPDF_TextEditRedoUndo : public CJXQPDF_EditUndoRedo {
 public:
  CJXQPDF_TextEditRedoUndo(CJXQPDF_TextEditor& editor, CJXQPDF_EditHandle& handle);
  bool Undo() override;
  bool Redo() override;

 protected:
  // Null once the block's page was closed.
  std::shared_ptr<CJXQPDF_EditHandle> GetHandle() const;
  CJXQPDF_TextEditor& editor() const { return editor_; }

 private:
  bool Step(bool redo);

  CJXQPDF_TextEditor& editor_;
  const std::weak_ptr<CJXQPDF_EditHandle> handle_;
};

class CJXQPDF_TextDeleteRedoUndo : public CJXQPDF_TextEditRedoUndo {
 public:
  using CJXQPDF_TextEditRedoUndo::CJXQPDF_TextEditRedoUndo;
  bool Undo() override { return Show(true); }
  bool Redo() override { return Show(false); }

  // False if that is so already.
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

// Lines that break elsewhere and back again may stand otherwise than they did.
class CJXQPDF_TextResizeRedoUndo final : public CJXQPDF_ObjResizeUndoAction {
 public:
  // `lines`: as they were before.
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

// Several blocks became one, or one became several.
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

// Scanned text: the block is rebuilt from the scan the next time that it is left.
class CJXQPDF_TextRestoreRedoUndo final : public CJXQPDF_TextEditRedoUndo {
 public:
  using CJXQPDF_TextEditRedoUndo::CJXQPDF_TextEditRedoUndo;
  bool Undo() override;
  bool Redo() override;
};

// Puts a selection back that belongs to the steps around it: of characters, or none in all blocks of a
// selection.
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

// Tells the application that the page has changed.
class CJXQPDF_TextPageRefreshUndoAction final : public CJXQPDF_ObjEditUndoRedo<IJXQPDF_EditorBase> {
 public:
  using CJXQPDF_ObjEditUndoRedo::CJXQPDF_ObjEditUndoRedo;

 private:
  void RestoreBefore(CJXQPDF_EditHandle& handle) override { editors::NotifyHostPageChanged(handle.page); }
  void ApplyAfter(CJXQPDF_EditHandle& handle) override { RestoreBefore(handle); }
};
