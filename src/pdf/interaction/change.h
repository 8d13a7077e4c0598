#pragma once

// Changes that can be undone.

#include <functional>
#include <memory>
#include <set>
#include <utility>

class IJXQPDF_EditUndoRedo {
 public:
  virtual ~IJXQPDF_EditUndoRedo() = default;
  // Both do nothing and return false once their target is gone.
  virtual bool Undo() = 0;
  virtual bool Redo() = 0;
  // Returns whether the undo stack must pass over this change for now: what was typed into a field that has
  // been left is undone with its value, which is a change of its own.
  virtual bool IsCovered() const { return false; }
  // Finds the pages that the change touches, from 0. False if that is not known.
  virtual bool CollectPageIndices(std::set<int>& pages) {
    pages.clear();
    return true;
  }
};

namespace pdf {

// The host's undo stack. It calls Redo once when it gets an item: only so does the change take place. An item
// may also come while another one is undone or redone, and must not destroy that. Before its user undoes or
// redoes anything, the host calls CPDFSDK_FormFillDoc::StoreChoice.
class UndoRecorder {
 public:
  virtual ~UndoRecorder() = default;
  virtual bool Record(std::unique_ptr<IJXQPDF_EditUndoRedo> item) = 0;
  // What is typed from now on is no longer undone with the text before it.
  virtual void OnEditingEnded() {}
};

// Leads a target from one state to another. Nobody keeps a pointer to the target: `apply` looks it up each
// time, for example by its dictionary, and returns false if it is gone.
template <class State>
class Change final : public IJXQPDF_EditUndoRedo {
 public:
  using Apply = std::function<bool(const State& state)>;
  Change(State before, State after, Apply apply)
      : before_(std::move(before)), after_(std::move(after)), apply_(std::move(apply)) {}

  bool Undo() override { return apply_(before_); }
  bool Redo() override { return apply_(after_); }

 private:
  const State before_, after_;
  const Apply apply_;
};

}  // namespace pdf
