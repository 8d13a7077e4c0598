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

  bool CanUndo() const { return done_ > 0; }
  bool CanRedo() const { return done_ < items_.size(); }

  // Takes back one step. False if there is none left, or if its target is gone: then nothing happens, for an
  // older change must not go in its place, and the next call goes on with that one.
  bool Undo() {
    while (done_ > 0 && items_[done_ - 1].change->IsCovered()) --done_;
    const int step = done_ > 0 ? items_[done_ - 1].step : 0;
    bool undone = false;
    while (done_ > 0 && items_[done_ - 1].step == step) undone |= items_[--done_].change->Undo();
    return undone;
  }
  bool Redo() {
    while (done_ < items_.size() && items_[done_].change->IsCovered()) ++done_;
    const int step = done_ < items_.size() ? items_[done_].step : 0;
    bool redone = false;
    while (done_ < items_.size() && items_[done_].step == step) redone |= items_[done_++].change->Redo();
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
