#pragma once

#include <vector>

#include "layout/elements/tree/kinds_and_codes.h"
#include "layout/paragraph/running_text/paragraph_gate.h"

namespace layout {

// Lines of running text, cut into one paragraph or several that are all aligned in the same way.
class CJXQDFLR_TBPParagraphRecord final : public CJXQDFLR_TBPRecord {
 public:
  using CJXQDFLR_TBPRecord::CJXQDFLR_TBPRecord;

  RecordType TypeCode() const override { return RecordType::kParagraph; }
  void CollectEvidence(std::vector<int>& levels) const override;  // for each line that of its paragraph

  // These lie behind the last line of each paragraph, in order.
  std::vector<int> paragraph_ends;
  LineAlignment alignment = LineAlignment::kStart;
  float indent_position = kNaN;              // where the lines that are indented start; NaN when none is
  float start_edge = kNaN, end_edge = kNaN;  // coordinates of the outermost lines
};

class CJXQDFLR_TBPParagraphRecognizer final : public CJXQDFLR_TBPRecognizer {
 public:
  explicit CJXQDFLR_TBPParagraphRecognizer(CJXQDFLR_TextBlockProcessorState& block)
      : CJXQDFLR_TBPRecognizer(block), facts_(block), gate_(facts_) {}

  RecordRef CreateRecord(CJXQDFLR_IntRange lines) override;
  bool GivesUp() const override { return gate_.GivesUp(); }
  void BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) override;

 private:
  RangeFacts facts_;
  ParagraphGate gate_;
};

}  // namespace layout
