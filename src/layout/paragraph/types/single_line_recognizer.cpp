/*
 * Makes a record for any range of exactly one line, scored with the weakest evidence, and builds a
 * start-aligned paragraph in the flow from it. For records of others it looks just at whether
 * their lines are still unused.
 */
#include "layout/paragraph/types/single_line_recognizer.h"

#include "layout/paragraph/types/line_elements.h"

namespace layout {
namespace {

class CJXQDFLR_TBPDumbRecord final : public CJXQDFLR_TBPRecord {
 public:
  using CJXQDFLR_TBPRecord::CJXQDFLR_TBPRecord;

  RecordType TypeCode() const override { return RecordType::kSingleLine; }
};

}  // namespace

RecordRef CJXQDFLR_TBPDumbRecognizer::CreateRecord(CJXQDFLR_IntRange lines) {
  constexpr int kWeakest[] = {0};
  // Longer ranges fail here as well, which is why GivesUp can answer true at all times.
  if (lines.Length() != 1) return nullptr;
  RecordRef record = MakeCounted<CJXQDFLR_TBPDumbRecord>(*this, lines);
  record->score = CombineEvidenceScore(kWeakest, 1, block_.StateGetItemCount());
  return record;
}

bool CJXQDFLR_TBPDumbRecognizer::AcceptRecord(const CJXQDFLR_TBPRecord& record) {
  // A record without lines would pass the loop below unchecked.
  if (!record.lines.HasLength()) return false;
  for (int i = record.lines.begin; i < record.lines.end; ++i) {
    const CJXQDFLR_StatisticLine* line = block_.StateGetItem(i);
    if (line && line->is_used) return false;
  }
  return true;
}

void CJXQDFLR_TBPDumbRecognizer::BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) {
  CJXQDFLR_StructureElement& paragraph = ElementFromLines(block_, record.lines);
  paragraph.SetAttr(attr::kPlacement, Placement::kFlow);
  elements.push_back(&paragraph);
}

}  // namespace layout
