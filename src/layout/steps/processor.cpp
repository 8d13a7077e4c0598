/*
 * Works through a list of child steps, keeping in the state which child is at work.
 */
#include "layout/steps/processor.h"

namespace layout {

void CJXQDFLR_CompositeProcessor::Append(std::unique_ptr<CJXQDFLR_ContextAggregateProcessor> child) {
  if (state_ && !state_->has_begun) state_->children.push_back(std::move(child));
}

Status CJXQDFLR_CompositeProcessor::Run(IJXQDFLR_CallBack* callback) {
  state_->has_begun = true;
  if (state_->children.empty()) return kFailure;

  for (size_t& index = state_->cursor.stage; index < state_->children.size(); ++index) {
    CJXQDFLR_ContextAggregateProcessor& child = *state_->children[index];
    if (!std::exchange(state_->child_is_started, true)) child.Start(state_->context);
    // A pause leaves the index and the flag as they are, so the next call goes on with the same
    // child and does not start it again.
    if (const Status status = child.Continue(callback); status != kFinished) return status;
    state_->child_is_started = false;
    if (!OnChildFinished(index)) break;
  }
  return kFinished;
}

}  // namespace layout
