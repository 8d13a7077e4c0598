#pragma once

#include "layout/paragraph/types/range_facts.h"

namespace layout {

// Program listings: lines of one font that end like source code, or evenly set lines in a typewriter font.
class CJXQDFLR_TBPCodeRecognizer final : public CJXQDFLR_TBPRecognizer {
 public:
  explicit CJXQDFLR_TBPCodeRecognizer(CJXQDFLR_TextBlockProcessorState& block)
      : CJXQDFLR_TBPRecognizer(block), facts_(block) {}

  RecordRef CreateRecord(CJXQDFLR_IntRange lines) override;
  bool GivesUp() const override { return gives_up_; }
  void BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) override;

 private:
  RangeFacts facts_;
  bool gives_up_ = false;
};

}  // namespace layout
