#pragma once

#include "layout/steps/processor.h"

namespace layout {

// While text runs are put together, rules vote for what doubtful character codes mean. This step counts the
// votes, so that all later steps read the same text.
class CJXQDFLR_SemanticCorrectionProcessor final : public Step<> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

}  // namespace layout
