#pragma once

#include "layout/processors/slides/slide_plan.h"
#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_SlideProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  SlidePlan plan;
  ElementList white_boxes;
};

// Sets the slides of a handout apart, for a caller in slide mode. The first page that has other content ends
// that mode.
class CJXQDFLR_SlideProcessor final : public Step<CJXQDFLR_SlideProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
