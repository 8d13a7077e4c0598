/*
 * Runs the slide steps in stages on one plan kept in the state, and either reports the slides or
 * ends slide mode.
 */
#include "layout/processors/slides/slide_processor.h"

namespace layout {

Status CJXQDFLR_SlideProcessor::Run(IJXQDFLR_CallBack* callback) {
  CJXQDFLR_StructureElement* root = context().result_root;
  if (!callback || !callback->slide_mode || !root || context().options.reduced_analysis) return kFinished;
  SlidePlan& plan = state_->plan;
  return RunStages(
      state_->cursor,
      {[&] { return CollectSlideCandidates(*root, plan, state_->white_boxes) ? kDone : kSkipRest; },
       [&] { GroupSlideFrames(plan, state_->white_boxes); },
       [&] {
         // A page with nothing on it proves nothing, so the mode stays on.
         if (plan.IsEmpty() && plan.others.empty()) return;
         if (IsSlidePage(plan)) {
           const std::vector<CJXQDFLR_Rect> boxes = plan.Boxes();
           if (ApplySlidePlan(plan)) {
             callback->ReportSlideRects(boxes);
             return;
           }
         }
         // Reached when the page fails the check or the plan can't be applied.
         callback->slide_mode = false;
       }},
      callback);
}

}  // namespace layout
