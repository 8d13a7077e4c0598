/*
 * Judges by shape whether one line, or a few lines together, can be a single entry of contents.
 * EntryShapeTest first applies vetoes that hold for any number of lines, then those for a single
 * line or for several. A single line that survives is accepted, but several lines also need
 * positive evidence, such as a number behind a leader or ends that line up. The result is the
 * smallest line height of the range, the measure used for most distances here, or nothing when
 * refused. IsWrappedEntry and IsSplitPageReference also serve the cutting of items.
 */
#include "layout/paragraph/contents/entry_shape.h"

#include "layout/framework/characters/characters.h"
#include "layout/paragraph/contents/entry_lines.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/types/range_rules.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;

// ---- Vetoes on any number of lines

bool IsRunningHead(const RangeFacts& range) {
  // One leader in the range is enough to lift this veto, since contents may reach into the margin.
  return range.block.in_margin_band && !range.Any(&Line::has_leader);
}

// Lines with a link or a leader are left out, because an entry of contents may well have both and
// still carry an outline level.
bool IsHeadingOfOutline(const RangeFacts& range) {
  return range.Any([](const Line& line) {
    return !line.is_link && !line.has_leader && line.element->marks.outline_flag == 0 &&
           line.element->GetOutlineLevel() > 0;
  });
}

// Most of the lines around are short, as in a column of words.
bool IsAmongShortLines(const RangeFacts& range) {
  // The window holds the line, six above and four below, as its end is exclusive. It is cut at the
  // edges of the segment.
  constexpr int kReachDown = 5, kReachUp = 6;  // lines
  constexpr float kShort = 2.6f;               // in line heights
  const Block& block = range.block;
  // With a smallest height of 10, a line is short below 26.
  const float short_line = kShort * block.SmallestLineHeight(range.lines);
  for (int i = range.lines.begin; i < range.lines.end; ++i) {
    if (range.At(i).has_leader || !block.segment_lines.ContainsValue(i)) return false;
    const int first = std::max(block.segment_lines.begin, i - kReachUp);
    const int end = std::min(block.segment_lines.end, i + kReachDown);
    int short_lines = 0;
    // A linked line never counts as short but still counts in the size of the window, so links
    // weaken this veto.
    for (int k = first; k < end; ++k)
      short_lines += !range.At(k).is_link && block.LengthOf(range.At(k)) < short_line;
    // Every line of the range must be among short lines. In a full window of 11 lines, seven short
    // ones are needed, since 0.6 × 11 is 6.6.
    if (static_cast<float>(short_lines) < 0.6f * static_cast<float>(end - first)) return false;
  }
  return true;
}

bool HasFormula(const RangeFacts& range) {
  const Line& last = range.Last();
  if (range.Any([](const Line& line) { return line.has_formula || line.has_equation_number; })) return true;
  // "  y = a + b … 12": what ends like an entry is a formula with its number.
  const bool may_be_formula = last.is_contents_entry && last.has_leader &&
                              last.start_indent > 10 * last.font_size && last.text.Find(u"=") > 0;
  // A formula may stand alone or follow a finished sentence. After a line that doesn't end with a
  // full stop, it can still be the end of a wrapped title.
  return may_be_formula && (range.Count() < 2 || IsOneOf(range.At(range.lines.end - 2).LastChar(), U"。."));
}

constexpr RangeVeto kShapeVetoes[] = {
    {"contents: a narrow or set-aside block",
     [](const RangeFacts& range) { return range.block.is_narrow_or_decorated; }, kLiteOnly},
    {"contents: a running head", IsRunningHead},
    {"contents: a line of the outline", IsHeadingOfOutline},
    {"contents: among short lines", IsAmongShortLines},
    {"contents: a formula", HasFormula},
};

// ---- Vetoes on a single line

bool IsShortAndFarIn(const RangeFacts& range) {
  // Shares of the block's length. In a block 400 long, a line shorter than 120 is refused when it
  // starts more than 140 in, or 200 in the lite edition.
  constexpr PerEdition<float> kFarIn{.full = 0.35f, .lite = 0.5f};
  const Block& block = range.block;
  const Line& line = range.First();
  const float whole = block.LengthOfBlock(), length = block.LengthOf(line);
  const float start = block.frame.Inset(line.content_box, block.block_rect, kLineStart);
  // Catches a line that spans the block although its content is small and lies in the far half: in
  // a block of 400, content under 80 that starts beyond 200.
  return (length < 0.3f * whole && line.start_indent > kFarIn[range.edition()] * whole) ||
         (block.frame.Along(line.content_box).Length() < 0.2f * whole && length > 0.9f * whole &&
          start > 0.5f * whole);
}

constexpr RangeVeto kSingleEntryVetoes[] = {
    {"contents: a short line far in", IsShortAndFarIn},
    {"contents: a row of a table",
     [](const RangeFacts& range) {
       const bool excused = range.edition() == Edition::Full && range.First().has_leader;
       // Six gaps or more look like table cells. A leader excuses them in the full edition only,
       // as it can break into many pieces.
       return range.First().coarse_ranges.GapCount() > 5 && !excused;
     }},
    {"contents: a line without text",
     [](const RangeFacts& range) {
       // A line that isn't all text can still be an entry if a link covers it.
       return !range.block.AllLinesHaveText(range.lines) && !range.First().link_covers_line;
     }},
};

// ---- Vetoes on two or three lines

bool HasWideGapBetweenChildren(const RangeFacts& range) {
  // The children of all lines are collected first, so a gap that another line fills doesn't count.
  // At a mean height of 12, one gap must be wider than 84, and there must be three in all.
  constexpr int kManyGaps = 3;
  CJXQDFLR_RangeList extents;
  for (const Line& line : range.Lines()) extents.AddAll(line.child_ranges);
  return extents.GapCount() >= kManyGaps && extents.ExtremeGap(Extreme::kLargest) > 7 * range.mean_height;
}

bool AreItems(const RangeFacts& range) {
  // Keeps the limit at 80 or more for tiny lines, where ten line heights would be a short
  // distance.
  constexpr float kSmallestHeight = 8;  // points
  const ListLabelCode first = OrdinalLabelOf(range.First());
  if (range.First().HasLabels() && first.form == LabelForm::kBracketed && first.kind == NumberingKind::kDigit)
    return true;  // "[1]", a reference
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    const Line& above = range.At(i - 1);
    // Two labelled lines in a row, the upper one ending well before the edge, are separate items
    // and not one wrapped title.
    if (range.At(i).HasLabels() && above.HasLabels() &&
        above.end_indent > 10 * std::max(above.line_height, kSmallestHeight)) {
      return true;
    }
  }
  return range.All(&Line::HasLabels);
}

bool HasSecondNumberOrLeader(const RangeFacts& range) {
  constexpr int kYear = 1500;
  const int numbers = range.CountOf([](const Line& line) {
    // Numbers from 1500 on may be years at the end of a title, so they count only on lines known
    // to be entries.
    return line.is_known_contents_entry || (line.is_contents_entry && line.contents_info.number < kYear);
  });
  int leaders = 0;
  for (int i = range.lines.begin; i < range.lines.end; ++i) {
    // A leader that runs off one line and goes on in the next is one leader. Counted twice, it
    // would refuse a proper wrapped entry.
    const bool goes_on =
        i > range.lines.begin && range.At(i - 1).has_trailing_leaders && range.At(i).has_leading_leaders;
    leaders += range.At(i).has_leader && !goes_on;
  }
  return numbers > 1 || leaders > 1;
}

bool ChangesSize(const RangeFacts& range) {
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    const Line &above = range.At(i - 1), &line = range.At(i);
    // Sizes 10 and 14 differ enough, as 14 is more than 13, but 10 and 13 don't. The upper line
    // must also stop early, more than 50 before the edge at size 10, and the lower one must not
    // close a bracket left open above.
    if (std::max(above.font_size, line.font_size) > 1.3f * std::min(above.font_size, line.font_size) &&
        above.end_indent > 5 * above.font_size && !line.closes_open_bracket) {
      return true;
    }
  }
  return false;
}

// Must not be used on a single line: AreItems is true when all lines have labels, which would
// refuse every single entry with a label.
constexpr RangeVeto kWrappedEntryVetoes[] = {
    {"contents: another direction", Fails<&Block::SameRotation>},
    {"contents: a line without text", Fails<&Block::AllLinesHaveText>},
    {"contents: overlapping lines", Fails<&Block::LinesDoNotOverlap>},
    {"contents: the spacing", Fails<&Block::SpacingConsistent>},
    {"contents: another weight", Fails<&Block::FontWeightContinuous>},
    {"contents: another colour", Fails<&Block::LinesJoinAsParagraph>},
    {"contents: wide gaps", HasWideGapBetweenChildren},
    {"contents: a line further out than the first", Fails<&Block::FirstLineLeftmost>},
    {"contents: line heights", Fails<&Block::LineHeightsUniform>},
    {"contents: items of a list", AreItems},
    {"contents: a second number or leader", HasSecondNumberOrLeader},
    {"contents: another size", ChangesSize, kFullOnly},
};

// How much further the lower line ends.
float FurtherEnd(const Block& block, const Line& above, const Line& line) {
  // The sign makes a positive result mean further along the line in either reading direction.
  const ReadingFrame& frame = block.frame;
  return (frame.Edge(line.bbox, kLineEnd) - frame.Edge(above.bbox, kLineEnd)) * frame.Sign(kLineStart);
}

bool SecondLineReachesFurther(const RangeFacts& range, float height) {
  const Block& block = range.block;
  if (range.Count() != 2) return false;
  const Line &first = range.First(), &second = range.Last();
  const float both = block.frame.Along(first.bbox).United(block.frame.Along(second.bbox)).Length();
  const float further = FurtherEnd(block, first, second);
  // A short line above a nearly full one is a heading over text. With both covering 200 and a
  // height of 10, the second must reach more than 140 further and be longer than 160.
  if (further > 0.7f * both && block.LengthOf(second) > 0.8f * both && both > 8.5f * height) return true;
  // At the top of the block, a second line that ends clearly earlier also refuses the range,
  // unless the first line has a number or a leader.
  return range.lines.begin == 0 && further < -10 && !first.is_contents_entry && !first.has_leader;
}

bool IsNarrowWithoutNumber(const RangeFacts& range) {
  constexpr float kNarrow = 120;  // points
  CJXQDFLR_Rect box;
  for (const Line& line : range.Lines()) box.Union(line.bbox);
  // The lines are measured together, so a single wide line lifts the veto.
  return range.block.frame.Along(box).Length() <= kNarrow && range.Any([](const Line& line) {
    return !line.HasLabels() && line.has_leader && !line.is_contents_entry;
  });
}

// If the middle link ends well before the edge, the third line is a link of its own and not its
// continuation.
bool HasUnderlinedLinks(const RangeFacts& range, float height) {
  if (range.Count() != 3) return false;
  const Line &second = range.At(range.lines.begin + 1), &third = range.Last();
  return second.has_full_underline && second.is_link && third.has_full_underline && third.is_link &&
         second.end_indent > 3 * height;
}

constexpr Rule<bool(const RangeFacts&, float height)> kWrappedShapeVetoes[] = {
    {"contents: underlined links", HasUnderlinedLinks},
    {"contents: a second line that reaches further", SecondLineReachesFurther},
    {"contents: narrow lines without a number",
     [](const RangeFacts& range, float) { return IsNarrowWithoutNumber(range); }, kFullOnly},
};

// ---- What speaks for an entry of several lines

bool NothingAboveIsContents(const RangeFacts& range) {
  constexpr int kReach = 3;  // lines
  // Starts with the first line of the range itself, so a first line with a leader or a link fails
  // as well. The indices are those of the block, hence the stop at 0.
  for (int i = range.lines.begin; i >= std::max(0, range.lines.begin - kReach); --i) {
    const Line& line = range.At(i);
    if (line.has_caption_keyword || HasPageReference(line) || line.has_leader || line.is_link) return false;
  }
  return true;
}

// A short title above "— 12".
bool HasNumberBehindDash(const RangeFacts& range) {
  const Line &first = range.First(), &last = range.Last();
  // The range covers the dashes from the figure dash to the horizontal bar. In a block 400 wide
  // the title must leave more than 200 free, and the first piece below must be longer than that
  // free space, so it couldn't have followed the title.
  return base::InRange(last.FirstChar(), 0x2012, 0x2015) &&
         2 * first.end_indent > range.block.block_rect.Width() &&
         last.child_ranges.Front().Length() > first.end_indent;
}

// Among entries, a title without a number goes on below when the next word would have come too near to the
// column of numbers.
bool FillsColumnOfTitles(const Block& block, const Line& line, const Line& next) {
  constexpr int kFewestEntries = 5;
  constexpr float kWidestMargin = 6;  // before the numbers, in type sizes
  const auto entries =
      std::ranges::count_if(block.lines, [](const auto& each) { return each->is_contents_entry; });
  // Fewer than five entries don't establish a column of numbers. The next line needs a title part
  // and a number part, and a label would make it an entry of its own.
  if (entries < kFewestEntries || next.part_ranges.Count() < 2 || next.HasLabels()) return false;
  const CJXQDFLR_FloatRange number = next.part_ranges.Back();
  const float sign = block.frame.Sign(kLineStart);
  const float room = ((sign > 0 ? number.lo : number.hi) - line.line_end) * sign;
  // At size 10 with a next word of 30 the limit is 90: a title that ends 80 before the numbers is
  // full, one that ends 130 before them isn't.
  return room < kWidestMargin * line.font_size + next.first_token_length;
}

bool LinesEndAlike(const RangeFacts& range, float height) {
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    // Each line is compared with the one above it and not with the first, so small shifts may add
    // up.
    if (std::fabs(range.At(i).line_end - range.At(i - 1).line_end) > 6 * height) return false;
  }
  return true;
}

}  // namespace

// The number already stands on the first line, and the leader was read as a second line that stops
// short. At heights of 10, the second must end at least 30 earlier, and the first needs a gap of
// 150 or more for the leader to fill.
bool IsSplitPageReference(const Line& first, const Line& second) {
  return !second.text.empty() && first.has_column_gaps && first.is_contents_entry && !first.has_leader &&
         second.has_leader && second.has_trailing_leaders && !second.is_contents_entry &&
         second.end_indent - first.end_indent >= 1.5f * (first.line_height + second.line_height) &&
         first.part_ranges.ExtremeGap(Extreme::kLargest) >= 15 * first.line_height;
}

bool IsWrappedEntry(const Block& block, CJXQDFLR_IntRange lines, float height) {
  const int count = lines.Length();
  // Lines at the top of the block never qualify, whatever they look like.
  if ((count != 2 && count != 3) || lines.begin == 0) return false;
  const Line &first = *block.lines[lines.begin], &last = *block.lines[lines.end - 1];

  const auto is_wrapped = [&] {
    // The number may stand only on the last line. A number or leader on the first would mean that
    // the entry is already complete there.
    if (first.is_contents_entry || first.has_leader || first.has_leading_leaders) return false;
    if (first.ends_with_colon && first.end_indent > 10 * height) return false;
    if (!last.is_contents_entry) return false;
    const bool has_leader = last.has_leader || last.has_leading_leaders || last.starts_with_double_dash;
    // Two lines without a leader need the column of numbers as proof that the title had to wrap.
    if (count == 2 && !has_leader && !FillsColumnOfTitles(block, first, last)) return false;
    if (count == 3) {
      const Line& middle = *block.lines[lines.begin + 1];
      if (middle.is_contents_entry) return false;
      const float sign = block.frame.Sign(kLineStart), far = 4 * height;
      const float further_in = (middle.line_start - first.line_start) * sign;
      const float further_out = (last.line_end - middle.line_end) * sign;
      // A middle line slightly further in continues the title, so a last line that ends far beyond
      // it needs a leader. At a height of 10: 15 further in and 60 further out is refused without
      // one.
      if (0 < further_in && further_in < far && further_out > far && !has_leader) return false;
      // The reverse case: the ends nearly agree but the middle line starts far in, which only a
      // leader on it explains.
      if (0 < further_out && further_out < far && further_in > far && !middle.has_leader &&
          !middle.has_leading_leaders) {
        return false;
      }
    }
    for (int i = lines.begin + 1; i < lines.end; ++i) {
      // A wrapped title may go further in but never back out, and at a height of 10 a gap above 18
      // parts its lines.
      if (block.lines[i]->indent_level < block.lines[i - 1]->indent_level ||
          block.LineGapBefore(i) > 1.8f * height)
        return false;
    }
    return true;
  };
  // Two lines also belong together when the second is a table row exactly one level deeper, even
  // if no number was found.
  return is_wrapped() ||
         (count == 2 && last.indent_level == first.indent_level + 1 && last.follows_table_row);
}

std::optional<float> EntryShapeTest(const RangeFacts& range) {
  const CJXQDFLR_RecognizeContext& context = *range.block.context;
  // The line count is checked first, so the vetoes never see long ranges.
  if (range.Count() > kMaxLinesOfEntry || AnyOf(context, kShapeVetoes, range)) return std::nullopt;
  const float height = range.block.SmallestLineHeight(range.lines);
  if (range.Count() == 1) {
    if (AnyOf(context, kSingleEntryVetoes, range)) return std::nullopt;
    return height;
  }
  if (AnyOf(context, kWrappedEntryVetoes, range) || AnyOf(context, kWrappedShapeVetoes, range, height))
    return std::nullopt;
  // One reason is enough, as all vetoes have passed by now. The tests for a dash and for a split
  // number are made for two lines only.
  const bool is_entry = NothingAboveIsContents(range) || IsWrappedEntry(range.block, range.lines, height) ||
                        (range.Count() == 2 &&
                         (HasNumberBehindDash(range) || IsSplitPageReference(range.First(), range.Last()))) ||
                        LinesEndAlike(range, height);
  if (is_entry) return height;
  // Reached only when nothing objected but nothing spoke for the entry either, so the reason is
  // noted here.
  NoteRefusal(context, "contents: a number, a leader or an edge that holds the lines together");
  return std::nullopt;
}

}  // namespace layout
