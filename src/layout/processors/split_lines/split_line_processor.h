#pragma once

#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_SplitLineProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  StructureList blocks;  // whose lines are to be split
};

// Takes drawings that only lie on a line of text, such as a stamp or a box, out of it. They get lines of
// their own. Text blocks with such lines become a group of two: the old lines, and the new ones.
class CJXQDFLR_SplitLineProcessor final : public Step<CJXQDFLR_SplitLineProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
