#pragma once

#include <optional>

#include "layout/processors/watermarks/watermark_rule.h"
#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_WatermarkProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  StructureList leaves;              // those to be examined, all with content
  std::optional<ExaminedLeaf> leaf;  // the one that the cursor points to, once it has been measured
  size_t next_rule = 0;
};

// Sets watermarks apart from the content: each becomes a decoration at the end of the page.
class CJXQDFLR_WatermarkProcessor final : public Step<CJXQDFLR_WatermarkProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
  StageResult RunNextRule();
};

}  // namespace layout
