/*
 * Gathers undo items while groups are open and hands each finished step to the host. Record puts
 * an item into the innermost group, or passes it on if none is open; closing a group turns its
 * items into one item and records that again, so it lands in the enclosing group or with the host.
 * A group item runs its items in one go, with repainting suspended for all but the last.
 */
#include "editors/undo/undo_recorder.h"

#include <algorithm>

#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_turns.h"

CJXQPDF_GroupRedoUndo::CJXQPDF_GroupRedoUndo(CPDFDoc_Environment& environment, std::weak_ptr<void> alive,
                                             Items items, bool reverse_undo, bool last_item_last)
    : environment_(environment),
      alive_(std::move(alive)),
      items_(std::move(items)),
      reverse_undo_(reverse_undo),
      last_item_last_(last_item_last) {}

bool CJXQPDF_GroupRedoUndo::Undo() {
  if (alive_.expired()) return false;
  was_undone_ = true;
  std::vector<IJXQPDF_EditUndoRedo*> order;
  for (const auto& item : items_) order.push_back(item.get());
  // With both flags, items a, b, c are undone as b, a, c: the range to reverse stops before c. The
  // size check keeps end() - 1 from being formed on an empty list.
  if (reverse_undo_)
    std::reverse(order.begin(), last_item_last_ && order.size() > 1 ? order.end() - 1 : order.end());
  return RunAll(order, &IJXQPDF_EditUndoRedo::Undo);
}

bool CJXQPDF_GroupRedoUndo::Redo() {
  if (alive_.expired()) return false;
  // The host's first call, before any Undo, ends here and reaches none of the items.
  if (!was_undone_) return true;
  std::vector<IJXQPDF_EditUndoRedo*> order;
  for (const auto& item : items_) order.push_back(item.get());
  return RunAll(order, &IJXQPDF_EditUndoRedo::Redo);
}

// Repaints once, at the end. Returns false if the targets of all items are gone; an empty group succeeds.
bool CJXQPDF_GroupRedoUndo::RunAll(const std::vector<IJXQPDF_EditUndoRedo*>& order,
                                   bool (IJXQPDF_EditUndoRedo::*step)()) const {
  if (order.empty()) return true;
  CJXQ_SystemHandler& system = environment_.GetSystemHandler();
  bool has_done_any = false;
  system.SuspendRepaint();
  // The step stands left of ||, so it runs even after an earlier item has succeeded.
  for (size_t i = 0; i + 1 < order.size(); ++i) has_done_any = (order[i]->*step)() || has_done_any;
  system.ResumeRepaint();
  const auto held_back = system.GetHeldBack();  // the last item may change less than those before it
  has_done_any = (order.back()->*step)() || has_done_any;
  for (const auto& [page, area] : held_back) system.RepaintRect(page, area);
  return has_done_any;
}

bool CJXQPDF_GroupRedoUndo::CollectPageIndices(std::set<int>& pages) {
  pages.clear();
  for (const auto& item : items_) {
    // Each item gets a set of its own, because an implementation may clear what it is given, as
    // this one does.
    std::set<int> of_item;
    item->CollectPageIndices(of_item);
    pages.merge(of_item);
  }
  return true;
}

bool EditUndoRecorder::Record(std::unique_ptr<IJXQPDF_EditUndoRedo> item, bool at_front) {
  if (open_groups_.empty()) {
    HandOver(std::move(item));
    return true;
  }
  // Looks at all open groups, not just the innermost: an item in a group for one object must still
  // leave repainting to a group of several around it.
  const bool is_shown_by_group =
      std::ranges::any_of(open_groups_, [](const Group& open) { return open.kind == Items::OfSeveral; });
  auto* const own_item = dynamic_cast<CJXQPDF_EditUndoRedo*>(item.get());
  if (own_item && is_shown_by_group) own_item->MarkDone();
  CJXQPDF_GroupRedoUndo::Items& group = open_groups_.back().items;
  group.insert(at_front ? group.begin() : group.end(), std::move(item));
  return true;
}

void EditUndoRecorder::CloseGroup(bool reverse_undo, bool last_item_last) {
  if (open_groups_.empty()) return;
  // A drawing may have a million objects, and each one that is moved gets a group for the table around it.
  if (Group& group = open_groups_.back(); group.kind == Items::OfOneObject && group.items.size() == 1) {
    // The item is moved out before pop_back destroys the group, and the group is gone before
    // Record, which would otherwise put the item back into it.
    std::unique_ptr<IJXQPDF_EditUndoRedo> item = std::move(group.items.front());
    open_groups_.pop_back();
    Record(std::move(item));
    return;
  }
  Record(TakeGroup(reverse_undo, last_item_last));
}

void EditUndoRecorder::TakeBackGroup(bool reverse_undo, bool last_item_last) {
  // The group is already off the stack when its items are undone, and it is destroyed right after.
  if (!open_groups_.empty()) TakeGroup(reverse_undo, last_item_last)->Undo();
}

std::unique_ptr<CJXQPDF_GroupRedoUndo> EditUndoRecorder::TakeGroup(bool reverse_undo, bool last_item_last) {
  // The weak pointer made from alive_ expires with this recorder; from then on the group's Undo
  // and Redo return false without using the environment.
  auto group = std::make_unique<CJXQPDF_GroupRedoUndo>(
      environment_, alive_, std::move(open_groups_.back().items), reverse_undo, last_item_last);
  open_groups_.pop_back();
  return group;
}

void EditUndoRecorder::HandOver(std::unique_ptr<IJXQPDF_EditUndoRedo> item) const {
  environment_.GetPageTurns().Record(std::move(item));
}
