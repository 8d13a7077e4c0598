#pragma once

#include "layout/processors/figures/figure_groups.h"
#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_AIFigureProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  FigureRegions regions;
  std::vector<FigureGroup> groups;
};

// Makes one figure of all that lies where a detection service has seen one. Wrappers around a single element
// go on every page.
class CJXQDFLR_AIFigureProcessor final : public Step<CJXQDFLR_AIFigureProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
