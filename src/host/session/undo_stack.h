#pragma once

#include <memory>
#include <vector>

#include "pdf/interaction/change.h"

namespace host {

// What the user can undo. An item is carried out when it is recorded.
class UndoStack final : public pdf::UndoRecorder {
 public:
  bool Record(std::unique_ptr<IJXQPDF_EditUndoRedo> item) override {
    if (!item->Redo()) return false;
    items_.resize(done_);
    items_.push_back(std::move(item));
    ++done_;
    return true;
  }

  // One step; items whose target is gone are passed over. False if there is none left.
  bool Undo() {
    while (done_ > 0) {
      if (items_[--done_]->Undo()) return true;
    }
    return false;
  }
  bool Redo() {
    while (done_ < items_.size()) {
      if (items_[done_++]->Redo()) return true;
    }
    return false;
  }

 private:
  std::vector<std::unique_ptr<IJXQPDF_EditUndoRedo>> items_;
  size_t done_ = 0;  // those behind have been undone
};

}  // namespace host
