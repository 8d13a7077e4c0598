#pragma once

#include "layout/steps/processor.h"

namespace layout {

// In tables whose cells mostly hold text that was drawn, the line model reads the graphics in the other cells
// too, so that each cell reads like its neighbours.
class CJXQDFLR_ActualTextPostProcessor final : public Step<> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
