#pragma once

#include "layout/steps/processor.h"

namespace layout {

// Gives paragraphs that go on in the next column of their page one key. Only with trained models: without
// them it does nothing.
class CJXQDFLR_CrossParagraphProcessor final : public Step<> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
};

// The same whether there are models or not.
void JoinParagraphsAcrossColumns(CJXQDFLR_StructureElement& root);

}  // namespace layout
