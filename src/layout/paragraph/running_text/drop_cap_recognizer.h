#pragma once

#include "layout/paragraph/types/range_facts.h"

namespace layout {

// A paragraph whose first letter is as high as several lines, which stand beside it.
class CJXQDFLR_TBPDropCapRecognizer final : public CJXQDFLR_TBPRecognizer {
 public:
  explicit CJXQDFLR_TBPDropCapRecognizer(CJXQDFLR_TextBlockProcessorState& block)
      : CJXQDFLR_TBPRecognizer(block) {}

  RecordRef CreateRecord(CJXQDFLR_IntRange lines) override;
  bool GivesUp() const override { return gives_up_; }
  void BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) override;

 private:
  bool gives_up_ = false;
};

}  // namespace layout
