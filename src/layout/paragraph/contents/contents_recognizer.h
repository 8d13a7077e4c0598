#pragma once

#include "layout/paragraph/contents/contents_block.h"
#include "layout/paragraph/types/item_record.h"

namespace layout {

// Entries of a table of contents, each with its lines: a title, which may be wrapped, and the number of a
// page.
class CJXQDFLR_TBPTOCRecord final : public ItemRecord {
 public:
  using ItemRecord::ItemRecord;

  RecordType TypeCode() const override { return RecordType::kContents; }
};

class CJXQDFLR_TBPTOCRecognizer final : public CJXQDFLR_TBPRecognizer {
 public:
  explicit CJXQDFLR_TBPTOCRecognizer(CJXQDFLR_TextBlockProcessorState& block)
      : CJXQDFLR_TBPRecognizer(block), facts_(block), is_contents_(block) {}

  RecordRef CreateRecord(CJXQDFLR_IntRange lines) override;
  // Serves lines between entries, which then need not look like contents by themselves. Returns null unless
  // there are as many lines.
  RecordRef CreateSingleLineRecord(CJXQDFLR_IntRange lines);
  RecordRef CreateTwoLineRecord(CJXQDFLR_IntRange lines);
  // Refuses records that would swallow entries.
  bool AcceptRecord(const CJXQDFLR_TBPRecord& record) override;
  bool GivesUp() const override { return gives_up_; }
  void BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) override;

 private:
  RangeFacts facts_;
  ContentsBlockTest is_contents_;
  bool gives_up_ = false;
};

}  // namespace layout
