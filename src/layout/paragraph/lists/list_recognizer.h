#pragma once

#include "layout/paragraph/types/item_record.h"
#include "layout/paragraph/types/range_facts.h"

namespace layout {

// Items with their labels. Most records hold a single one; the organizers chain and nest them.
class CJXQDFLR_TBPListRecord final : public ItemRecord {
 public:
  using ItemRecord::ItemRecord;

  RecordType TypeCode() const override { return RecordType::kList; }
};

class CJXQDFLR_TBPListRecognizer final : public CJXQDFLR_TBPRecognizer {
 public:
  explicit CJXQDFLR_TBPListRecognizer(CJXQDFLR_TextBlockProcessorState& block)
      : CJXQDFLR_TBPRecognizer(block), facts_(block) {}

  RecordRef CreateRecord(CJXQDFLR_IntRange lines) override;
  // Refuses paragraphs, tables and contents that would swallow items.
  bool AcceptRecord(const CJXQDFLR_TBPRecord& record) override;
  bool GivesUp() const override { return gives_up_; }
  void BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) override;

 private:
  RecordRef BuildListRecord();

  RangeFacts facts_;
  bool gives_up_ = false;
};

}  // namespace layout
