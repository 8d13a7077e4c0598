#pragma once

#include "layout/steps/processor.h"

namespace layout {

// Puts the cells of Hebrew and Arabic tables into the order in which they are read. Their columns keep their
// numbers, which count from the left.
class CellOrderProcessor final : public Step<> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
