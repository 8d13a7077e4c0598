/*
 * Turns lines already taken for contents into a record, in two passes. The lines are first split
 * into entries at large gaps and at changes of indent level; ItemCutter then walks down each entry
 * and cuts it into items, recording how the line with the number ends compared with the title
 * above it. Entries are cut from top to bottom, because one that lacks a number may take lines
 * from the next, which shrinks or disappears. A failure at any step drops the whole record, so
 * BuildContentsRecord returns either a complete result or null.
 */
#include "layout/paragraph/contents/entry_items.h"

#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/numerals.h"
#include "layout/paragraph/contents/entry_lines.h"
#include "layout/paragraph/contents/entry_shape.h"
#include "layout/paragraph/lines/line_labels.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;
using Entry = CJXQDFLR_ListSegment;
using Entries = std::vector<Entry>;

// ---- Entries: lines without a large gap

Entry NewEntry(const Block& block, int index, float unit) {
  // The level is that of the first line and stays so when lines are added. SplitIntoEntries
  // compares each further line with it, not with the line directly above.
  const Line& line = *block.lines[index];
  return {.lines = {index, index + 1},
          .level = line.indent_level,
          .unit = unit,
          .min_end_indent = line.end_indent};
}

void AddLineTo(const Block& block, int index, Entry& entry) {
  entry.lines.end = index + 1;
  const float end_indent = block.lines[index]->end_indent;
  // A small end indent means a line that ends far out, so the smallest one belongs to the line
  // that reaches furthest.
  if (!(end_indent > entry.min_end_indent)) entry.min_end_indent = end_indent;
}

// "(3)" or "1.2" before a gap.
bool BeginsWithNumberColumn(const Line& line, float unit) {
  constexpr size_t kLongestNumber = 4;
  const CJXQ_WideString& number = line.first_part_text;
  // The gap count is tested first because GapAt(0) needs a gap. With a unit of 12, the gap must be
  // at least 12 wide, and "1.2" passes with three characters while "1.2.3" has five and fails.
  return line.part_ranges.GapCount() > 0 && !(unit > line.part_ranges.GapAt(0).Length()) && !number.empty() &&
         number.size() <= kLongestNumber && std::ranges::any_of(number, IsUnicodeDigit) &&
         std::ranges::all_of(number, [](char16_t c) {
           return IsLeaderChar(c) || IsOneOf(c, U"()（）") || IsUnicodeDigit(c);
         });
}

// The number stands in a column of its own and its title on the next line, so the two differ in
// level although they are one entry. Only a line that is deeper by more than two levels is refused
// here: from level 1, level 3 passes and level 4 doesn't.
bool JoinsAcrossLevels(const Line& above, const Line& line, int level, float unit) {
  constexpr int kMaxLevels = 2;
  return line.indent_level - level <= kMaxLevels && HasPageReference(line) &&
         (line.has_leader || line.is_link) && !HasPageReference(above) && !above.has_leader &&
         !above.is_link && BeginsWithNumberColumn(above, unit);
}

// Nothing but a leader and a number.
bool IsLeaderWithNumber(const Line& line) {
  // The minimum length keeps a bare page number such as "12" from passing as a leader.
  constexpr size_t kShortest = 8;
  return line.text.size() >= kShortest && std::ranges::all_of(line.text, [](char16_t c) {
           return IsDotLeaderChar(c) || IsUnicodeDigit(c) || RomanNumeralDigitValue(c);
         });
}

// Factors of the unit. A title whose number is still to come may stand further from the line
// below, and further still when that line is only a leader with its number.
constexpr float kLargeGap = 1.2f, kLargeGapAboveNumber = 1.5f, kLargeGapAboveLeader = 1.7f;

Entries SplitIntoEntries(const RangeFacts& range, float unit) {
  const Block& block = range.block;
  // A range that starts below the top of the block, or with a link that is no title, is one entry
  // whatever its gaps and levels are.
  const bool is_one = range.lines.begin > 0 || (range.First().is_link && !range.First().is_contents_title);
  Entries entries = {NewEntry(block, range.lines.begin, unit)};
  // Describes the first line of the current entry, so it must be set again whenever a new entry is
  // opened.
  bool first_is_entry = IsEntryLine(block, range.lines.begin);
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    const Line &above = range.At(i - 1), &line = range.At(i);
    const auto joins = [&] {
      if (is_one) return true;
      const int level = entries.back().level;
      if (line.indent_level != level && !JoinsAcrossLevels(above, line, level, unit)) return false;
      float largest = kLargeGap;
      // The wider limit applies only while the entry still waits for its number. With a unit of
      // 12, a gap of 17 splits at 1.2 (14.4) but joins at 1.5 (18).
      if (!first_is_entry && IsEntryLine(block, i))
        largest = IsLeaderWithNumber(line) ? kLargeGapAboveLeader : kLargeGapAboveNumber;
      return !(block.LineGapBefore(i) > largest * unit);
    };
    if (joins()) {
      AddLineTo(block, i, entries.back());
    } else {
      entries.push_back(NewEntry(block, i, unit));
      first_is_entry = IsEntryLine(block, i);
    }
  }
  return entries;
}

// Expects exactly two lines and gives one entry or two. Unlike SplitIntoEntries it never joins
// because of where the range begins.
Entries SplitTwoLineEntries(const RangeFacts& range, float unit) {
  const Block& block = range.block;
  const int second = range.lines.begin + 1;
  const Line &above = range.First(), &line = range.Last();
  const bool first_is_entry = IsEntryLine(block, range.lines.begin);
  // A second line further in may join only if it is a number and the first line is neither a
  // number nor an entry. A second line further out never joins.
  const bool may_join =
      line.indent_level == above.indent_level || (!first_is_entry && line.indent_level > above.indent_level &&
                                                  line.is_number_list && !above.is_number_list);
  const float largest = !first_is_entry && IsEntryLine(block, second) ? kLargeGapAboveNumber : kLargeGap;
  Entries entries = {NewEntry(block, range.lines.begin, unit)};
  if (may_join && !(block.LineGapBefore(second) > largest * unit)) {
    AddLineTo(block, second, entries.front());
  } else {
    entries.push_back(NewEntry(block, second, unit));
  }
  return entries;
}

// ---- Items: a title with its number

// Whether the last line of an item, which holds the number, reaches further than those above. All items of an
// entry agree.
enum class LastLine : uint8_t { kUnknown, kAlone, kReachesFurther, kStopsShort };

class ItemCutter {
 public:
  ItemCutter(const RangeFacts& range, ContentsRange kind) : range_(range), block_(range.block), kind_(kind) {}

  // False when the lines are no items. An entry without a number may take lines of the next one, which then
  // may be left without any.
  bool Cut(Entry& entry, Entry* next) {
    last_line_ = LastLine::kUnknown;
    LastLine found = LastLine::kUnknown;
    // An item has at least one line, so each round moves on and the items cover the entry without
    // holes.
    for (int begin = entry.lines.begin; begin < entry.lines.end; begin = entry.items.back().end) {
      CJXQDFLR_IntRange item{begin, begin + 1};
      const std::optional<LastLine> ending =
          EndsHere(entry, begin) ? TakeNumbered(entry, item) : TakeWrapped(entry, item);
      if (!ending) return false;
      found = *ending;
      // Only items of several lines are tested, since spacing and weight can only change between
      // lines.
      if (item.Length() > 1 && !(block_.SpacingConsistent(item) && block_.FontWeightContinuous(item)))
        return false;
      if (!Agree(found)) return false;
      entry.items.push_back(item);
    }
    // The ending of the last item decides. kUnknown comes only from TakeWrapped when it runs out
    // of lines, and then only an item of a single line may look for its number in the next entry.
    if (found != LastLine::kUnknown) return true;
    return entry.items.back().Length() == 1 && next && ExtendEntryIntoNext(entry, *next);
  }

 private:
  const Line& At(int index) const { return *block_.lines[index]; }

  bool Agree(LastLine found) {
    if (last_line_ == LastLine::kUnknown) {
      last_line_ = found;
      return true;
    }
    // kAlone fits with any other ending, so a conflict is only one item that reaches further
    // beside one that stops short.
    return found == last_line_ || found <= LastLine::kAlone || last_line_ == LastLine::kAlone;
  }

  static LastLine Compare(const Line& last, float end_indent) {
    return last.end_indent < end_indent ? LastLine::kReachesFurther : LastLine::kStopsShort;
  }

  // The line above stops early, although the first word of this one would have fitted on it.
  bool IsBreak(const Entry& entry, int index, float end_indent) const {
    // `end_indent` must already include the line at `index`, so `room` is what the line above left
    // free. With a unit of 12, 60 free and a first word of 30, the word would have fitted and this
    // is a break; with a first word of 70 it is ordinary wrapping.
    const float room = std::fabs(At(index - 1).end_indent - end_indent);
    return room > 0.8f * entry.unit && room > At(index).first_token_length;
  }

  // True leads to TakeNumbered, false to TakeWrapped. Lines between known entries pass at once, as
  // they need no number. In a found range of several lines only an entry line passes, while a
  // single line may also pass by its neighbours or, in a marked block, by its numeral or label.
  bool EndsHere(const Entry& entry, int index) const {
    const Line& line = At(index);
    const bool is_single = range_.Count() == 1;
    if (kind_ != ContentsRange::kFound || IsEntryLine(block_, index)) return true;
    if (!is_single) return false;
    if (entry.lines.Length() == 1 && IsLooseEntryLine(block_, index)) return true;
    if (!block_.block_contents_mark) return false;
    return range_.edition() == Edition::Lite
               ? line.starts_with_numeral
               : line.HasLabels() && line.labels.front().code < label_code::kBullet;
  }

  // The first line is an entry by itself, or the number follows.
  std::optional<LastLine> TakeNumbered(const Entry& entry, CJXQDFLR_IntRange& item) const {
    constexpr size_t kLongestNumber = 4;
    const int begin = item.begin;
    const Line& first = At(begin);
    const Line* second = begin + 1 < entry.lines.end ? &At(begin + 1) : nullptr;
    // Two numbers below each other can't be a title with its number, so the record is refused.
    if (second && first.is_number_list && second->is_number_list) return std::nullopt;

    LastLine ending = LastLine::kAlone;
    const Line* last = &first;
    float end_indent = first.end_indent;
    if (!first.has_leader && !HasPageReference(first)) {
      for (int i = begin + 1; i < entry.lines.end; ++i) {
        const Line& line = At(i);
        last = &line;
        // A plain number counts only as the last line of the entry and with four characters at
        // most, or a numbered title in the middle would end the item.
        const bool is_number =
            i + 1 == entry.lines.end && line.is_number_list && line.text.size() <= kLongestNumber;
        if (line.has_leader || HasPageReference(line) || is_number) {
          // `end_indent` covers only the lines above here, as this line is not yet included in it.
          ending = Compare(line, end_indent);
          item.end = i + 1;
          break;
        }
        end_indent = std::min(end_indent, line.end_indent);
        if (IsBreak(entry, i, end_indent)) break;
        item.end = i + 1;
      }
    }

    // Two lines that belong together for another reason.
    if (!second || entry.lines.end != begin + 2) {
      // With more than two lines left, a table row still holds the first two together, and
      // std::max keeps an item that is already longer.
      if (second && block_.block_contents_mark && second->follows_table_row)
        item.end = std::max(item.end, begin + 2);
      return ending;
    }
    // A leader without a number is unfinished, so the second line is taken too, unless the line
    // with the leader ended early enough for a word to fit.
    if (last->has_leader && !HasPageReference(*last)) {
      const bool may_follow =
          (!second->has_leader || second->has_leading_leaders || last->has_trailing_leaders) &&
          !second->is_link;
      const float room = last->end_indent - std::min(last->end_indent, second->end_indent);
      if (may_follow && !(room > 0.8f * entry.unit && room > last->first_token_length)) {
        ending = LastLine::kStopsShort;
        item.end = begin + 2;
      }
    } else if (IsSplitPageReference(*last, *second)) {
      ending = Compare(*last, end_indent);
      item.end = begin + 2;
    } else if (block_.block_contents_mark && second->follows_table_row) {
      item.end = begin + 2;
    }
    return ending;
  }

  // The title goes on until a line is an entry.
  std::optional<LastLine> TakeWrapped(const Entry& entry, CJXQDFLR_IntRange& item) const {
    const int begin = item.begin, count = entry.lines.Length();
    const Line& first = At(begin);
    // A title with its leader, and the number alone below it at nearly the same start.
    if (begin == entry.lines.begin && count == 2 && first.has_leader && !HasPageReference(first)) {
      const Line& second = At(begin + 1);
      if (!second.has_leader && !second.is_link && !HasPageReference(second) && second.is_short_number &&
          std::fabs(first.start_indent - second.start_indent) < 0.6f * entry.unit) {
        item = entry.lines;
        return LastLine::kStopsShort;
      }
    }
    if (begin == entry.lines.begin && count == 3 && begin > 0 &&
        IsWrappedEntry(block_, entry.lines, entry.unit)) {
      item = entry.lines;
      return LastLine::kStopsShort;
    }
    float end_indent = first.end_indent;
    for (int i = begin + 1; i < entry.lines.end; ++i) {
      item.end = i + 1;
      // Tested before the break, so the line with the number may follow a line that ends early. A
      // break before any other line refuses the whole record.
      if (IsEntryLine(block_, i)) return Compare(At(i), end_indent);
      end_indent = std::min(end_indent, At(i).end_indent);
      if (IsBreak(entry, i, end_indent)) return std::nullopt;
    }
    return LastLine::kUnknown;
  }

  // Takes lines from the top of the next entry until one ends with a number. Both ranges move
  // together, so no line belongs to two entries. They are not restored on failure, which is
  // harmless because the record is then dropped.
  bool ExtendEntryIntoNext(Entry& entry, Entry& next) {
    if (next.level <= entry.level || block_.LineGapBefore(next.lines.begin) > 1.2f * entry.unit) return false;
    float end_indent = At(entry.items.back().begin).end_indent;
    while (next.lines.HasLength()) {
      const int i = next.lines.begin;
      const bool is_last = IsEntryLine(block_, i);
      if (is_last && !Agree(Compare(At(i), end_indent))) return false;
      end_indent = std::min(end_indent, At(i).end_indent);
      // A finished sentence after a line that ended early is running text, not the rest of a
      // title.
      if (!is_last && At(i).ends_with_sentence_mark && IsBreak(entry, i, end_indent)) return false;
      entry.items.back().end = entry.lines.end = next.lines.begin = i + 1;
      if (is_last) return true;
    }
    return false;
  }

  const RangeFacts& range_;
  const Block& block_;
  const ContentsRange kind_;
  LastLine last_line_ = LastLine::kUnknown;
};

}  // namespace

RecordRef BuildContentsRecord(const RangeFacts& range, float unit, ContentsRange kind,
                              CJXQDFLR_TBPTOCRecognizer& creator) {
  const auto record = MakeCounted<CJXQDFLR_TBPTOCRecord>(creator, range.lines);
  Entries& entries = record->segments;
  entries = kind == ContentsRange::kTwoLinesBetween ? SplitTwoLineEntries(range, unit)
                                                    : SplitIntoEntries(range, unit);
  ItemCutter cutter(range, kind);
  for (size_t i = 0; i < entries.size(); ++i) {
    Entry* next = i + 1 < entries.size() ? &entries[i + 1] : nullptr;
    if (!cutter.Cut(entries[i], next)) return nullptr;
    // An entry emptied by the one above has no items and must not stay in the record. `next` is
    // invalid after this, and the loop reads the size again.
    if (next && !next->lines.HasLength()) entries.erase(entries.begin() + i + 1);
  }
  if (!record->HasOneLevel()) return nullptr;
  std::vector<int> levels;
  // Evidence is collected only now, when the entries and items no longer change.
  record->CollectEvidence(levels);
  record->score = CombineEvidenceScore(levels, range.Count(), range.block.StateGetItemCount()) +
                  range.BonusForCloseLines();
  return record;
}

}  // namespace layout
