#pragma once

#include "layout/steps/processor.h"

namespace layout {

// Cuts the boxes of figures and decorations down to what their content really paints: pictures often have
// wide blank margins.
class CJXQDFLR_BBoxProcessor final : public Step<> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
