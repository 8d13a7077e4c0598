#pragma once

#include "layout/paragraph/organizers/indent_forest.h"
#include "layout/paragraph/text_block_state.h"
#include "layout/paragraph/types/record_table.h"

namespace layout {

// Lists, or parts of a table of contents, that follow each other and are nested by their indents.
class CJXQDFLR_TBPListTOCOrganizerRecord final : public CJXQDFLR_TBPRecord {
 public:
  using CJXQDFLR_TBPRecord::CJXQDFLR_TBPRecord;

  RecordType TypeCode() const override { return RecordType::kListInContents; }
  // The more often the level changes, the weaker.
  void CollectEvidence(std::vector<int>& levels) const override;

  CJXQDFLR_IndentLevelForest forest;
};

// Recognisers see one run of lines at a time. This joins what they have found into whole lists and tables of
// contents, and gives up single items that have remained alone.
class CJXQDFLR_TBPListTOCOrganizer final : public CJXQDFLR_TBPOrganizer {
 public:
  using CJXQDFLR_TBPOrganizer::CJXQDFLR_TBPOrganizer;

  void Organize(RecordTable& records) override;
  void BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) override;
};

}  // namespace layout
