#pragma once

#include "layout/paragraph/types/range_facts.h"

namespace layout {

// An interview or a play: each turn becomes a paragraph.
//
//   Anna: Shall we go?
//   Ben: Let me finish this first. It won't take
//   long.
class CJXQDFLR_TBPDialogueRecognizer final : public CJXQDFLR_TBPRecognizer {
 public:
  explicit CJXQDFLR_TBPDialogueRecognizer(CJXQDFLR_TextBlockProcessorState& block)
      : CJXQDFLR_TBPRecognizer(block), facts_(block) {}

  RecordRef CreateRecord(CJXQDFLR_IntRange lines) override;
  bool GivesUp() const override { return gives_up_; }
  void BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) override;

 private:
  RangeFacts facts_;
  bool gives_up_ = false;
};

}  // namespace layout
