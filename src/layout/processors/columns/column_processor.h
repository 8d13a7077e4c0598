#pragma once

#include "layout/processors/columns/column_passes.h"
#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_ColumnProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  ColumnWork work;
};

// Finds out which parts of a page that was cut into pieces are columns of text, and brings them on one level:
// a kColumnSet has its columns as children, numbered in reading order; what is stacked has numbered rows.
class CJXQDFLR_ColumnProcessor final : public Step<CJXQDFLR_ColumnProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
  StageResult VisitNext();
};

}  // namespace layout
