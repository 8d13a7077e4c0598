#pragma once

#include "layout/steps/processor.h"

namespace layout {

// Compares the page with those before it: what repeats at their edges is a header or a footer, and what
// repeats in the middle a watermark. Needs the document's history, and the pages in order.
class CJXQDFLR_CrossPageProcessor final : public Step<> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
