#pragma once

// A caller's own step, run on the finished tree.

#include <memory>

#include "layout/steps/processor.h"

namespace layout {

// What a task may do to the tree.
class IJXQDFLR_SEOperation {
 public:
  // Returns into how many parts the element can be split; 1 when it cannot.
  virtual int GetSplitCount(const CJXQDFLR_StructureElement* element) = 0;
  // Moves the parts from `index` on into a new sibling right behind the element. Null when that cannot be
  // done.
  virtual CJXQDFLR_StructureElement* SplitAt(CJXQDFLR_StructureElement* element, int index) = 0;

 protected:
  ~IJXQDFLR_SEOperation() = default;
};

class IJXQDFLR_UserTask {
 public:
  virtual ~IJXQDFLR_UserTask() = default;

  // This is called again at once for as long as it answers kToBeContinued: a task cannot pause the job.
  virtual Status Run(CJXQDFLR_StructureElement* root, IJXQDFLR_SEOperation& operation,
                     IJXQDFLR_CallBack* callback) = 0;
};

class CJXQDFLR_UserTaskProcessor final : public Step<> {
 public:
  explicit CJXQDFLR_UserTaskProcessor(std::unique_ptr<IJXQDFLR_UserTask> task) : task_(std::move(task)) {}

 private:
  Status Run(IJXQDFLR_CallBack* callback) override;

  std::unique_ptr<IJXQDFLR_UserTask> task_;
};

}  // namespace layout
