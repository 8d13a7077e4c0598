// Breaks between lines that are no running text: whatever stands on one line with itself.

#include "layout/framework/characters/characters.h"
#include "layout/paragraph/running_text/vetoes.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

// Whether the lines start or end at the same place, though not because they fill a wide block.
bool LinesShareEdge(const LineBreak& b) {
  constexpr float kFull = 0.85f, kNarrowBlock = 18;  // the second in font sizes
  const float width = b.block.LengthOfBlock();
  const float size = (b.above.fontSize + b.line.fontSize) / 2;
  const bool share = size / 2 > std::fabs(b.Indent()) || size / 2 > std::fabs(b.room - b.line.endIndent);
  const bool are_full = b.LengthAbove() > kFull * width && b.Length() > kFull * width;
  return share && (!are_full || width < kNarrowBlock * size);
}

bool AreAlikeSpeeches(const LineBreak& b) {
  constexpr int kSimilarNames = 15;
  const auto speaks = [](const Line& line) {
    return line.isDialogue && !line.endsWithColon && line.colonIndex > 1;
  };
  if (!speaks(b.above) || !speaks(b.line)) return false;
  if (b.block.edition() == Edition::Full &&
      std::abs(b.above.colonIndex - b.line.colonIndex) >= kSimilarNames) {
    return false;
  }
  return (LinesShareEdge(b) && !IsOneOf(b.last, U",，")) || (b.above.HasLabels() && b.above.isEmphasized);
}

bool IsBeforeColonLine(const LineBreak& b) {
  const Line &above = b.above, &line = b.line;
  const auto is_within = [](int index, int from, int to) { return index >= from && index <= to; };
  return (above.isDialogue && is_within(above.colonIndex, 2, 4) && line.endsWithColon) ||
         (b.block.edition() == Edition::Full && above.endsWithSentenceMark &&
          is_within(line.colonIndex, 2, 3) && line.isMostlyNonText);
}

constexpr BreakVeto kSpeechVetoes[] = {
    {"two speeches", AreAlikeSpeeches},
    {"a line that ends with a colon", IsBeforeColonLine},
    {"the solution of an exercise",
     [](const LineBreak& b) { return b.line.colonIndex == 1 && IsOneOf(b.first, U"解设"); }},
    {"a bold speech behind a dash",
     [](const LineBreak& b) {
       return b.line.isDialogue && b.line.startsWithDash && b.line.fontWeightRange.end > 700;
     }},
};

// ---- Answers to choose from

bool HasFreeCheckboxes(const LineBreak& b, const Line& line) {
  constexpr int kShortBlock = 4;
  return line.checkboxPair &&
         (line.endIndent > 5 * b.block.block_mean_line_height || b.block.StateGetItemCount() < kShortBlock);
}

constexpr BreakVeto kChoiceVetoes[] = {
    {"choices in columns",
     [](const LineBreak& b) { return !b.above.HasOptions() && b.line.HasOptions() && b.line.columnGapLine; }},
    {"choices below choices",
     [](const LineBreak& b) {
       return b.above.optionsABC && (b.line.optionsABC || b.above.answerBracketLine);
     }},
    {"boxes to tick",
     [](const LineBreak& b) { return HasFreeCheckboxes(b, b.above) || HasFreeCheckboxes(b, b.line); }},
};

// ---- Title pages, forms and headings

float PageLengthAlong(const CJXQDFLR_TextBlockProcessorState& block) {
  return block.frame.Along(block.context->GetPageRect()).Length();
}

bool AreCoverFields(const LineBreak& b) {
  constexpr float kShort = 0.6f;  // of the page
  if (!b.above.hasCoverFieldLabel || !b.line.hasCoverFieldLabel) return false;
  const float page = PageLengthAlong(b.block);
  return (b.LengthAbove() < kShort * page && b.Length() < kShort * page) ||
         (b.above.isDialogue && b.line.isDialogue);
}

bool IsCentredTitle(const Line& title, const Line& other) {
  return title.isContentsTitle && std::fabs(title.startIndent - title.endIndent) < title.lineHeight &&
         title.startIndent > 2 * other.lineHeight;
}

constexpr BreakVeto kFormVetoes[] = {
    {"two credits", [](const LineBreak& b) { return b.above.isCreditLine && b.line.isCreditLine; }},
    {"a row of numbered choices",
     [](const LineBreak& b) { return b.above.hasRomanChoiceRow && b.room > 2 * b.above.lineHeight; }},
    {"an abstract begins",
     [](const LineBreak& b) { return b.above.endsWithSentenceMark && b.line.startsWithAbstractLabel; },
     kFullOnly},
    {"two fields of a title page", AreCoverFields},
    {"a field beside spaced letters",
     [](const LineBreak& b) {
       return b.above.isSpacedLetters != b.line.isSpacedLetters &&
              (b.above.hasCoverFieldLabel || b.line.hasCoverFieldLabel);
     }},
    {"an author below a subtitle",
     [](const LineBreak& b) {
       return b.above.startsWithDoubleDash && b.line.hasCoverFieldLabel && b.line.looksLikePersonNames;
     },
     kFullOnly},
    {"the title of a table of contents",
     [](const LineBreak& b) { return IsCentredTitle(b.above, b.line) || IsCentredTitle(b.line, b.line); }},
    {"a speech below names",
     [](const LineBreak& b) { return b.above.looksLikePersonNames && b.line.isDialogue; }},
};

// ---- What cannot stand inside a paragraph, only at its end

bool MayBeOnContentsPage(const CJXQDFLR_TextBlockProcessorState& block) {
  if (block.edition() == Edition::Full) return block.page_contents_mark;
  return std::ranges::any_of(block.lines, [](const auto& line) { return line->isContentsTitle; });
}

constexpr BreakVeto kInnerLineVetoes[] = {
    {"a figure on a short line",
     [](const LineBreak& b) {
       return b.above.hasFigureChild && b.room > 8 * b.above.fontSizeRange.Center();
     }},
    {"a formula ends a sentence",
     [](const LineBreak& b) {
       return b.above.hasFormula && b.above.endsWithSentenceMark && b.room > 3 * b.above.fontSize;
     }},
    {"an entry of a table of contents", [](const LineBreak& b) { return IsContentsEntry(b.block, b.above); }},
};

// ---- Tables typed with gaps

// Whether something explains the gaps in a line.
bool HasReasonForGaps(const Line& line, Edition edition) {
  return line.widestGapHoldsRegion || line.HasOptions() || line.answerBracketLine || line.HasLabels() ||
         (edition == Edition::Full && line.hasCoverFieldLabel);
}

bool IsTableRow(const LineBreak& b) {
  constexpr float kShortLine = 100;
  const Line &above = b.above, &line = b.line;
  if (!above.columnGapLine) return false;
  if (line.columnGapLine && !above.answerBracketLine && !line.answerBracketLine &&
      !above.widestGapHoldsRegion && !line.widestGapHoldsRegion) {
    return true;
  }
  if (b.block.edition() == Edition::Lite) return !HasReasonForGaps(above, Edition::Lite);
  if (above.isNumberList && b.Length() < b.LengthAbove() / 2) return true;
  const bool is_first_of_narrow_block = b.index == 1 && FloatNearlyEqual(b.LengthAbove(), b.Length(), 1) &&
                                        b.LengthAbove() < kShortLine && line.startIndent + b.room < 2 &&
                                        !above.endsWithSentenceMark;
  return !is_first_of_narrow_block && !HasReasonForGaps(above, Edition::Full);
}

constexpr BreakVeto kTableVeto[] = {{"a row with gaps as between columns", IsTableRow}};

}  // namespace

bool IsContentsEntry(const CJXQDFLR_TextBlockProcessorState& block, const CJXQDFLR_StatisticLine& line) {
  return line.pageMarkEnd && (line.isTocEntry || line.tocEntryMatched || line.isLink ||
                              (!line.pageMarkEnd2 && line.HasLabels()) || MayBeOnContentsPage(block));
}

bool IsRefusedByLineEnds(const LineBreak& b) {
  const CJXQDFLR_RecognizeContext& context = *b.block.context;
  return AnyOf(context, kTableVeto, b) || AnyOf(context, kInnerLineVetoes, b) ||
         AnyOf(context, kChoiceVetoes, b) || AnyOf(context, kSpeechVetoes, b) ||
         AnyOf(context, kFormVetoes, b);
}

bool ParagraphNoTabBreak(const CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines) {
  constexpr int kLongRangeEnd = 5;
  for (int i = lines.begin + 1; i < lines.end; ++i) {
    if (AnyOf(*block.context, kTableVeto, LineBreak(block, i))) return false;
  }
  if (block.edition() == Edition::Full || lines.end > kLongRangeEnd) return true;
  if (lines.end < block.StateGetItemCount())
    return !AnyOf(*block.context, kTableVeto, LineBreak(block, lines.end));
  const Line& last = *block.lines.back();
  return !last.columnGapLine || HasReasonForGaps(last, Edition::Lite);
}

}  // namespace layout
