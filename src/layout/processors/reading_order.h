#pragma once

#include "layout/steps/processor.h"

namespace layout {

// Puts what other steps need in another place into the order in which it is read: the cells of Hebrew and
// Arabic tables, whose columns keep their numbers, which count from the left; titles that were painted after
// their tables; and the blanks of a line that were typed, as in "Name: ____ Date: ____".
class ReadingOrderProcessor final : public Step<> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
