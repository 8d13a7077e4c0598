#pragma once

// Hands undo items to the host, or collects them until a command that changes several things has ended.

#include <memory>
#include <vector>

#include "editors/undo/undo_item.h"

// One step made of several items.
class CJXQPDF_GroupRedoUndo final : public CJXQPDF_EditUndoRedo {
 public:
  using Items = std::vector<std::unique_ptr<IJXQPDF_EditUndoRedo>>;

  // Undone in their order; with `reverse_undo` from the last to the first, but then with `last_item_last` the
  // last one comes at the end. `alive` expires with the environment.
  CJXQPDF_GroupRedoUndo(CPDFDoc_Environment& environment, std::weak_ptr<void> alive, Items items,
                        bool reverse_undo, bool last_item_last);

  bool Undo() override;
  bool Redo() override;
  bool CollectPageIndices(std::set<int>& pages) override;

 private:
  bool RunAll(const std::vector<IJXQPDF_EditUndoRedo*>& order, bool (IJXQPDF_EditUndoRedo::*step)()) const;

  CPDFDoc_Environment& environment_;
  const std::weak_ptr<void> alive_;
  const Items items_;
  const bool reverse_undo_, last_item_last_;
};

class EditUndoRecorder {
 public:
  explicit EditUndoRecorder(CPDFDoc_Environment& environment) : environment_(environment) {}

  // Always true. An item that the host has no use for is destroyed.
  bool Record(std::unique_ptr<IJXQPDF_EditUndoRedo> item, bool at_front = false);
  // Groups may lie inside each other.
  void OpenGroup() { open_groups_.emplace_back(); }
  void CloseGroup(bool reverse_undo, bool last_item_last);
  bool IsGroupOpen() const { return !open_groups_.empty(); }

 private:
  void HandOver(std::unique_ptr<IJXQPDF_EditUndoRedo> item) const;

  CPDFDoc_Environment& environment_;
  std::vector<CJXQPDF_GroupRedoUndo::Items> open_groups_;
  const std::shared_ptr<void> alive_ = std::make_shared<int>();
};
