/*
 * Finds a paragraph that opens with one tall letter and builds it as a plain paragraph with the
 * drop cap attribute. CreateRecord measures that letter in the first line, compares the other
 * lines with it, counts those that stand beside it and hands the lines below to the paragraph
 * recognizer. GivesUp reports on the latest CreateRecord call, so it has to be read before the
 * next one.
 */
#include "layout/paragraph/running_text/drop_cap_recognizer.h"

#include "layout/elements/element_access.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/paragraph/running_text/paragraph_recognizer.h"
#include "layout/paragraph/types/line_elements.h"

namespace layout {
namespace {

class CJXQDFLR_TBPDropCapRecord final : public CJXQDFLR_TBPRecord {
 public:
  using CJXQDFLR_TBPRecord::CJXQDFLR_TBPRecord;

  RecordType TypeCode() const override { return RecordType::kDropCap; }
};

constexpr float kHighCapital = 1.45f;  // times the line

// The box of a first letter that is much higher than the rest of its line; else null.
CJXQDFLR_Rect MeasureDropCap(const ReadingFrame& frame, const CJXQDFLR_StructureElement& line) {
  const StructureSpan runs = MainChildren(line);
  if (runs.size() < 2 || !IsLabelLikeContentBlock(*runs.front())) return {};
  const CJXQDFLR_Rect capital = BoxOf(*runs.front()), rest = BoxOf(runs.subspan(1));
  // With a rest 10 high, a capital of 14 is too low and one of 15 is enough, since the limit is
  // 14.5.
  const bool is_low = frame.Across(rest).Length() * kHighCapital > frame.Across(capital).Length();
  return rest.IsEmpty() || is_low ? CJXQDFLR_Rect{} : capital;
}

bool StandsBeside(const ReadingFrame& frame, const CJXQDFLR_Rect& capital, const CJXQDFLR_Rect& line) {
  const float height = frame.Across(line).Length();
  const float gap = frame.GapAlong(capital, line);
  const CJXQDFLR_FloatRange across = frame.Across(capital).Intersection(frame.Across(line));
  const CJXQDFLR_FloatRange along = frame.Along(capital).Intersection(frame.Along(line));
  return !(gap < -0.5f * height || gap > 2 * height) && across.HasLength() &&
         across.Length() >= 0.5f * height &&
         !(along.HasLength() && along.Length() > 0.5f * frame.Along(capital).Length());
}

}  // namespace

RecordRef CJXQDFLR_TBPDropCapRecognizer::CreateRecord(CJXQDFLR_IntRange lines) {
  constexpr int kLevels[] = {kStrongestEvidence};
  // Cleared first, so that a refusal of an earlier range doesn't stick. A range of one line
  // returns null without giving up.
  gives_up_ = false;
  if (lines.Length() < 2) return nullptr;
  const ReadingFrame& frame = block_.frame;
  const CJXQDFLR_Rect capital = MeasureDropCap(frame, *block_.lines[lines.begin]->element);
  gives_up_ = capital.IsNull() || !block_.NoEmptyLineBeforeLast(lines) || !block_.NoOutlineLines(lines) ||
              !block_.SameRotation(lines) || !block_.AllLinesHaveText(lines);
  if (gives_up_) return nullptr;

  int beside_end = lines.begin + 1;
  for (int i = lines.begin + 1; i < lines.end; ++i) {
    const CJXQDFLR_Rect& box = block_.lines[i]->content_box;
    gives_up_ = frame.Across(box).Length() * kHighCapital > frame.Across(capital).Length();
    if (gives_up_) return nullptr;
    if (i == beside_end && StandsBeside(frame, capital, box)) ++beside_end;
  }
  gives_up_ = beside_end == lines.begin + 1;
  if (gives_up_ || !block_.SpacingConsistent(lines)) return nullptr;

  // Lines below the capital must make up one paragraph, aligned at the start or justified. Failing
  // here leaves gives_up_ false.
  if (beside_end < lines.end) {
    const RecordRef rest = CJXQDFLR_TBPParagraphRecognizer(block_).CreateRecord({beside_end, lines.end});
    if (!rest) return nullptr;
    const auto& paragraphs = static_cast<const CJXQDFLR_TBPParagraphRecord&>(*rest);
    const bool is_plain =
        paragraphs.alignment == LineAlignment::kStart || paragraphs.alignment == LineAlignment::kJustified;
    if (paragraphs.paragraph_ends.size() > 1 || !is_plain) return nullptr;
  }
  RecordRef record = MakeCounted<CJXQDFLR_TBPDropCapRecord>(*this, lines);
  record->score = CombineEvidenceScore(kLevels, lines.Length(), block_.StateGetItemCount());
  return record;
}

void CJXQDFLR_TBPDropCapRecognizer::BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) {
  CJXQDFLR_StructureElement& paragraph =
      PlainElementFromLines(block_, record.lines, StructureType::kParagraph);
  paragraph.SetAttr(attr::kDropCap, 1);
  elements.push_back(&paragraph);
}

}  // namespace layout
