#pragma once

#include "layout/paragraph/text_block_state.h"
#include "layout/paragraph/types/record_table.h"

namespace layout {

// A table, list, listing or table of contents together with its caption, the first of which comes first.
class CJXQDFLR_TBPCaptionOrganizerRecord final : public CJXQDFLR_TBPRecord {
 public:
  using CJXQDFLR_TBPRecord::CJXQDFLR_TBPRecord;

  RecordType TypeCode() const override { return RecordType::kCaptioned; }
  void CollectEvidence(std::vector<int>& levels) const override {
    for (const RecordRef& part : parts) part->CollectEvidence(levels);
  }

  std::vector<RecordRef> parts;
};

// Joins what has been found with the paragraph above or below it that names it: "Table 3. …".
class CJXQDFLR_TBPCaptionOrganizer final : public CJXQDFLR_TBPOrganizer {
 public:
  using CJXQDFLR_TBPOrganizer::CJXQDFLR_TBPOrganizer;

  void Organize(RecordTable& records) override;
  void BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) override;

 private:
  CJXQDFLR_TBPRecord* FindCaption(const RecordTable& records, const CJXQDFLR_TBPRecord& main) const;
};

}  // namespace layout
