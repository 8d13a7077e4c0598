#pragma once

#include "layout/paragraph/types/range_facts.h"

namespace layout {

// Lines of numbers, each of which becomes a paragraph of its own.
class CJXQDFLR_TBPTermsRecognizer final : public CJXQDFLR_TBPRecognizer {
 public:
  explicit CJXQDFLR_TBPTermsRecognizer(CJXQDFLR_TextBlockProcessorState& block)
      : CJXQDFLR_TBPRecognizer(block), facts_(block) {}

  RecordRef CreateRecord(CJXQDFLR_IntRange lines) override;
  // Returns true, since longer ranges have all that it refuses, too.
  bool GivesUp() const override { return true; }
  void BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) override;

 private:
  RangeFacts facts_;
};

}  // namespace layout
