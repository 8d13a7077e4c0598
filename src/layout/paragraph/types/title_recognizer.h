#pragma once

#include "layout/paragraph/types/range_facts.h"

namespace layout {

class CJXQDFLR_TBPTitleRecord final : public CJXQDFLR_TBPRecord {
 public:
  using CJXQDFLR_TBPRecord::CJXQDFLR_TBPRecord;

  RecordType TypeCode() const override { return RecordType::kTitle; }

  int outline_level = 0;  // 0 when the outline does not name it
};

// Headings: lines that the document's outline names, or that are emphasized and numbered.
class CJXQDFLR_TBPTitleRecognizer final : public CJXQDFLR_TBPRecognizer {
 public:
  explicit CJXQDFLR_TBPTitleRecognizer(CJXQDFLR_TextBlockProcessorState& block)
      : CJXQDFLR_TBPRecognizer(block), facts_(block) {}

  RecordRef CreateRecord(CJXQDFLR_IntRange lines) override;
  // Refuses single lines and short lists that are headings.
  bool AcceptRecord(const CJXQDFLR_TBPRecord& record) override;
  bool GivesUp() const override { return gives_up_; }
  void BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) override;

 private:
  bool IsSegmentMostlyTitleLines() const;

  RangeFacts facts_;
  bool gives_up_ = false;
};

}  // namespace layout
