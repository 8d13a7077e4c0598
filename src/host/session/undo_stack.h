#pragma once

#include <memory>
#include <vector>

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

  bool Record(std::unique_ptr<IJXQPDF_EditUndoRedo> item) override {
    if (!item->Redo()) return false;
    if (open_steps_ == 0) ++step_;
    items_.resize(done_);
    items_.push_back({std::move(item), step_});
    ++done_;
    return true;
  }

  // Takes back one step; items whose target is gone are passed over. False if there is none left.
  bool Undo() {
    bool undone = false;
    while (done_ > 0 && (!undone || items_[done_ - 1].step == items_[done_].step)) {
      if (items_[--done_].change->Undo()) undone = true;
    }
    return undone;
  }
  bool Redo() {
    bool redone = false;
    while (done_ < items_.size() && (!redone || items_[done_].step == items_[done_ - 1].step)) {
      if (items_[done_++].change->Redo()) redone = true;
    }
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
};

}  // namespace host
