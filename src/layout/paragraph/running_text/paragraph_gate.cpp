/*
 * Decides whether a range of lines can be one paragraph by running it through tables of named
 * vetoes. Lasting vetoes come first: once one holds, longer ranges from the same line are refused
 * too, and GivesUp() tells the caller so. The other vetoes refuse only the range at hand. The gate
 * keeps the lines it has passed, so a range that grows at its end has only its new lines and
 * breaks checked.
 */
#include "layout/paragraph/running_text/paragraph_gate.h"

#include "layout/paragraph/running_text/vetoes.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

// ---- Vetoes that hold for all longer ranges too. `last` is the line that has been added.

bool IsWidePercentageLine(const RangeFacts& range, const Line& line) {
  constexpr float kWide = 0.34f;
  return line.is_percentage_line && range.block.LengthOf(line) > kWide * range.block.LengthOfBlock();
}

// An equation number is enough by itself. Otherwise the formula must stand well in from both
// sides: at font size 10, both indents must exceed 65.
bool IsFormula(const Line& line) {
  const float wide = 6.5f * line.font_size;
  return line.has_equation_number || (line.has_formula && line.start_indent > wide && line.end_indent > wide);
}

using LineVeto = Rule<bool(const RangeFacts&, const Line&)>;
constexpr LineVeto kLineVetoes[] = {
    {"a framed line", [](const RangeFacts&, const Line& line) { return line.is_symmetric_decoration; }},
    {"a formula", [](const RangeFacts&, const Line& line) { return IsFormula(line); }},
    {"percentages", IsWidePercentageLine},
};

constexpr BreakVeto kBreakVetoes[] = {
    {"an item begins", IsRefusedByLabels},
    {"lines that stand for themselves", IsRefusedByLineEnds},
};

using Block = CJXQDFLR_TextBlockProcessorState;
// These are run on the whole range at each call, unlike the line and break vetoes, which see only
// what was added.
constexpr RangeVeto kLastingVetoes[] = {
    {"a line of the outline", HasOutlineLine},
    {"a line without text", Fails<&Block::AllLinesHaveText>},
    {"an empty line", Fails<&Block::NoEmptyLineBeforeLast>},
    {"another direction", Fails<&Block::SameRotation>},
    {"overlapping lines", Fails<&Block::LinesDoNotOverlap>},
    {"another colour", Fails<&Block::LinesJoinAsParagraph>},
    {"another weight", Fails<&Block::FontWeightContinuous>},
    {"a date or an address", Fails<&Block::NoSpecialLines>},
};

// ---- The others

bool HasSecondCaption(const RangeFacts& range) { return range.CountOf(&Line::is_caption_number_line) > 1; }

// In the lite edition the last line is judged as well.
bool EndsWithContentsEntry(const RangeFacts& range) {
  return range.edition() == Edition::Lite && IsContentsEntry(range.block, range.Last());
}

// A refusal from this table leaves gives_up_ false, so a longer range may still be tried.
constexpr RangeVeto kGateVetoes[] = {
    {"it ends inside a matrix", EndsInsideMatrix},
    {"two captions", HasSecondCaption},
    {"a contents entry at the end", EndsWithContentsEntry},
    {"a table row", [](const RangeFacts& range) { return !ParagraphNoTabBreak(range.block, range.lines); },
     kLiteOnly},
    {"a table cell", Fails<&Block::CellLayoutAllows>},
    {"two lines that do not agree", IsRefusedAsPair},
    {"the spacing", IsRefusedBySpacing},
    {"the text does not go on", IsRefusedByContinuation},
    {"lines that look alike or stand apart", IsRefusedByShape},
    {"the sizes", IsRefusedBySizes},
};

}  // namespace

bool ParagraphGate::HasLastingVeto() {
  const CJXQDFLR_RecognizeContext& context = *range_.block.context;
  const CJXQDFLR_IntRange lines = range_.lines;
  const bool has_grown = passed_.begin == lines.begin && passed_.end <= lines.end;
  const int first_new = has_grown ? passed_.end : lines.begin;
  // Cleared before the checks, so that a veto leaves no passed lines behind for the next call to
  // build on.
  passed_ = {};
  if (AnyOf(context, kLastingVetoes, range_)) return true;
  if (lines.begin + 1 == lines.end) return false;
  for (int i = first_new; i < lines.end; ++i) {
    if (AnyOf(context, kLineVetoes, range_, range_.At(i))) return true;
    // A break lies between line i - 1 and line i, so the first line has none.
    if (i == lines.begin || range_.block.ReadsOn(i)) continue;
    if (AnyOf(context, kBreakVetoes, LineBreak(range_.block, i))) return true;
  }
  if (IsHeadingAboveText(LineBreak(range_.block, lines.begin + 1))) return true;
  passed_ = lines;
  return false;
}

bool ParagraphGate::ParagraphRangeAcceptable() {
  gives_up_ = false;
  // A single line is judged for outline lines only, and its refusal never gives up on longer
  // ranges.
  if (range_.Count() == 1) return range_.block.NoOutlineLines(range_.lines);
  gives_up_ = HasLastingVeto();
  return !gives_up_ && !AnyOf(*range_.block.context, kGateVetoes, range_);
}

}  // namespace layout
