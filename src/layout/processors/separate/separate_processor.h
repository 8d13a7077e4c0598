#pragma once

#include "layout/processors/separate/recognizer_loop.h"
#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_SeparateProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  RecognizerLoop loop;
};

// Cuts the page into its sections: columns, tables with rows and cells, text with lines, figures.
class CJXQDFLR_SeparateProcessor final : public Step<CJXQDFLR_SeparateProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
