/*
 * Joins neighbouring list or contents records into nested records and scores them against what the
 * table already holds. Organize first repairs and demotes entries, because RecordChains reads the
 * table once, in its constructor, and works from that copy of pointers. From each line it then
 * follows a chain of records, each starting where the last one ends, until labels, numbering, font
 * size or gaps speak against the next. The longer of the contents chain and the list chain goes
 * into an indent forest, whose changes of level determine the score.
 */
#include "layout/paragraph/organizers/list_contents_organizer.h"

#include <map>
#include <set>

#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/organizers/contents_repair.h"
#include "layout/paragraph/organizers/single_items.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;

// A negative gap, as between overlapping lines, counts as none.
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
  // The order matters here: a bullet never goes on with a number, whatever the forms are. After
  // that, a bracketed first label differs only from plain and Chinese forms, while dot and comma
  // are both plain and the bracket tests do not part them.
  if (HasBullet(first) != HasBullet(next)) return true;
  const auto is_plain = [](int form) {
    return form == number_form::kDot || form == number_form::kComma || form == number_form::kChinese;
  };
  const int a = FormOfLabel(first), b = FormOfLabel(next);
  const bool are_chinese = IsChineseForm(a) && IsChineseForm(b);
  if (a == number_form::kBracketed) {
    if (is_plain(b) || IsChineseForm(b)) return true;
  } else if ((is_plain(a) && b == number_form::kBracketed) || IsChineseForm(a) != IsChineseForm(b)) {
    return true;
  }
  // Two emphasized Chinese labels count as headings, which need more to stay together: with a line
  // height of 10, a gap of 19 parts them, a gap of 18 does not.
  const bool are_headings = are_chinese && first.is_emphasized && next.is_emphasized;
  return are_headings && (gap > 1.8f * next.line_height || (first.is_dialogue && next.is_dialogue));
}

bool NumberingsDiffer(const CJXQDFLR_TBPRecord& first_record, const CJXQDFLR_TBPRecord& next_record,
                      const Line& first, const Line& next, Edition edition) {
  constexpr int kMaxLevels = 2, kFewLines = 2;
  const int first_code = StatisticLineFirstPositive(first).value_or(0);
  const int next_code = StatisticLineFirstPositive(next).value_or(0);
  // A line without a positive label code has no numbering to compare, so it cannot break the chain
  // here.
  if (first_code == 0 || next_code == 0) return false;
  const ListLabelCode a = UnpackLabel(first_code), b = UnpackLabel(next_code);
  const auto is_letter = [](NumberingKind kind) {
    return kind == NumberingKind::kLowerLetter || kind == NumberingKind::kUpperLetter;
  };
  // Lower and upper case letters count as the same kind, but a letter and a digit do not.
  if (a.form != b.form || (a.kind != b.kind && !(is_letter(a.kind) && is_letter(b.kind)))) return true;
  // The length test keeps the index within the text and asks for something after the tilde.
  if (edition == Edition::Full && b.form == LabelForm::kMultiLevel &&
      b.length + size_t{1} < next.text.size() && IsTildeChar(next.text[b.length])) {
    return false;  // "3~5 …"
  }
  if ((b.form != LabelForm::kOrdinal && b.form != LabelForm::kMultiLevel) || a.detail == b.detail)
    return false;
  if (a.detail > kMaxLevels || b.detail > kMaxLevels) return true;
  // Reached only with unequal details of at most 2. The record with the lower one decides: if it
  // has one or two lines the numberings differ, if it has three the chain may go on.
  return (a.detail < b.detail ? first_record : next_record).lines.Length() <= kFewLines;
}

// Expects `first_record` to open the list or level and not to be merely the record before, since
// the label tests compare with the opening line. The gap is always the one directly above
// `next_record`.
bool ListMarkersBreakChain(const Block& block, const CJXQDFLR_TBPRecord& first_record,
                           const CJXQDFLR_TBPRecord& next_record) {
  const Line &first = *block.lines[first_record.lines.begin], &next = *block.lines[next_record.lines.begin];
  const bool is_lite = block.edition() == Edition::Lite;
  if (first.HasLabels() && next.HasLabels()) {
    const float gap = block.LineGapBefore(next_record.lines.begin);
    if (first.is_emphasized != next.is_emphasized && gap > 1.3f * block.block_mean_line_gap) return true;
    if (is_lite && first.is_false_number_label && first.start_indent < 0.5f) return true;
    // Mixed labels are let through in tables and marked contents, but NumberingsDiffer below still
    // has its say.
    const bool may_mix = !is_lite && (block.block_contents_mark || block.region_kind == RegionKind::kTable);
    if (!may_mix && LabelsDiffer(first, next, gap)) return true;
  }
  return NumberingsDiffer(first_record, next_record, first, next, block.edition());
}

// ---- Lists whose items hold lists of another sort: bullets below numbers, "a)" below "1."

// "1.", "1.1", "a)" or a bullet. "2 Results" and "08 October" begin no such item, nor does a full stop.
bool HasSoundLabel(const Line& line) {
  if (!line.HasLabels() || line.is_false_number_label || IsOneOf(line.FirstChar(), U".。")) return false;
  const ListLabelCode label = OrdinalLabelOf(line);
  // The test for length 0 has to stand before the last one, which reads the character at length -
  // 1. A label such as "1." passes by its final punctuation, "1.1" by its levels.
  const bool is_section = label.form == LabelForm::kMultiLevel && label.detail > 1;
  return HasBullet(line) || is_section || label.length == 0 ||
         base::MajorClassOf(CharAt(line.text, label.length - 1)) == base::MajorClass::Punctuation;
}

// An emphasized line above one that is not counts as a heading, and a heading holds no list.
bool MayHoldOtherList(const Line& item, const Line& inner) {
  const bool is_heading = item.is_emphasized && !inner.is_emphasized;
  return !is_heading && HasSoundLabel(item) && HasSoundLabel(inner);
}

// "2.3" after "2.1". What has no number may follow anything.
bool CountsOn(const Line& line, const Line& next) {
  const std::span<const int> before = NumbersOfLabel(line), after = NumbersOfLabel(next);
  // Also keeps the lines below from taking the last number of an empty label. Numbers may be
  // skipped, but "3" does not count on from "2.1", as the numbers before the last differ.
  if (before.empty() || after.empty()) return true;
  return std::ranges::equal(before.first(before.size() - 1), after.first(after.size() - 1)) &&
         after.back() > before.back();
}

// "a)" below "1)", "(i)" below "(2)", "1.2.1" below "1.2"
bool IsLabelledAsPartOf(const Line& item, const Line& inner) {
  const ListLabelCode a = OrdinalLabelOf(item), b = OrdinalLabelOf(inner);
  // Bracketed labels are compared by form and detail only, which siblings may share as well.
  // HasOtherItem is asked only after ListMarkersBreakChain has found the labels to differ.
  if (a.form == LabelForm::kBeforeBracket || a.form == LabelForm::kBracketed)
    return a.form == b.form && a.detail == b.detail;
  const std::span<const int> whole = NumbersOfLabel(item), part = NumbersOfLabel(inner);
  return !whole.empty() && part.size() == whole.size() + 1 &&
         std::ranges::equal(whole, part.first(whole.size()));
}

// Where lines start says nothing if all stand around one centre. Those that fill the block differ as much in
// their centres as in their starts.
bool AreCentred(const Block& block, CJXQDFLR_IntRange lines) {
  constexpr int kFewest = 3;
  constexpr float kSamePlace = 1;  // in font sizes
  CJXQDFLR_FloatRange starts, twice_centres;
  for (int i = lines.begin; i < lines.end; ++i) {
    const Line& line = *block.lines[i];
    starts.AddValue(line.start_indent);
    // The difference of the two indents moves twice as far as the centre. Indents of 10, 30 and 50
    // on both sides give 0 each time against starts that spread over 40, so the lines are centred;
    // with end indents of 0 both spread over 40 and they are not.
    twice_centres.AddValue(line.start_indent - line.end_indent);
  }
  return lines.Length() >= kFewest &&
         twice_centres.Length() < kSamePlace * block.lines[lines.begin]->font_size &&
         2 * twice_centres.Length() < starts.Length();
}

// ---- Chains: records of one type, each of which starts where the last one ends

class RecordChains {
 public:
  RecordChains(const Block& block, const RecordTable& records, RecordType type)
      : block_(block),
        type_(type),
        longest_(records.LineCount()),
        gap_below_(records.LineCount()),
        next_item_(records.LineCount()) {
    // Runs from the last line to the first because FindLongestRecordFrom reads the results for
    // later lines.
    for (int i = records.LineCount() - 1; i >= 0; --i) longest_[i] = FindLongestRecordFrom(records, i);
  }

  // Empty when no record starts there.
  std::vector<CJXQDFLR_TBPRecord*> From(int first_line) {
    std::vector<CJXQDFLR_TBPRecord*> chain;
    Levels levels;
    CJXQDFLR_TBPRecord* next = longest_[first_line];
    while (next) {
      // Closes the levels further in than this record, so a list below the next item starts with a
      // fresh Level.
      levels.erase(levels.upper_bound(LevelOf(*next)), levels.end());
      // try_emplace keeps a level that is already open, with its first item; only `last` moves on.
      Level& level = levels.try_emplace(LevelOf(*next), next).first->second;
      level.last = next;
      chain.push_back(next);
      next = Below(*next);
      // The next record is tested before it enters `levels`, so BreaksOff sees only the items
      // above it.
      if (next && (BreaksOff(*chain.front(), levels, *next) || HasLargeGap(*chain.back(), *next))) break;
    }
    return chain;
  }

 private:
  // A title of contents that goes on is several records, if the lines that it seems to take are entries too.
  CJXQDFLR_TBPRecord* FindLongestRecordFrom(const RecordTable& records, int first_line) const {
    CJXQDFLR_TBPRecord *longest = nullptr, *second = nullptr;
    records.ForEachFrom(first_line, [&](int, CJXQDFLR_TBPRecord& record) {
      if (record.TypeCode() != type_) return;
      // Takes the records from a line to come shortest first, so the last two seen are the longest
      // and the one before it.
      second = longest;
      longest = &record;
    });
    if (type_ != RecordType::kContents || !second) return longest;
    // A leader or an entry mark on the extra lines shows that the longest record is right to take
    // them.
    for (int i = second->lines.end; i < longest->lines.end; ++i) {
      if (block_.lines[i]->has_leader || block_.lines[i]->is_contents_entry) return longest;
    }
    for (int i = second->lines.end; i < longest->lines.end; i = longest_[i]->lines.end) {
      // Has to come before the loop steps on, which reads through this pointer. A line where no
      // contents record starts means that the extra lines are not entries of their own.
      if (!longest_[i]) return longest;
    }
    return second;
  }

  // The records at one indent within the item around them.
  struct Level {
    Level(CJXQDFLR_TBPRecord* record) : first(record), last(record) {}
    CJXQDFLR_TBPRecord *first, *last;
    // Set when a list with other labels was accepted below an item. From then on, further items at
    // this indent must also count on from the last one.
    bool holds_other_list = false;
  };
  using Levels = std::map<int, Level>;  // that of the last record, and those around it

  const Line& FirstLine(const CJXQDFLR_TBPRecord& record) const { return *block_.lines[record.lines.begin]; }
  int LevelOf(const CJXQDFLR_TBPRecord& record) const { return FirstLine(record).indent_level; }
  CJXQDFLR_TBPRecord* Below(const CJXQDFLR_TBPRecord& record) const {
    return record.lines.end < std::ssize(longest_) ? longest_[record.lines.end] : nullptr;
  }

  bool BreaksOff(const CJXQDFLR_TBPRecord& first, Levels& levels, const CJXQDFLR_TBPRecord& next) {
    // For contents only the first record matters: a contents title ends its chain at once, and
    // anything else lets it go on.
    if (type_ != RecordType::kList) return FirstLine(first).is_contents_title;
    const auto deeper = levels.upper_bound(LevelOf(next));
    // Next is further out than every open level, so it is compared with the record that opened the
    // chain. With a font size of 12 there, 16 ends the list and 15 does not.
    if (deeper == levels.begin()) {
      constexpr float kMuchLarger = 1.25f;  // a heading below the list
      return FirstLine(next).font_size > kMuchLarger * FirstLine(first).font_size ||
             ListMarkersBreakChain(block_, first, next);
    }
    // The innermost open level that is not further in than `next`: its siblings if the indents are
    // equal, otherwise the items around it.
    auto& [indent, around] = *std::prev(deeper);
    if (indent == LevelOf(next) && block_.preset_list_ranges.empty() &&
        AreNames(FirstLine(*around.last), FirstLine(next)))
      return true;
    // Differing labels end the chain among siblings, but further in they may open an inner list.
    // In "1.", "a)", "b)", "2." the "a)" is accepted because NextItem finds "2." after "1.", and
    // "2." then counts on from "1.".
    if (ListMarkersBreakChain(block_, *around.first, next)) {
      if (indent == LevelOf(next) || !MayHoldOtherList(FirstLine(*around.last), FirstLine(next)) ||
          !HasOtherItem(around, next))
        return true;
      around.holds_other_list = true;
    }
    return indent == LevelOf(next) && around.holds_other_list &&
           !CountsOn(FirstLine(*around.last), FirstLine(next));
  }

  // The next item at the same indent; null when there is none.
  const CJXQDFLR_TBPRecord* NextItem(const CJXQDFLR_TBPRecord& record) {
    // The outer optional tells "not looked up yet" from a known null. The first line suffices as
    // key because only records out of `longest_` come here.
    std::optional<const CJXQDFLR_TBPRecord*>& known = next_item_[record.lines.begin];
    if (known) return *known;
    const CJXQDFLR_TBPRecord* next = Below(record);
    while (next && LevelOf(*next) > LevelOf(record)) next = Below(*next);
    const bool is_alike = next && LevelOf(*next) == LevelOf(record) &&
                          !ListMarkersBreakChain(block_, record, *next) &&
                          CountsOn(FirstLine(record), FirstLine(*next));
    known = is_alike ? next : nullptr;
    return *known;
  }

  // A single item with a list below it is no list, but a heading or a sentence, unless their labels tell.
  bool HasOtherItem(const Level& level, const CJXQDFLR_TBPRecord& inner) {
    // Two items at the level are enough, as is one that follows later. Failing that, "1.2" may
    // still hold "1.2.1" if "1.2.2" comes after it.
    return level.first != level.last || NextItem(*level.last) ||
           (IsLabelledAsPartOf(FirstLine(*level.last), FirstLine(inner)) && NextItem(inner));
  }

  // All chains that come to a record go on from it with the same one.
  bool HasLargeGap(const CJXQDFLR_TBPRecord& record, const CJXQDFLR_TBPRecord& next) {
    std::optional<bool>& known = gap_below_[record.lines.begin];
    if (!known) known = MeasureGaps({record.lines.begin, next.lines.end});
    return *known;
  }
  // Covers the lines of both records, so gaps inside them count too, but not the one above the
  // first line.
  bool MeasureGaps(CJXQDFLR_IntRange lines) const {
    const float mean_gap = std::max(0.0f, block_.MeanLineGap(lines)), height = block_.MeanLineHeight(lines);
    for (int i = lines.begin + 1; i < lines.end; ++i) {
      const float gap = GapAbove(block_, i);
      // With a height of 10 and a mean gap of 4, a gap of 20 is large (16 over the mean) and 19 is
      // not. With a mean of 40, a gap of 51 is large for exceeding five heights.
      if (gap >= mean_gap && (gap - mean_gap > 1.59f * height || gap > 5 * height)) return true;
    }
    return false;
  }

  const Block& block_;
  const RecordType type_;
  std::vector<CJXQDFLR_TBPRecord*> longest_;    // by first line
  std::vector<std::optional<bool>> gap_below_;  // of those
  std::vector<std::optional<const CJXQDFLR_TBPRecord*>> next_item_;
};

}  // namespace

// Adds one strongest piece of evidence for every two runs of equal level, but at least one and no
// more than there are distinct levels. Levels 1, 2, 2, 1, 2 make four runs and two distinct
// levels, hence two pieces; 1, 1, 1 gives one.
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
  // Lite demotes in every region; other editions leave footnotes and bibliographies as they are.
  const bool may_demote =
      block_.edition() == Edition::Lite ||
      (block_.region_kind != RegionKind::kFootnote && block_.region_kind != RegionKind::kBibliography);
  RepairContentsLines(block_, records);
  if (may_demote) DemoteLoneEntries(block_, records);

  RecordChains contents(block_, records, RecordType::kContents), lists(block_, records, RecordType::kList);
  // No line is skipped after a chain, so the later records of a long chain can form a shorter one
  // of their own.
  for (int i = 0; i < records.LineCount(); ++i) {
    std::vector<CJXQDFLR_TBPRecord*> chain = contents.From(i), list = lists.From(i);
    const auto end_of = [i](const auto& records) { return records.empty() ? i : records.back()->lines.end; };
    // Contents win a tie. When neither chain exists both ends are `i`, and the empty chain is
    // dropped below.
    if (end_of(chain) < end_of(list)) chain = std::move(list);
    if (chain.size() < 2) continue;

    const CJXQDFLR_IntRange lines{i, end_of(chain)};
    const auto record = MakeCounted<CJXQDFLR_TBPListTOCOrganizerRecord>(*this, lines);
    const bool are_centred = AreCentred(block_, lines);
    for (CJXQDFLR_TBPRecord* part : chain) {
      // Centred lines all get the level of the first one, which makes the forest flat: one root
      // and depth 0 throughout.
      const int first = are_centred ? i : part->lines.begin;
      record->forest.AddRecord(RecordRef(part), block_.lines[first]->indent_level);
    }
    std::vector<int> levels;
    record->CollectEvidence(levels);
    record->score = CombineEvidenceScore(levels, lines.Length(), block_.StateGetItemCount());
    const CJXQDFLR_TBPRecord* other = records.Find(lines);
    // An equal score leaves the earlier record in place.
    if (!other || other->score < record->score) records.Set(lines, record);
  }
  // Comes last, when it is settled which items have been joined to others and which have remained
  // single.
  if (may_demote) DemoteSingleItemRecords(block_, records);
}

}  // namespace layout
