#pragma once

#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_FormProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  StructureList tables;
  StructureList lines;  // outside tables
};

// Recognises the fields of a printed form, where the caller asks for them.
class CJXQDFLR_FormProcessor final : public Step<CJXQDFLR_FormProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
