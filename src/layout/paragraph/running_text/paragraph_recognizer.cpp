/*
 * Turns a range of text lines into a scored paragraph record and later into structure elements. A
 * range is measured first, then passes the gate, which works on the facts just measured, and is
 * then cut into candidates. A record stores just the end of each paragraph, so evidence and
 * elements are both derived by walking these ends from the first line on.
 */
#include "layout/paragraph/running_text/paragraph_recognizer.h"

#include "layout/paragraph/running_text/paragraph_cuts.h"
#include "layout/paragraph/types/line_elements.h"

namespace layout {
namespace {

template <class Visit>
void ForEachParagraph(const CJXQDFLR_TBPParagraphRecord& record, Visit visit) {
  int begin = record.lines.begin;
  for (size_t i = 0; i < record.paragraph_ends.size(); ++i) {
    visit(i, CJXQDFLR_IntRange{begin, record.paragraph_ends[i]});
    begin = record.paragraph_ends[i];
  }
}

}  // namespace

void CJXQDFLR_TBPParagraphRecord::CollectEvidence(std::vector<int>& levels) const {
  ForEachParagraph(*this, [&](size_t i, CJXQDFLR_IntRange paragraph) {
    levels.insert(levels.end(), paragraph.Length(), evidence[i]);
  });
}

RecordRef CJXQDFLR_TBPParagraphRecognizer::CreateRecord(CJXQDFLR_IntRange lines) {
  constexpr float kClearlyCloser = 0.3f;  // than the lines of the block, in mean line heights
  constexpr float kBonus = 0.01f;
  if (!lines.HasLength()) return nullptr;
  facts_.Measure(lines);
  if (!gate_.ParagraphRangeAcceptable()) return nullptr;

  const ParagraphRecordRef record = BuildParagraphCandidates(ParagraphLayout(facts_), *this);
  // With a mean line height of 10, a range with gaps of 2 in a block whose mean is 6 is closer by
  // 4, more than 3, and gains the bonus.
  const float closer = block_.block_mean_line_gap - facts_.mean_gap;
  if (record && facts_.Count() > 1 && !facts_.IsWholeBlock() &&
      closer > kClearlyCloser * block_.block_mean_line_height) {
    record->score += kBonus;
  }
  return record;
}

void CJXQDFLR_TBPParagraphRecognizer::BuildElements(const CJXQDFLR_TBPRecord& record,
                                                    StructureList& elements) {
  const auto& paragraphs = static_cast<const CJXQDFLR_TBPParagraphRecord&>(record);
  ForEachParagraph(paragraphs, [&](size_t, CJXQDFLR_IntRange lines) {
    elements.push_back(&ElementFromLines(block_, lines, paragraphs.alignment));
  });
}

}  // namespace layout
