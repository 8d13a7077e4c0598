// Keeps the other recognisers from swallowing lines that stand in columns.

#include "layout/elements/text/element_texts.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/paragraph/text_tables/text_table_recognizer.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;

// Whether the lines of a heading are one entry of the outline.
bool IsOneOutlineEntry(const Block& block, CJXQDFLR_IntRange lines) {
  const auto is_same = [](const LinkEntry& a, const LinkEntry& b) {
    // An id of 0 does not tell entries apart, so the names decide then.
    return a.id == b.id && (a.id != 0 || a.name == b.name);
  };
  // One entry of the first line has to turn up in each of the others. A single line passes as soon
  // as it has any entry, and the range must not be empty.
  return std::ranges::any_of(
      block.lines[lines.begin]->element->GetOutlineLinks(), [&](const LinkEntry& entry) {
        for (int i = lines.begin + 1; i < lines.end; ++i) {
          const std::vector<LinkEntry> others = block.lines[i]->element->GetOutlineLinks();
          if (std::ranges::none_of(others, [&](const LinkEntry& other) { return is_same(entry, other); }))
            return false;
        }
        return true;
      });
}

CJXQ_WideString TextInColumn(const Block& block, const Line& line, const CJXQDFLR_FloatRange& column) {
  return GetStructureElementText(*line.element, CJXQDFLR_Rect::FromRanges(block.frame.LineAxis(), column,
                                                                          block.frame.Across(line.bbox)));
}

// "4.2   Harbours and their names"
bool IsHeadingBehindNumber(const Block& block, const Line& line, const CJXQDFLR_FloatRange& first_column) {
  const CJXQ_WideString number = TextInColumn(block, line, first_column);
  // One other character is enough to fail, so "Part 4" is no number. An empty column fails too.
  return !number.empty() && std::ranges::all_of(number, [](char16_t c) {
    return IsUnicodeDigit(c) || IsDotLeaderChar(c) || c == u' ';
  });
}

// A label or a sentence that ends before the gap: the text behind the gap goes on with it.
bool GoesOnBehindGap(const Block& block, const Line& line, const CJXQDFLR_FloatRange& first_column,
                     const CJXQDFLR_FloatRange& gap) {
  for (int i = 0; i < line.child_ranges.GapCount(); ++i) {
    const CJXQDFLR_FloatRange own_gap = line.child_ranges.GapAt(i);
    // The gap must be the common one and not just touch it: against a common gap of 30, an own gap
    // of 30.5 matches and one of 31 does not. The first match decides, and later gaps are not
    // looked at.
    if (!own_gap.Intersection(gap).HasLength() || !(std::fabs(own_gap.Length() - gap.Length()) < 1)) continue;
    const CJXQ_WideString text = TextInColumn(block, line, first_column);
    return !text.empty() && (IsOneOf(text.back(), U"。，") || IsColonChar(text.back()));
  }
  return false;
}

// Two lines that belong together, although they seem to stand in two columns. Nothing when that is open.
bool AreTwoLinesOfText(const Block& block, const Line& first, const Line& second, float indent,
                       float height) {
  CJXQDFLR_RangeList extents = first.child_ranges;
  extents.AddAll(second.child_ranges);
  const int columns = CloseNarrowGaps(extents, height).Count();
  const float length = block.LengthOf(first), second_length = block.LengthOf(second);
  // Four signs, each enough alone. The first is a second line under half as long that leaves no
  // column gap, or that follows a caption keyword. The second is a first line that runs to the end
  // without closing a sentence, with the next starting at the margin. The third is dialogue
  // followed by names set far in, and the fourth a short second line that closes a sentence.
  return (second_length < 0.5f * length &&
          (columns <= 1 || (first.has_caption_keyword && !second.has_caption_keyword))) ||
         (second.start_indent + first.end_indent < 3 && !first.ends_with_sentence_mark) ||
         (indent > 0.25f * length && first.is_dialogue && second.looks_like_person_names) ||
         (second_length < 0.3f * length && second.ends_with_sentence_mark);
}

}  // namespace

// True lets the record stand, false vetoes it. The checks run from cheap to costly and nearly all
// of them look for a reason to accept. A veto comes from uneven gaps between three or more
// columns, or at the very end for two columns that nothing has explained.
bool CJXQDFLR_TBPTableRecognizer::AcceptRecord(const CJXQDFLR_TBPRecord& record) {
  const RecordType type = record.TypeCode();
  if (type == RecordType::kTextTable || type == RecordType::kContents || type == RecordType::kCode ||
      type == RecordType::kList) {
    return true;
  }
  const CJXQDFLR_IntRange lines = record.CollectLines().Extent();
  if (record.lines.Length() < 2 || !lines.HasLength() || IsMostlyNameList(block_, lines)) return true;
  if (block_.frame.orientation().GetWritingDirection() == WritingDirection::kVerticalRightToLeft) return true;
  const bool is_pair = record.lines.Length() == 2;

  // The last line may be short.
  CJXQDFLR_RangeList columns(block_.frame.Sign(kLineStart) > 0);
  const int end = lines.end < 3 ? lines.end : lines.end - 1;
  for (int i = lines.begin; i < end; ++i) columns.AddAll(block_.lines[i]->child_ranges);
  if (columns.Count() < 2) return true;
  if (type == RecordType::kTitle && IsOneOutlineEntry(block_, lines)) return true;
  const float height = block_.MeanLineHeight(lines);
  // Gaps narrower than a line is high do not part columns, so the count can drop and is tested
  // again below.
  columns.MergeCloserThan(height);

  float shortest = block_.block_rect.Width();
  int choices = 0;
  for (int i = lines.begin; i < lines.end; ++i) {
    shortest = std::min(shortest, block_.lines[i]->bbox.Width());
    choices += block_.lines[i]->HasOptions();
  }
  if (columns.Count() > 2) {
    for (const CJXQDFLR_FloatRange& column : columns) {
      // Of two lines, one is then no longer than a single column, so the pair does not share the
      // columns.
      if (is_pair && column.Length() >= shortest) return true;
    }
    for (int i = 1; i < columns.GapCount(); ++i) {
      // Even gaps pass as spaced text. Gaps of 20, 21 and 21.4 are accepted, while 20 and 22 are
      // vetoed.
      if (std::fabs(columns.GapAt(i).Length() - columns.GapAt(0).Length()) > 1.5f) return false;
    }
    return true;
  }
  if (columns.Count() < 2) return true;

  // From here on there are exactly two columns with one gap between them.
  const CJXQDFLR_FloatRange first_column = columns.Front(), gap = columns.GapAt(0);
  const Line& first = *block_.lines[lines.begin];
  if (type == RecordType::kTitle && IsHeadingBehindNumber(block_, first, first_column)) return true;
  // NaN stands for no indent yet. With a single line the loop never sets one, so it starts at 0.
  float indent = lines.Length() == 1 ? 0 : kNaN;  // the smallest, against the first line
  for (int i = lines.begin; i < lines.end; ++i) {
    const Line& line = *block_.lines[i];
    if (line.widest_gap_holds_region || line.is_caption_number_line ||
        GoesOnBehindGap(block_, line, first_column, gap))
      return true;
    const float own_indent = line.start_indent - first.start_indent;
    // The comparison is negated so that it also holds for NaN, which lets the second line set the
    // first value.
    if (i > lines.begin && !(indent <= own_indent)) indent = own_indent;
  }
  // The later lines then start beyond the first column, like text hanging behind a label: 45 in,
  // say, when that column is 40 long.
  if (indent > first_column.Length()) return true;
  if (is_pair && (choices == 1 || first_column.Length() > shortest ||
                  AreTwoLinesOfText(block_, first, *block_.lines[lines.begin + 1], indent, height))) {
    return true;
  }
  // A first column this narrow is taken for a bullet or a short number. At a height of 10, one of
  // 15 is accepted and one of 16 vetoed.
  return first_column.Length() <= 1.5f * height;
}

}  // namespace layout
