/*
 * Runs a step on one section after another from a list that grows as it goes, and can be paused
 * inside a step. The cursor, the list and the step at work all live in state_, so a later Run
 * resumes where the last one stopped.
 */
#include "layout/steps/section_walk.h"

#include "layout/elements/tree/tree_walk.h"

namespace layout {

Status SectionWalk::Run(IJXQDFLR_CallBack* callback) {
  if (state_->sections.empty() && context().result_root) ListSectionsIn(*context().result_root);

  for (size_t& index = state_->cursor.item; index < state_->sections.size(); ++index) {
    CJXQDFLR_StructureElement& section = *state_->sections[index];
    // A section retired while its step is paused still has that step continued; only one not yet
    // begun is skipped.
    if (section.IsRetired() && !state_->current) continue;
    if (const Status status = RunOn(section, callback); status != kFinished) return status;
    // Appends to the list being looped over, which an index survives and an iterator might not.
    ListSectionsIn(section);
  }
  return kFinished;
}

Status SectionWalk::RunOn(CJXQDFLR_StructureElement& section, IJXQDFLR_CallBack* callback) {
  if (!state_->current) {
    state_->current = MakeStep();
    if (state_->current->Start({state_->context, &section}) == kFailure) return kFailure;
  }
  const Status status = state_->current->Continue(callback);
  if (status != kToBeContinued) state_->current.reset();
  return status;
}

void SectionWalk::ListSectionsIn(const CJXQDFLR_StructureElement& element) {
  // Without a bound the visits would double with each level of nesting.
  constexpr int kMaxVisits = 2;
  for (CJXQDFLR_StructureElement* section :
       CollectDescendants(element, StructureType::kSection, Nested::kToo)) {
    if (state_->times_listed[section]++ < kMaxVisits) state_->sections.push_back(section);
  }
}

}  // namespace layout
