#pragma once

#include "layout/steps/processor.h"

namespace layout {

// Notes on each table cell where its lines stand in it: left, centred or right, and at the top, in the middle
// or at the bottom.
class CJXQDFLR_TableDataCellAlignProcessor final : public Step<> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
