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

  // Takes back one step; false if there is none left. If its target is gone, nothing happens: an older change
  // must not go in its place.
  bool Undo() {
    while (done_ > 0 && items_[done_ - 1].change->IsCovered()) --done_;
    if (done_ == 0) return false;
    const int step = items_[done_ - 1].step;
    while (done_ > 0 && items_[done_ - 1].step == step) items_[--done_].change->Undo();
    return true;
  }
  bool Redo() {
    while (done_ < items_.size() && items_[done_].change->IsCovered()) ++done_;
    if (done_ == items_.size()) return false;
    const int step = items_[done_].step;
    while (done_ < items_.size() && items_[done_].step == step) items_[done_++].change->Redo();
    return true;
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
