/*
 * Runs a caller's task on the result tree until it answers with something other than
 * kToBeContinued. The one operation object lent to all rounds keeps no state.
 */
#include "layout/job/user_task.h"

#include "layout/elements/tree/structure_split.h"
#include "layout/elements/tree/tree_edit.h"

namespace layout {
namespace {

class CJXQDFLR_SEOperation final : public IJXQDFLR_SEOperation {
 public:
  int GetSplitCount(const CJXQDFLR_StructureElement* element) override {
    return element ? GetSplitPartCount(*element) : 1;
  }

  CJXQDFLR_StructureElement* SplitAt(CJXQDFLR_StructureElement* element, int index) override {
    // A split at 0 would leave nothing in front and one at the count nothing behind. A null
    // element counts as 1, so no index passes and the dereference below is never reached.
    if (index <= 0 || index >= GetSplitCount(element)) return nullptr;
    CJXQDFLR_StructureElement* tail = SplitStructureElementAt(*element, index);
    if (!tail) return nullptr;
    CJXQDFLR_StructureElement& parent = *element->GetOwner();
    StructureList siblings = TakeChildren(parent);
    siblings.insert(std::ranges::find(siblings, element) + 1, tail);
    StoreChildren(parent, std::move(siblings));
    return tail;
  }
};

}  // namespace

Status CJXQDFLR_UserTaskProcessor::Run(IJXQDFLR_CallBack* callback) {
  CJXQDFLR_SEOperation operation;
  Status status = kToBeContinued;
  while (status == kToBeContinued) status = task_->Run(context().result_root, operation, callback);
  return status;
}

}  // namespace layout
