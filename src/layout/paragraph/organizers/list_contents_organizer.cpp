#include "layout/paragraph/organizers/list_contents_organizer.h"

#include <set>

#include "layout/framework/characters/characters.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/organizers/contents_repair.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;

float GapAbove(const Block& block, int index) { return std::max(0.0f, block.LineGapBefore(index)); }

// ---- Whether a list goes on with another record

bool HasBullet(const Line& line) {
  return std::ranges::any_of(line.labels,
                             [](const LineLabel& label) { return label.code > label_code::kBullet; });
}

int FormOfLabel(const Line& line) {
  const auto found =
      std::ranges::find_if(line.labels, [](const LineLabel& label) { return label.form != 0; });
  return found == line.labels.end() ? 0 : found->form;
}

// `first` opens the list, `next` is to go on with it, `gap` below the line before.
bool LabelsDiffer(const Line& first, const Line& next, float gap) {
  constexpr int kLetters = 4, kNumber = 1, kAnyNumber = 7, kRaised = 16;
  if (HasBullet(first) != HasBullet(next)) return true;
  const auto is_number = [](int form) { return form == kNumber || (form & kAnyNumber) == kAnyNumber; };
  const int a = FormOfLabel(first), b = FormOfLabel(next);
  if (a == kLetters) {
    if (is_number(b) || (b & kRaised)) return true;
  } else if ((is_number(a) && b == kLetters) || ((a & kRaised) != 0) != ((b & kRaised) != 0)) {
    return true;
  }
  const bool are_headings = (a & kRaised) && (b & kRaised) && first.isEmphasized && next.isEmphasized;
  return are_headings && (gap > 1.8f * next.lineHeight || (first.isDialogue && next.isDialogue));
}

bool NumberingsDiffer(const CJXQDFLR_TBPRecord& first_record, const CJXQDFLR_TBPRecord& next_record,
                      const Line& first, const Line& next, Edition edition) {
  constexpr int kMostLevels = 2, kFewLines = 2;
  const int first_code = StatisticLineFirstPositive(first).value_or(0);
  const int next_code = StatisticLineFirstPositive(next).value_or(0);
  if (first_code == 0 || next_code == 0) return false;
  const ListLabelCode a = UnpackLabel(first_code), b = UnpackLabel(next_code);
  const auto is_letter = [](NumberingKind kind) {
    return kind == NumberingKind::kLowerLetter || kind == NumberingKind::kUpperLetter;
  };
  if (a.form != b.form || (a.kind != b.kind && !(is_letter(a.kind) && is_letter(b.kind)))) return true;
  if (edition == Edition::Full && b.form == LabelForm::kMultiLevel &&
      b.length + size_t{1} < next.text.size() && IsTildeChar(next.text[b.length])) {
    return false;  // "3~5 …"
  }
  if ((b.form != LabelForm::kOrdinal && b.form != LabelForm::kMultiLevel) || a.detail == b.detail)
    return false;
  if (a.detail > kMostLevels || b.detail > kMostLevels) return true;
  return (a.detail < b.detail ? first_record : next_record).lines.Length() <= kFewLines;
}

bool ListMarkersBreakChain(const Block& block, const CJXQDFLR_TBPRecord& first_record,
                           const CJXQDFLR_TBPRecord& next_record) {
  const Line &first = *block.lines[first_record.lines.begin], &next = *block.lines[next_record.lines.begin];
  const bool is_lite = block.edition() == Edition::Lite;
  if (first.HasLabels() && next.HasLabels()) {
    const float gap = block.LineGapBefore(next_record.lines.begin);
    if (first.isEmphasized != next.isEmphasized && gap > 1.3f * block.block_mean_line_gap) return true;
    if (is_lite && first.isFalseNumberLabel && first.startIndent < 0.5f) return true;
    const bool may_mix = !is_lite && (block.block_contents_mark || block.region_kind == RegionKind::kTable);
    if (!may_mix && LabelsDiffer(first, next, gap)) return true;
  }
  return NumberingsDiffer(first_record, next_record, first, next, block.edition());
}

// ---- Chains: records of one type, each of which starts where the last one ends

class RecordChains {
 public:
  RecordChains(const Block& block, const RecordTable& records, RecordType type)
      : block_(block), type_(type), longest_(records.LineCount()), gap_below_(records.LineCount()) {
    for (int i = records.LineCount() - 1; i >= 0; --i) longest_[i] = FindLongestRecordFrom(records, i);
  }

  // Empty when no record starts there.
  std::vector<CJXQDFLR_TBPRecord*> From(int first_line) {
    std::vector<CJXQDFLR_TBPRecord*> chain;
    CJXQDFLR_TBPRecord* next = longest_[first_line];
    while (next) {
      chain.push_back(next);
      const int end = next->lines.end;
      next = end < std::ssize(longest_) ? longest_[end] : nullptr;
      if (next && (BreaksOff(*chain.front(), *next) || HasLargeGap(*chain.back(), *next))) break;
    }
    return chain;
  }

 private:
  // A title of contents that goes on is several records, if the lines that it seems to take are entries too.
  CJXQDFLR_TBPRecord* FindLongestRecordFrom(const RecordTable& records, int first_line) const {
    CJXQDFLR_TBPRecord *longest = nullptr, *second = nullptr;
    records.ForEachFrom(first_line, [&](int, CJXQDFLR_TBPRecord& record) {
      if (record.TypeCode() != type_) return;
      second = longest;
      longest = &record;
    });
    if (type_ != RecordType::kContents || !second) return longest;
    for (int i = second->lines.end; i < longest->lines.end; ++i) {
      if (block_.lines[i]->pageMarkEnd || block_.lines[i]->isTocEntry) return longest;
    }
    for (int i = second->lines.end; i < longest->lines.end; i = longest_[i]->lines.end) {
      if (!longest_[i]) return longest;
    }
    return second;
  }

  bool BreaksOff(const CJXQDFLR_TBPRecord& first, const CJXQDFLR_TBPRecord& next) const {
    return type_ == RecordType::kList ? ListMarkersBreakChain(block_, first, next)
                                      : block_.lines[first.lines.begin]->isContentsTitle;
  }

  // All chains that come to a record go on from it with the same one.
  bool HasLargeGap(const CJXQDFLR_TBPRecord& record, const CJXQDFLR_TBPRecord& next) {
    std::optional<bool>& known = gap_below_[record.lines.begin];
    if (!known) known = MeasureGaps({record.lines.begin, next.lines.end});
    return *known;
  }
  bool MeasureGaps(CJXQDFLR_IntRange lines) const {
    const float mean_gap = std::max(0.0f, block_.MeanLineGap(lines)), height = block_.MeanLineHeight(lines);
    for (int i = lines.begin + 1; i < lines.end; ++i) {
      const float gap = GapAbove(block_, i);
      if (gap >= mean_gap && (gap - mean_gap > 1.59f * height || gap > 5 * height)) return true;
    }
    return false;
  }

  const Block& block_;
  const RecordType type_;
  std::vector<CJXQDFLR_TBPRecord*> longest_;    // by first line
  std::vector<std::optional<bool>> gap_below_;  // of those
};

}  // namespace

void CJXQDFLR_TBPListTOCOrganizerRecord::CollectEvidence(std::vector<int>& levels) const {
  const std::vector<CJXQDFLR_IndentLevelNode>& nodes = forest.nodes();
  int runs = 1;
  std::set<int> distinct;
  for (size_t i = 0; i < nodes.size(); ++i) {
    runs += i > 0 && nodes[i].level != nodes[i - 1].level;
    distinct.insert(nodes[i].level);
  }
  levels.insert(levels.end(), std::min(std::max(1, runs / 2), std::max(1, static_cast<int>(distinct.size()))),
                kStrongestEvidence);
}

void CJXQDFLR_TBPListTOCOrganizer::Organize(RecordTable& records) {
  const bool may_demote =
      block_.edition() == Edition::Lite ||
      (block_.region_kind != RegionKind::kFootnote && block_.region_kind != RegionKind::kBibliography);
  RepairTOCLines(block_, records);
  if (may_demote) DemoteLoneEntries(block_, records);

  RecordChains contents(block_, records, RecordType::kContents), lists(block_, records, RecordType::kList);
  for (int i = 0; i < records.LineCount(); ++i) {
    std::vector<CJXQDFLR_TBPRecord*> chain = contents.From(i), list = lists.From(i);
    const auto end_of = [i](const auto& records) { return records.empty() ? i : records.back()->lines.end; };
    if (end_of(chain) < end_of(list)) chain = std::move(list);
    if (chain.size() < 2) continue;

    const CJXQDFLR_IntRange lines{i, end_of(chain)};
    const auto record = MakeCounted<CJXQDFLR_TBPListTOCOrganizerRecord>(*this, lines);
    for (CJXQDFLR_TBPRecord* part : chain) {
      record->forest.AddRecord(RecordRef(part), block_.lines[part->lines.begin]->indentLevel);
    }
    std::vector<int> levels;
    record->CollectEvidence(levels);
    record->score = CombineEvidenceScore(levels, lines.Length(), block_.StateGetItemCount());
    const CJXQDFLR_TBPRecord* other = records.Find(lines);
    if (!other || other->score < record->score) records.Set(lines, record);
  }
  if (may_demote) DemoteSingleItemRecords(block_, records);
}

}  // namespace layout
