/*
 * Runs the stages of a step in order, starting from the one the cursor names, so that a paused
 * step resumes there.
 */
#include "layout/basics/run_stages.h"

namespace layout {

Status RunStages(CJXQDFLR_ItemCursor& cursor, std::initializer_list<Stage> stages, IJXQ_Pause* pause) {
  while (cursor.stage < stages.size()) {
    switch (stages.begin()[cursor.stage]()) {
      case kDone:
        // Building a new cursor also resets `item` to 0 for the next stage.
        cursor = {.stage = cursor.stage + 1};
        break;
      case kSkipRest:
        cursor = {.stage = stages.size()};
        break;
      case kMore:
        break;
      case kPaused:
        return kToBeContinued;
      case kFailed:
        return kFailure;
    }
    // After the last stage no pause is asked for, or a finished step would be reported as
    // unfinished.
    if (cursor.stage < stages.size() && base::ShouldPause(pause)) return kToBeContinued;
  }
  return kFinished;
}

}  // namespace layout
