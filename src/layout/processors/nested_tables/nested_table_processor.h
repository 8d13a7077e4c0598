#pragma once

#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_NestTableProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  StructureList tables;
};

// Cells whose content stands in rows and columns of its own, as that of a table in a cell does, are cut along
// these: each piece becomes a cell of the table.
class CJXQDFLR_NestTableProcessor final : public Step<CJXQDFLR_NestTableProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
