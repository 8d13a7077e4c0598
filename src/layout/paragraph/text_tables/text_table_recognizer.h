#pragma once

#include "layout/paragraph/text_tables/text_grid.h"

namespace layout {

class CJXQDFLR_TBPTableRecord final : public CJXQDFLR_TBPRecord {
 public:
  using CJXQDFLR_TBPRecord::CJXQDFLR_TBPRecord;

  RecordType TypeCode() const override { return RecordType::kTextTable; }

  TextGrid grid;
};

// Tables that are set with nothing but white gaps between their columns.
class CJXQDFLR_TBPTableRecognizer final : public CJXQDFLR_TBPRecognizer {
 public:
  explicit CJXQDFLR_TBPTableRecognizer(CJXQDFLR_TextBlockProcessorState& block)
      : CJXQDFLR_TBPRecognizer(block), facts_(block) {}

  RecordRef CreateRecord(CJXQDFLR_IntRange lines) override;
  // Refuses records whose lines stand in columns.
  bool AcceptRecord(const CJXQDFLR_TBPRecord& record) override;
  bool GivesUp() const override { return gives_up_; }
  void BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) override;

 private:
  RangeFacts facts_;
  bool gives_up_ = false;
};

// Returns whether all lines but one, or all, consist of names of people.
bool IsMostlyNameList(const CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines);

}  // namespace layout
