#pragma once

#include "layout/processors/detection/step/analyses.h"
#include "layout/processors/detection/step/claims.h"
#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_DetectionProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  std::vector<DetectedLeaf> leaves;
  std::optional<AnalysedPage> page;
  Analyses analyses;
  std::optional<PagePicture> picture;
  DetectedBoxes found;
};

// Has a detection service name what is on the page, and gathers the content of what it names: figures,
// charts, formulas, codes, stamps, footnotes and references. Without a service only charts on axes are found.
// The lite edition knows charts, formulas, codes and stamps, and finds nothing without a service. Its
// pipeline turns the detection off; callers who run the step themselves get it.
class CJXQDFLR_DetectionProcessor final : public Step<CJXQDFLR_DetectionProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
