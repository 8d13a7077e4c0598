/*
 * Recognizes an exchange between speakers and makes a paragraph of each turn. CreateRecord vetoes
 * the range, refuses it if a line next to it would join it, splits it with BeginsTurn, and then
 * checks the spacing within the turns. The turns are kept in the record, and BuildElements only
 * turns them into elements without splitting again.
 */
#include "layout/paragraph/types/dialogue_recognizer.h"

#include "layout/paragraph/types/line_elements.h"
#include "layout/paragraph/types/range_rules.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;

class CJXQDFLR_TBPDialogueRecord final : public CJXQDFLR_TBPRecord {
 public:
  using CJXQDFLR_TBPRecord::CJXQDFLR_TBPRecord;

  RecordType TypeCode() const override { return RecordType::kDialogue; }

  // In order and without holes: together they cover the lines of the record, and none is empty.
  std::vector<CJXQDFLR_IntRange> turns;
};

constexpr RangeVeto kLastingDialogueVetoes[] = {
    {"dialogue: no speaker", [](const RangeFacts& range) { return !range.First().is_dialogue; }},
    {"dialogue: not in running text",
     [](const RangeFacts& range) { return range.block.region_kind != RegionKind::kNone; }},
    {"dialogue: an empty line", Fails<&Block::NoEmptyLineBeforeLast>},
    {"dialogue: another indent",
     [](const RangeFacts& range) {
       // Lines that carry on a turn must stand at the level of the first line too.
       return range.Any([&](const Line& line) { return line.indent_level != range.First().indent_level; });
     }},
    {"dialogue: a line of the outline", HasOutlineLine},
    {"dialogue: another direction", Fails<&Block::SameRotation>},
    {"dialogue: a line without text", Fails<&Block::AllLinesHaveText>},
    {"dialogue: overlapping lines", Fails<&Block::LinesDoNotOverlap>},
    {"dialogue: another weight", Fails<&Block::FontWeightContinuous>},
    {"dialogue: another colour", Fails<&Block::LinesJoinAsParagraph>},
    {"dialogue: an item", Fails<&Block::MarkersOnlyOnFirstLine>},
    {"dialogue: a date or an address", Fails<&Block::NoSpecialLines>},
    {"dialogue: a leader",
     [](const RangeFacts& range) {
       // Compares addresses, so only the very first line may have a leader, not one that merely
       // looks the same.
       return range.Any([&](const Line& line) { return line.has_leader && &line != &range.First(); });
     }},
};

// Only a whole exchange counts, so the lines around it differ from it.
bool GoesOnAround(const RangeFacts& range) {
  const Block& block = range.block;
  const auto joins = [&](CJXQDFLR_IntRange lines) {
    return block.FontWeightContinuous(lines) && block.LinesJoinAsParagraph(lines);
  };
  const auto [begin, end] = range.lines;
  // Each side is tried with one more line. At an edge of the segment there is none, and that side
  // counts as closed.
  return (block.segment_lines.begin < begin && joins({begin - 1, end})) ||
         (end < block.segment_lines.end && joins({begin, end + 1}));
}

// Reads the line above, so the index must not be that of the first line of the block.
bool BeginsTurn(const Block& block, int index) {
  constexpr int kLongestName = 20, kLongestLatinName = 25;
  constexpr size_t kShortLine = 8;
  const Line &above = *block.lines[index - 1], &line = *block.lines[index];
  if (block.ReadsOn(index)) return false;
  // A colon counts as the end of a name if it comes early, below index 20, or 25 in a Latin line.
  // A line of up to seven characters that ends with a colon is a speaker on its own.
  const bool has_speaker =
      (line.is_dialogue && line.colon_index < (line.latin_only ? kLongestLatinName : kLongestName)) ||
      (line.text.size() < kShortLine && line.ends_with_colon);
  // If the line above runs to its end, this one may just carry it on. With a mean height of 10,
  // indents of 5 and 0 make 5, less than 20, so a new turn then needs a speaker or a closing colon
  // above.
  const bool follows_full_line = above.end_indent + line.start_indent < 2 * block.block_mean_line_height;
  return has_speaker && (!follows_full_line || above.is_dialogue || above.ends_with_colon);
}

// "To: …" and "Date: …" above the paragraphs of a letter are no exchange: the last turn would take them all.
bool AreTurnsClose(const RangeFacts& range, std::span<const CJXQDFLR_IntRange> turns) {
  constexpr float kWider = 0.3f;  // in mean line heights
  float least = kNaN, widest = 0;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    const float gap = range.block.LineGapBefore(i);
    if (!(least <= gap)) least = gap;
  }
  for (const CJXQDFLR_IntRange turn : turns) {
    for (int i = turn.begin + 1; i < turn.end; ++i) widest = std::max(widest, range.block.LineGapBefore(i));
  }
  // Overlapping lines have a negative gap, which counts as 0. With a mean height of 10, a least
  // gap of 2 allows gaps below 5 inside a turn.
  return widest - std::max(least, 0.0f) < kWider * range.mean_height;
}

}  // namespace

RecordRef CJXQDFLR_TBPDialogueRecognizer::CreateRecord(CJXQDFLR_IntRange lines) {
  constexpr int kLevels[] = {kStrongestEvidence};
  if (!lines.HasLength()) return nullptr;
  facts_.Measure(lines);
  gives_up_ = AnyOf(*block_.context, kLastingDialogueVetoes, facts_);
  if (gives_up_ || GoesOnAround(facts_)) return nullptr;

  const auto record = MakeCounted<CJXQDFLR_TBPDialogueRecord>(*this, lines);
  for (int i = lines.begin; i < lines.end; ++i) {
    // The first line opens a turn whatever it holds, so back() below has one to extend and
    // BeginsTurn is asked only about lines with another above them in the range.
    if (i == lines.begin || BeginsTurn(block_, i)) record->turns.push_back({i, i});
    record->turns.back().end = i + 1;
  }
  // A turn of one line has no spacing to check. Asking for two turns also gives AreTurnsClose at
  // least one gap to measure.
  const bool are_turns =
      record->turns.size() > 1 && std::ranges::all_of(record->turns, [&](CJXQDFLR_IntRange turn) {
        return turn.Length() == 1 || block_.SpacingConsistent(turn);
      });
  if (!are_turns || !AreTurnsClose(facts_, record->turns)) return nullptr;
  record->score = CombineEvidenceScore(kLevels, lines.Length(), block_.StateGetItemCount());
  return record;
}

void CJXQDFLR_TBPDialogueRecognizer::BuildElements(const CJXQDFLR_TBPRecord& record,
                                                   StructureList& elements) {
  // The cast relies on the record coming from CreateRecord of this class.
  for (const CJXQDFLR_IntRange turn : static_cast<const CJXQDFLR_TBPDialogueRecord&>(record).turns) {
    elements.push_back(&PlainElementFromLines(block_, turn, StructureType::kParagraph));
  }
}

}  // namespace layout
