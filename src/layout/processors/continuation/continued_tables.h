#pragma once

#include "layout/steps/processor.h"

namespace layout {

// Gives the first table of a page the key of the last one on the page before, if it goes on there, and tells
// how many of its rows repeat the head.
class CJXQDFLR_CrossPageTableProcessor final : public Step<> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
