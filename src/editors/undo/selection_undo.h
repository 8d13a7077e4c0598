#pragma once

// Undo items that restore the selection or the focus, and items for objects that were moved to another page.

#include <memory>

#include "editors/undo/undo_item.h"

// What a change did to a selection.
enum class SelectionChange { None = 0, Removed = 1, Restored = 2, Cleared = 3 };

class CJXQPDF_SelectionRedoUndo final : public CJXQPDF_EditUndoRedo {
 public:
  // Undo and Redo repaint both rectangles. `selection` may be null; the item does nothing then.
  CJXQPDF_SelectionRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_MixedEditHandle* selection,
                            const CJXQ_FloatRect& first, const CJXQ_FloatRect& second,
                            SelectionChange change = SelectionChange::None);

  bool Undo() override { return Run(/*redo=*/false); }
  bool Redo() override { return Run(/*redo=*/true); }

 private:
  bool Run(bool redo);

  IJXQPDF_EditorBase& editor_;
  std::weak_ptr<CJXQPDF_EditHandle> selection_;
  CJXQPDF_MixedEditHandle::Snapshot snapshot_;
  CJXQ_FloatRect area_;
  const SelectionChange change_;
};

// Moves the focus from one handle to another. Either may be null.
class CJXQPDF_EditFocusChangeRedoUndo final : public CJXQPDF_EditUndoRedo {
 public:
  CJXQPDF_EditFocusChangeRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle* before,
                                  CJXQPDF_EditHandle* after, const CJXQ_FloatRect& repaint);

  bool Undo() override { return Focus(before_); }
  bool Redo() override { return Focus(after_); }

 private:
  struct Target {
    explicit Target(CJXQPDF_EditHandle* target)
        : handle(target ? target->weak_from_this() : std::weak_ptr<CJXQPDF_EditHandle>()), is_none(!target) {}
    std::weak_ptr<CJXQPDF_EditHandle> handle;
    bool is_none;
  };
  bool Focus(const Target& target);

  IJXQPDF_EditorBase& editor_;
  const std::weak_ptr<CJXQPDF_EditHandle> alive_;  // expires with the manager
  const Target before_, after_;
  const CJXQ_FloatRect repaint_;
};

// Moves an object to another page. The copy is on that page already; the source is removed when the host
// calls Redo for the first time.
class CJXQPDF_MoveObjCrossPageRedoUndo final : public CJXQPDF_EditUndoRedo {
 public:
  CJXQPDF_MoveObjCrossPageRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& source,
                                   CJXQPDF_EditHandle& target);

  bool Undo() override;
  bool Redo() override;
  bool CollectPageIndices(std::set<int>& pages) override;

 private:
  bool Exchange(CJXQPDF_EditHandle& out, CJXQPDF_EditHandle& in, size_t* out_index, size_t in_index);

  IJXQPDF_EditorBase& editor_;
  const std::weak_ptr<CJXQPDF_EditHandle> source_, target_;
  size_t index_ = 0;  // of the source on its page
};

class CJXQPDF_MoveSelectionCrossPageRedoUndo final : public CJXQPDF_EditUndoRedo {
 public:
  using Snapshot = CJXQPDF_MixedEditHandle::Snapshot;
  CJXQPDF_MoveSelectionCrossPageRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_MixedEditHandle& selection,
                                         Snapshot before, Snapshot after)
      : editor_(editor),
        selection_(selection.weak_from_this()),
        before_(std::move(before)),
        after_(std::move(after)) {}

  bool Undo() override { return Show(after_, before_); }
  bool Redo() override { return Show(before_, after_); }

 private:
  bool Show(const Snapshot& from, const Snapshot& to);

  IJXQPDF_EditorBase& editor_;
  const std::weak_ptr<CJXQPDF_EditHandle> selection_;
  const Snapshot before_, after_;
};

// The same for a block of text, which is deleted on one page and comes to the other by undoing a deletion
// there.
class CJXQPDF_MoveTextCrossPageRedoUndo final : public CJXQPDF_EditUndoRedo {
 public:
  // The last two are the undo items for deleting either block.
  CJXQPDF_MoveTextCrossPageRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& source,
                                    CJXQPDF_EditHandle& target,
                                    std::unique_ptr<CJXQPDF_EditUndoRedo> delete_source,
                                    std::unique_ptr<CJXQPDF_EditUndoRedo> delete_target);

  bool Undo() override;
  bool Redo() override;
  void MarkDone() override;
  bool CollectPageIndices(std::set<int>& pages) override;

 private:
  IJXQPDF_EditorBase& editor_;
  const std::weak_ptr<CJXQPDF_EditHandle> source_, target_;
  const std::unique_ptr<CJXQPDF_EditUndoRedo> delete_source_, delete_target_;
};
