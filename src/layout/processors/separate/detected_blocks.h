#pragma once

#include "layout/processors/separate/recognizer_loop.h"
#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_Separate2ProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  StructureList blocks;
  RecognizerLoop loop;
};

// Gives the text inside detected objects its sections, rows and lines. A figure or a chart becomes a group of
// a picture and its texts; footnotes and bibliographies stay as they are.
class CJXQDFLR_Separate2Processor final : public Step<CJXQDFLR_Separate2ProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
