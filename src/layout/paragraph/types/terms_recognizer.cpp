/*
 * Recognises runs of lines that are all marked as number lists. CreateRecord looks at the first
 * line, measures the range and then asks the vetoes, which read the measured facts; BuildElements
 * later splits the run into its lines again.
 */
#include "layout/paragraph/types/terms_recognizer.h"

#include "layout/paragraph/types/line_elements.h"
#include "layout/paragraph/types/range_rules.h"

namespace layout {
namespace {

using Block = CJXQDFLR_TextBlockProcessorState;

class CJXQDFLR_TBPTermsRecord final : public CJXQDFLR_TBPRecord {
 public:
  using CJXQDFLR_TBPRecord::CJXQDFLR_TBPRecord;

  RecordType TypeCode() const override { return RecordType::kTerms; }
};

// The first row matters for the lines behind the first one, which CreateRecord has tested by
// itself.
constexpr RangeVeto kTermsVetoes[] = {
    {"numbers: other text",
     [](const RangeFacts& range) { return !range.All(&CJXQDFLR_StatisticLine::is_number_list); }},
    {"numbers: a bare line", [](const RangeFacts& range) { return range.block.HasBareLine(range.lines); }},
    {"numbers: a line of the outline", HasOutlineLine},
    {"numbers: another direction", Fails<&Block::SameRotation>},
    {"numbers: a line without text", Fails<&Block::AllLinesHaveText>},
    {"numbers: overlapping lines", Fails<&Block::LinesDoNotOverlap>},
    {"numbers: columns", Fails<&Block::NoOperatorTail>},
};

}  // namespace

RecordRef CJXQDFLR_TBPTermsRecognizer::CreateRecord(CJXQDFLR_IntRange lines) {
  constexpr int kLevels[] = {kStrongestEvidence};
  // Settles ranges that start with other text before anything is measured.
  if (!lines.HasLength() || !block_.lines[lines.begin]->is_number_list) return nullptr;
  // The facts are kept between calls, so a range that grows from the same first line costs one
  // more line and not a new measurement.
  facts_.Measure(lines);
  if (AnyOf(*block_.context, kTermsVetoes, facts_)) return nullptr;
  RecordRef record = MakeCounted<CJXQDFLR_TBPTermsRecord>(*this, lines);
  record->score = CombineEvidenceScore(kLevels, lines.Length(), block_.StateGetItemCount());
  return record;
}

void CJXQDFLR_TBPTermsRecognizer::BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) {
  // A range of one line per call gives every line its own element: a record of three lines appends
  // three paragraphs, in line order.
  for (int i = record.lines.begin; i < record.lines.end; ++i) {
    elements.push_back(&PlainElementFromLines(block_, {i, i + 1}, StructureType::kParagraph));
  }
}

}  // namespace layout
