/*
 * Decides whether a range of lines can be one list, by tables of named vetoes that refuse the
 * range when one applies. HasLastingListVeto comes first, as a hit there also ends the search
 * among longer ranges from the same line. IsListRange relies on that having passed: it picks the
 * table for one line or for several, then asks about the cell layout and the likeness of
 * neighbouring lines. All of it reads the measured RangeFacts and their block, and keeps no state
 * of its own.
 */
#include "layout/paragraph/lists/list_range.h"

#include "layout/framework/characters/characters.h"
#include "layout/paragraph/lines/line_labels.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;

// ---- Vetoes that hold for all longer ranges too

bool HasNarrowPercentage(const RangeFacts& range) {
  // In a block 400 long, a percentage line shorter than 80 refuses the range; one of exactly 80
  // does not.
  constexpr float kNarrow = 0.2f;  // of the block
  return range.Any([&](const Line& line) {
    return line.is_percentage_line && range.block.LengthOf(line) < kNarrow * range.block.LengthOfBlock();
  });
}

bool HasFormulaLine(const RangeFacts& range) {
  // In the full edition a numbered formula on a single line passes here and refuses the range only
  // once a second line joins it. The lite edition refuses it at once.
  return (range.Count() > 1 || range.edition() == Edition::Lite) && range.Any(&Line::has_equation_number);
}

// All lines but the first start at one place. The first one may hang out.
bool ChangesIndent(const RangeFacts& range) {
  if (range.Count() < 2) return false;
  // Centred lines start at different places by nature, so their indents say nothing as long as no
  // line below the first has a marker.
  if (HasFilledCentredLines(range) && range.block.MarkersOnlyOnFirstLine(range.lines)) return false;
  if (range.First().indent_level < 1) return true;
  // -1 means that no level has been taken yet. A negative level returns before it could be stored,
  // so the two cannot be confused. Levels 1, 2, 2 pass; 1, 2, 3 are refused at the third line.
  int common = -1;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    const Line& line = range.At(i);
    // Holds only while the bracketed answer is the last line. Its level is then neither compared
    // nor taken as the common one; in a longer range it is compared like the others.
    const bool is_answer_below = range.edition() == Edition::Full && i + 1 == range.lines.end &&
                                 line.answer_bracket_line && line.is_bracket_enclosed;
    if (is_answer_below) continue;
    if (line.indent_level < 0 || (common >= 0 && line.indent_level != common)) return true;
    common = line.indent_level;
  }
  return false;
}

// "(1)" on a line that goes on below.
bool HasBracketedNumber(const Line& line) {
  const ListLabelCode label = OrdinalLabelOf(line);
  return label.form == LabelForm::kBracketed && label.kind == NumberingKind::kDigit;
}

// It has the colour of a link, whatever it belongs to.
bool BeginsWithWebAddress(const Line& line) {
  return line.run_text.starts_with(u"http") || line.run_text.starts_with(u"www.");
}

// Whether the text changes its colour at a break without a cause that can be seen.
bool HasBreakWithoutCause(const RangeFacts& range) {
  const Line& first = range.First();
  const float height = range.block.block_mean_line_height;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    const Line &above = range.At(i - 1), &line = range.At(i);
    if (line.same_color_as_previous || line.is_bracketed_number_only || BeginsWithWebAddress(line)) continue;
    // The line above runs on to within its own height of the edge, for instance 12 high and 8
    // short of it, without ending a sentence. Below a first line such as "(1)" the new colour is
    // then put down to wrapped text.
    if (!above.ends_with_sentence_mark && above.line_height > above.end_indent && first.HasLabels() &&
        HasBracketedNumber(first)) {
      continue;
    }
    if (range.edition() == Edition::Full && line.has_full_underline && line.is_rule_line &&
        line.text.empty()) {
      continue;
    }
    // A tenth of the smaller font size, but at least 1.2, so that small print is not split by
    // rounding: 10 and 11 count as one size, 20 and 22 do not.
    const float same_size = std::max(0.1f * std::min(above.font_size, line.font_size), 1.2f);
    // The blank left above and the indent below are added up: at a mean height of 12, 3 and 2
    // still read as running text, 3 and 3 do not.
    const bool goes_on = 0.5f * height > line.start_indent + above.end_indent &&
                         !above.ends_with_sentence_mark &&
                         std::fabs(above.font_size - line.font_size) < same_size;
    if (!goes_on && !IsNumberSeparatorChar(above.LastChar())) return true;
  }
  return false;
}

// An entry belongs here only if further lines cannot cure it. The recogniser gives up on the start
// line after a hit, so a passing objection in this table would lose longer lists that are valid.
constexpr RangeVeto kLastingListVetoes[] = {
    {"list: a line of the outline", HasOutlineLine},
    {"list: a line without text", Fails<&Block::AllLinesHaveText>},
    {"list: a formula", HasFormulaLine},
    {"list: overlapping lines", Fails<&Block::LinesDoNotOverlap>},
    {"list: another direction", Fails<&Block::SameRotation>},
    {"list: another weight", Fails<&Block::FontWeightContinuous>},
    {"list: a date or an address", Fails<&Block::NoSpecialLines>},
    {"list: a short percentage", HasNarrowPercentage},
    {"list: another indent", ChangesIndent},
    {"list: another colour", HasBreakWithoutCause},
};

// ---- One line

bool IsAnswerToChoose(const RangeFacts& range) {
  constexpr size_t kShortText = 6;
  const Line& line = range.First();
  // The full edition wants options and no marked number. The lite one is content with options, or
  // with a labelled line that is only a bracketed number, if its text has at least 7 characters.
  if (range.edition() == Edition::Full) return line.HasOptions() && !line.has_marked_number;
  return line.HasOptions() || (line.HasLabels() && line.is_bracketed_number_only &&
                               !line.is_mostly_non_text && line.text.size() > kShortText);
}

// The boxes of lines that are set tight overlap by the white above and below their letters.
float LargestOverlap(const RangeFacts& range) {
  constexpr float kNarrowBlock = 120, kWhite = 0.2f;  // points, and of the line height
  const Block& block = range.block;
  // A labelled line at a mean height of 12 may overlap by 2.4; at a height of 4 the lower bound of
  // 1 takes over from 0.8.
  if (range.First().HasLabels()) return std::max(1.0f, kWhite * block.block_mean_line_height);
  if (range.edition() == Edition::Lite) return 1;
  return block.region_kind == RegionKind::kFootnote || block.LengthOfBlock() < kNarrowBlock ? 2 : 1;
}

bool OverlapsLinesAround(const RangeFacts& range) {
  const Block& block = range.block;
  const float largest = LargestOverlap(range);
  // An overlap is a negative gap, hence the minus signs. The end of the range is exclusive, so the
  // gap before it is the one below the range. Neighbours outside the segment are not asked about,
  // which also keeps both indices within it.
  return (block.segment_lines.begin < range.lines.begin &&
          -block.LineGapBefore(range.lines.begin) > largest) ||
         (range.lines.end < block.segment_lines.end && -block.LineGapBefore(range.lines.end) > largest);
}

// Asked only when the range is a single line. A hit is not lasting: longer ranges from the same
// line are still tried.
constexpr RangeVeto kSingleLineVetoes[] = {
    {"list: answers to choose from", IsAnswerToChoose},
    {"list: it overlaps the lines around it", OverlapsLinesAround},
};

// ---- Several lines

// "It needs:" above a line that starts further in.
bool IntroducesAnotherList(const RangeFacts& range) {
  const float height = range.mean_height;
  for (int i = range.lines.begin; i + 1 < range.lines.end; ++i) {
    const Line &line = range.At(i), &next = range.At(i + 1);
    // A first line that hangs out has its own text further in, so the step below it must be
    // larger: over 12 at a mean height of 10, against 2 for later pairs.
    const float deeper = (i == range.lines.begin ? 1.2f : 0.2f) * height;
    if (line.ends_with_colon && line.end_indent > height && next.start_indent - line.start_indent > deeper) {
      return true;
    }
  }
  return false;
}

// "a) North  b) South" above "2) Which town is the largest?"
bool HoldsAnswersAboveQuestion(const RangeFacts& range) {
  const auto begin = range.block.lines.begin();
  // The options are looked for on the first line only, the labels from the second one on.
  return IsAnswerToChoose(range) && std::any_of(begin + range.lines.begin + 1, begin + range.lines.end,
                                                [](const auto& line) { return line->HasLabels(); });
}

constexpr RangeVeto kSeveralLinesVetoes[] = {
    {"list: it ends inside a matrix", EndsInsideMatrix},
    {"list: answers above a question", HoldsAnswersAboveQuestion, kFullOnly},
    {"list: it introduces another one", IntroducesAnotherList},
    {"list: the spacing", Fails<&Block::SpacingConsistent>},
    {"list: a label that begins no item",
     [](const RangeFacts& range) {
       return !ListItemStartsPlausible(range, range.block.SmallestLineHeight(range.lines));
     }},
};

}  // namespace

bool IsPresetListRange(std::span<const CJXQDFLR_IntRange> ranges, CJXQDFLR_IntRange lines) {
  return lines.HasLength() && std::ranges::find(ranges, lines) != ranges.end();
}

bool HasLastingListVeto(const RangeFacts& range) {
  return AnyOf(*range.block.context, kLastingListVetoes, range);
}

bool IsListRange(const RangeFacts& range) {
  const CJXQDFLR_RecognizeContext& context = *range.block.context;
  const bool is_refused = range.Count() == 1 ? AnyOf(context, kSingleLineVetoes, range)
                                             : AnyOf(context, kSeveralLinesVetoes, range);
  // Reached only without a veto; the comparison of neighbouring lines comes last and is skipped if
  // the cell layout already says no.
  return !is_refused && range.block.CellLayoutAllows(range.lines) && ListLinesConsistent(range);
}

}  // namespace layout
