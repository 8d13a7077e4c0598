#pragma once

#include "layout/steps/processor.h"

namespace layout {

// Gives the paragraph that opens a page the key of the one that ended the page before, if it goes on there.
class CJXQDFLR_CrossPageParaProcessor final : public Step<> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
