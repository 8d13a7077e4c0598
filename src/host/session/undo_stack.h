#pragma once

#include <memory>
#include <vector>

#include "base/scope_exit.h"
#include "pdf/interaction/change.h"

namespace host {

// What the user can undo. An item is carried out when it is recorded.
class UndoStack final : public pdf::UndoRecorder {
 public:
  // All that is recorded while it lives is one step.
  class Step {
   public:
    explicit Step(UndoStack& stack) : stack_(stack) {
      if (stack_.open_steps_++ == 0) ++stack_.step_;
    }
    Step(const Step&) = delete;
    Step& operator=(const Step&) = delete;
    ~Step() { --stack_.open_steps_; }

   private:
    UndoStack& stack_;
  };

  // What comes while a step is undone or redone, such as the value of a field that is left for it, becomes a
  // step before that one, and all that was undone can still be redone.
  bool Record(std::unique_ptr<IJXQPDF_EditUndoRedo> item) override {
    if (!item->Redo()) return false;
    if (open_steps_ == 0) ++step_;
    if (!is_running_) items_.resize(done_);
    items_.insert(items_.begin() + static_cast<ptrdiff_t>(done_++), {std::move(item), step_});
    return true;
  }

  bool CanUndo() const { return done_ > 0; }
  bool CanRedo() const { return done_ < items_.size(); }

  // Takes back one step. False if there is none left, or if its target is gone: then nothing happens, for an
  // older change must not go in its place, and the next call goes on with that one.
  bool Undo() {
    while (done_ > 0 && items_[done_ - 1].change->IsCovered()) --done_;
    size_t count = 0;
    while (count < done_ && items_[done_ - 1 - count].step == items_[done_ - 1].step) ++count;
    done_ -= count;
    const base::ScopedValue running(is_running_, true);
    bool undone = false;
    for (size_t i = count; i-- > 0;) undone |= items_[done_ + i].change->Undo();
    return undone;
  }
  bool Redo() {
    while (done_ < items_.size() && items_[done_].change->IsCovered()) ++done_;
    size_t count = 0;
    while (done_ + count < items_.size() && items_[done_ + count].step == items_[done_].step) ++count;
    const base::ScopedValue running(is_running_, true);
    bool redone = false;
    for (size_t i = 0; i < count; ++i) redone |= items_[done_ + i].change->Redo();
    done_ += count;
    return redone;
  }

 private:
  struct Item {
    std::unique_ptr<IJXQPDF_EditUndoRedo> change;
    int step;
  };
  std::vector<Item> items_;
  size_t done_ = 0;  // those behind have been undone
  int open_steps_ = 0;
  int step_ = 0;
  bool is_running_ = false;  // a step is being undone or redone
};

}  // namespace host
