#pragma once

// Passes undo items to the host. While a group is open it collects them, so that they become one undo step.

#include <memory>
#include <vector>

#include "editors/undo/undo_item.h"

// Several items that are one undo step.
class CJXQPDF_GroupRedoUndo final : public CJXQPDF_EditUndoRedo {
 public:
  using Items = std::vector<std::unique_ptr<IJXQPDF_EditUndoRedo>>;

  // Items are undone in their order, or with `reverse_undo` in the opposite one. With `last_item_last` the
  // last item is undone last even then. `alive` expires with the environment.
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

  // Returns true. The item is destroyed if the host keeps no undo history.
  bool Record(std::unique_ptr<IJXQPDF_EditUndoRedo> item, bool at_front = false);
  // Groups can be nested. Who groups several items repaints for all of them, and gives the focus; those of a
  // single object that was changed alone do so by themselves.
  enum class Items : uint8_t { OfSeveral, OfOneObject };
  void OpenGroup(Items items = Items::OfSeveral) { open_groups_.push_back({items, {}}); }
  void CloseGroup(bool reverse_undo, bool last_item_last);
  // Undoes what the group holds, and forgets it.
  void TakeBackGroup(bool reverse_undo, bool last_item_last);
  bool IsGroupOpen() const { return !open_groups_.empty(); }

 private:
  std::unique_ptr<CJXQPDF_GroupRedoUndo> TakeGroup(bool reverse_undo, bool last_item_last);
  void HandOver(std::unique_ptr<IJXQPDF_EditUndoRedo> item) const;

  struct Group {
    Items kind;
    CJXQPDF_GroupRedoUndo::Items items;
  };
  CPDFDoc_Environment& environment_;
  std::vector<Group> open_groups_;
  const std::shared_ptr<void> alive_ = std::make_shared<int>();
};
