/*
 * Decides whether a range of lines reads like entries of a table of contents. The call operator
 * first refuses on signs in the lines and in the block as a whole, then accepts what a leader or
 * the region vouches for, and measures the columns left by the ink only when neither does. Its
 * answers about the whole block, whether it is a list of references or a column of figures, are
 * worked out once and kept, so an object serves a single block whose lines stay as they are.
 * Refusals that go through `needs` are noted in the context of the block.
 */
#include "layout/paragraph/contents/contents_block.h"

#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/page_numbers.h"
#include "layout/framework/verdicts.h"
#include "layout/paragraph/contents/entry_lines.h"
#include "layout/paragraph/contents/entry_shape.h"
#include "layout/paragraph/lines/line_labels.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;

// Between a title or an entry above, and an entry below.
bool IsBetweenEntries(const Block& block, int index) {
  const Line& line = *block.lines[index];
  if (line.is_link || HasPageReference(line) || !block.segment_lines.ContainsValue(index)) return false;
  const auto any_of = [&](int first, int last, auto test) {
    for (int i = first; i <= last; ++i) {
      // The index is checked before the line is read, since two lines up or down may lie outside
      // the segment.
      if (block.segment_lines.ContainsValue(i) && test(*block.lines[i])) return true;
    }
    return false;
  };
  return any_of(index - 2, index - 1,
                [](const Line& near) { return near.is_contents_title || near.has_leader; }) &&
         any_of(index + 1, index + 2, [](const Line& near) { return near.has_leader; });
}

// A title with a leader above its number.
bool HasNumberBelowLeader(const Line& first, const Line& second) {
  return first.has_leader && !HasPageReference(first) && !second.has_leader && !second.is_link &&
         !HasPageReference(second) && second.is_short_number;
}

// Within contents that began earlier: a line of a row that goes on, or one with a label that stops early.
bool GoesOnInContents(const RangeFacts& range) {
  const Line &above = range.At(range.lines.begin - 1), &line = range.First();
  if (above.has_column_gaps && above.indent_level + 1 == line.indent_level && line.follows_table_row)
    return true;
  if (range.edition() == Edition::Lite) return line.starts_with_numeral;
  return line.HasLabels() && line.labels.front().code < label_code::kBullet &&
         line.end_indent > 10 * range.block.block_mean_line_height;
}

// Short means under 0.6 of the length of the block: in a block of 400, a bracketed line of 200
// counts and one of 250 does not.
bool HasShortNote(const RangeFacts& range) {
  return range.Any([&](const Line& line) {
    return line.is_bracket_enclosed && range.block.LengthOf(line) < 0.6f * range.block.LengthOfBlock();
  });
}

// ---- The columns of the range

struct Columns {
  CJXQDFLR_RangeList ranges;
  float closed_gap;  // narrower gaps part no columns
  bool has_leader_below = false;
};

// What the lines around the range have to do with contents.
struct Surroundings {
  bool are_alike = false, has_leader_below = false;
};

// Looks at five lines on either side and stops at the first that resembles contents. A leader is
// therefore noted only up to that line, and the lines above are not visited once one below has
// answered.
Surroundings LookAround(const RangeFacts& range) {
  constexpr int kReach = 5;  // lines
  const Block& block = range.block;
  const int end = range.lines.end;
  const auto is_alike = [](const Line& line) {
    return line.is_link || HasPageReference(line) || line.has_caption_keyword;
  };
  Surroundings around;
  for (int i = end; !around.are_alike && i < std::min(block.segment_lines.end, end + kReach); ++i) {
    around.has_leader_below |= range.At(i).has_leader;
    around.are_alike = is_alike(range.At(i)) || IsLeaderLine(block, range.At(i));
  }
  for (int i = end - 2; !around.are_alike && i >= std::max(block.segment_lines.begin, end - 1 - kReach);
       --i) {
    around.are_alike = is_alike(range.At(i)) || range.At(i).has_leader;
  }
  return around;
}

CJXQDFLR_RangeList InkOf(const RangeFacts& range) {
  CJXQDFLR_RangeList ink(range.block.frame.Sign(kLineStart) > 0);
  for (const Line& line : range.Lines()) ink.AddAll(line.ink_ranges);
  return ink;
}

// Nothing when the last line alone is no entry.
std::optional<Columns> FindColumns(const RangeFacts& range, float height) {
  // The weaker the evidence, the wider a gap must be to part columns. At a height of 10 that is 5
  // with a trailing number, 9 without one, 20 when one line spans the range and 25 when nothing
  // around looks like contents.
  constexpr float kGap = 0.5f, kGapWithoutNumber = 0.9f, kGapOfSpannedRange = 2,
                  kGapOfLoneRange = 2.5f;  // line heights
  Columns columns{InkOf(range), kGap * height};
  if (range.Any(&Line::trailing_number_after_gap)) return columns;

  float factor = kGapWithoutNumber;
  if (range.Count() > 1) {
    // One line covers what all cover together.
    const Line* widest = nullptr;
    bool has_other = false;
    for (const Line& line : range.Lines()) {
      if (line.ink_ranges.Equals(columns.ranges)) {
        widest = &line;
      } else {
        has_other = true;
      }
      // Both are needed: if every line had the same ink, none of them would be spanning the
      // others.
      if (widest && has_other) break;
    }
    if (widest && has_other) {
      factor = kGapOfSpannedRange;
      // A spanning line in larger type has wider spaces between its words, so its own height sets
      // the measure if it is greater.
      height = std::max(height, widest->line_height);
    }
  }
  const Surroundings around = LookAround(range);
  columns.has_leader_below = around.has_leader_below;
  if (!around.are_alike) {
    if (range.Count() > 1) {
      // Facts of its own for the last line, because the caller goes on using those measured for
      // the whole range.
      RangeFacts last(range.block);
      last.Measure({range.lines.end - 1, range.lines.end});
      if (!EntryShapeTest(last)) return std::nullopt;
    }
    // Replaces the factor chosen above, but a height raised by a spanning line stays.
    factor = kGapOfLoneRange;
  }
  columns.closed_gap = height * factor;
  return columns;
}

// "第一章 …" in bold, at the edge of the block.
bool IsChapter(const RangeFacts& range) {
  const Line& line = range.First();
  return range.Count() == 1 && line.HasLabels() && line.indent_level <= 1 && line.is_emphasized &&
         UnpackLabel(line.labels.front().ordinal_label).kind == NumberingKind::kChineseNumeral;
}

bool LiesInColumnOfTitles(const RangeFacts& range, const CJXQDFLR_FloatRange& extent) {
  const CJXQDFLR_RangeList& columns = range.block.columns;
  // Leaves out the last column, where the numbers would stand; a block with one column has none
  // for titles.
  for (int i = 0; i + 1 < columns.Count(); ++i) {
    if (columns.At(i).Contains(extent)) return true;
  }
  return false;
}

}  // namespace

bool ContentsBlockTest::IsReferenceList() {
  constexpr int kFewLabels = 2;
  if (is_reference_list_) return *is_reference_list_;
  int labelled = 0, links = 0, heading = -1;
  const int count = block_.StateGetItemCount();
  // Set before the loop, so that the early return for a leader or a contents title leaves a kept
  // answer of false.
  is_reference_list_ = false;
  for (int i = 0; i < count; ++i) {
    const Line& line = *block_.lines[i];
    if (IsLeaderLine(block_, line) || line.is_contents_title) return false;
    labelled += line.HasLabels();
    links += line.is_link;
    if (heading < 0 && line.text == u"references") heading = i;
  }
  const bool are_all_links = links == count && labelled == count;
  is_reference_list_ = !are_all_links && labelled > kFewLabels && 4 * labelled > count - std::max(heading, 0);
  return *is_reference_list_;
}

bool ContentsBlockTest::IsColumnOfFigures() {
  constexpr size_t kFewNumbers = 3;
  if (is_column_of_figures_) return *is_column_of_figures_;
  std::vector<int> numbers;
  is_column_of_figures_ = false;
  for (int i = 0; i < block_.StateGetItemCount(); ++i) {
    const Line& line = *block_.lines[i];
    if (line.has_leader || line.is_contents_title || line.is_link) return false;
    if (!HasPageReference(line)) continue;
    if (const std::optional<int> number = NumberAtEnd(line.run_text)) numbers.push_back(*number);
  }
  // At least four numbers are needed before their order is taken as evidence; fewer could go up
  // and down by chance.
  is_column_of_figures_ = numbers.size() > kFewNumbers && DoNumbersGoUpAndDown(numbers);
  return *is_column_of_figures_;
}

bool ContentsBlockTest::IsInRegion(const RangeFacts& range) {
  const int last = range.lines.end - 1;
  // Asked before the list of references, so that a leader in the last line outweighs it.
  if (IsLeaderLine(block_, range.Last())) return true;
  if (IsReferenceList()) return false;
  return IsContentsRegionLine(block_, last) || (range.Count() == 1 && IsBetweenEntries(block_, last));
}

bool ContentsBlockTest::operator()(const RangeFacts& range, float height) {
  const Line &first = range.First(), &last = range.Last();
  const int last_index = range.lines.end - 1;
  const bool is_single = range.Count() == 1;
  // Passes the condition through and notes its name when it fails, so the order of the calls
  // decides which refusal is noted.
  const auto needs = [&](std::string_view condition, bool holds) {
    if (!holds) NoteRefusal(*block_.context, condition);
    return holds;
  };
  // Code is tolerated in a block marked as contents, an address is not.
  if (is_single && !needs("contents: no code and no address",
                          !(first.is_code_line && !block_.block_contents_mark) && !first.looks_like_url)) {
    return false;
  }

  if (!needs("contents: numbers that rise", !IsColumnOfFigures())) return false;

  bool is_in_region = IsInRegion(range);
  bool is_entry = IsEntryLine(block_, last_index) || (is_single && IsLooseEntryLine(block_, last_index));
  // Two lines may make an entry only together: a title with its leader and the number below it,
  // which also settles the region, or a second line that follows a table row, which still has to
  // pass the tests of columns.
  if (range.Count() == 2 && !is_in_region && !is_entry) {
    is_in_region = HasNumberBelowLeader(first, last);
    is_entry = is_in_region || last.follows_table_row;
  }
  // Must come before the tests below, which would refuse such a line for not ending like an entry.
  if (block_.block_contents_mark && is_single && range.lines.begin > 0 && !is_in_region && !is_entry &&
      GoesOnInContents(range)) {
    return true;
  }
  if (!needs("contents: no short note in brackets", is_in_region || !HasShortNote(range)) ||
      !needs("contents: a line that ends like an entry", is_entry)) {
    return false;
  }
  if (is_in_region) return true;

  std::optional<Columns> columns = FindColumns(range, height);
  if (!needs("contents: a last line that is an entry by itself", columns.has_value())) return false;
  // Closes the spaces between words, so that the gaps left are those between columns. With a limit
  // of 9, a gap of 6 disappears and one of 30 stays.
  columns->ranges.MergeCloserThan(columns->closed_gap);
  if (columns->ranges.Count() >= 2) {
    // One or two lines may be too few to show a narrow column, so the last line is also asked for
    // its trailing number. A chapter title does without a number, but an entry that stops more
    // than ten heights before the end is refused in either case.
    const bool has_number_column = NarrowLastColumn(columns->ranges, height) ||
                                   (range.Count() < 3 && HasTrailingNumberColumn(block_, last_index));
    return needs("contents: a column of numbers",
                 (has_number_column || IsChapter(range)) &&
                     !(first.is_contents_entry && first.end_indent > 10 * height));
  }
  // With a single column left, the number must stand behind a gap, a leader must follow below, or
  // a lone line must fit within one column of titles of the block.
  return needs("contents: a number behind a gap, or entries around",
               range.Any(&Line::trailing_number_after_gap) || columns->has_leader_below ||
                   (is_single && block_.columns.Count() >= 2 &&
                    LiesInColumnOfTitles(range, columns->ranges.Extent())));
}

}  // namespace layout
