#pragma once

#include "layout/processors/supplement/supplement.h"
#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_SupplementProcessorState : CJXQDFLR_ElementAggregateProcessorState {
  std::optional<Supplement> supplement;
  size_t pass = 0;
  StructureList lines;  // that the pass visits
};

// Makes all passes over the lines of one section.
class CJXQDFLR_SupplementProcessor final : public Step<CJXQDFLR_SupplementProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
  StageResult VisitNextLine();
};

}  // namespace layout
