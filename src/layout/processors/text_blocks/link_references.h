#pragma once

#include <vector>

#include "layout/basics/box_grid.h"
#include "layout/steps/processor.h"

namespace layout {

struct CJXQDFLR_LinkRefProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  // The links of the page, then the annotations that have a pop-up.
  StructureList annotations;
  size_t link_count = 0;
  // What may lie under them: figures and decorations, and lines.
  StructureList figures, lines;
  std::vector<BoxGrid> boxes;  // of both lists
};

// Lets links and annotations refer to what they cover, and what is covered to them. A link that goes on in
// the next line refers to its other parts. The tree stays as it is.
class CJXQDFLR_LinkRefProcessor final : public Step<CJXQDFLR_LinkRefProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
  void Collect();
  void ReferToCovered(size_t index);
};

}  // namespace layout
