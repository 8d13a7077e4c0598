// What speaks against two neighbouring lines in one list.

#include "layout/framework/characters/characters.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/lists/list_range.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

// All lengths are measured in the mean line height of the range.
struct ListBreak : LineBreak {
  ListBreak(const RangeFacts& range, int index)
      : LineBreak(range.block, index), range(range), height(range.mean_height) {}

  const RangeFacts& range;
  float height;

  bool IsInFootnote() const { return block.region_kind == RegionKind::kFootnote; }
  // The label of the lower line did not fit behind the upper one.
  bool LabelNeedsMoreRoom() const { return line.linkExtent > room; }
  // The lower line starts where the text of the item above it does, behind the label.
  bool HangsBelowItem() const {
    if (!above.HasLabels() || line.HasLabels() || above.partRanges.Count() < 2) return false;
    const bool runs_backwards = above.lineEnd < above.lineStart;
    const CJXQDFLR_FloatRange text =
        runs_backwards ? above.partRanges.At(above.partRanges.Count() - 2) : above.partRanges.At(1);
    return std::fabs((runs_backwards ? text.hi : text.lo) - line.lineStart) < 0.3f * line.fontSize;
  }
  // By how much the white space above a line exceeds that of the block.
  float ExtraGap() const { return std::max(0.0f, block.LineGapBefore(index)) - block.block_mean_line_gap; }
};

using ListBreakVeto = Rule<bool(const ListBreak&)>;

// ---- Ends and starts of sentences

bool SentenceIsOver(const ListBreak& b) {
  constexpr PerEdition<float> kMostRoom{.full = 4, .lite = 6};
  if (!IsOneOf(b.last, U".?。？") || b.HangsBelowItem()) return false;
  const float indent = b.line.startIndent - std::min(b.above.startIndent, b.line.startIndent);
  if (b.room > 1.1f * b.height && indent > 1.8f * b.height) return true;
  const bool fills_line = b.room <= kMostRoom[b.block.edition()] * b.height || b.LabelNeedsMoreRoom();
  const bool is_no_sublist = !b.above.endsWithColon || indent <= 1.8f * b.height;
  const bool gaps_agree = b.above.columnGapLine || !b.line.columnGapLine || b.line.answerBracketLine;
  const bool is_no_note =
      !b.line.isBracketEnclosed || b.line.startIndent <= 5 * b.height || b.height <= b.line.endIndent;
  return !(fills_line && is_no_sublist && gaps_agree && is_no_note);
}

// ---- Headings

bool IsHeadingWithText(const ListBreak& b) {
  constexpr PerEdition<float> kMostRoom{.full = 4.8f, .lite = 5};
  constexpr float kLargeHeading = 14.5f;
  const bool is_full = b.block.edition() == Edition::Full;
  const Line &above = b.above, &line = b.line;
  if (above.hasHeadingNumber == line.hasHeadingNumber || (is_full && b.IsInFootnote())) return false;
  if (above.lineHeight > 1.2f * line.lineHeight && above.lineHeight > kLargeHeading &&
      b.room > 10 * b.height) {
    return true;
  }
  float most_room = kMostRoom[b.block.edition()] * b.height;
  if (line.linkExtent >= most_room) most_room = line.linkExtent;
  if (b.room - line.endIndent > most_room) return true;
  if (above.columnGapLine && !line.columnGapLine && !above.answerBracketLine && b.room > most_room)
    return true;
  return is_full && above.isBracketEnclosed != line.isBracketEnclosed && above.latinOnly != line.latinOnly &&
         b.room > 4 * b.height;
}

bool ChangesFont(const ListBreak& b) {
  const Line &above = b.above, &line = b.line;
  if (line.sameStyleAsPrevious) return false;
  return b.room > 10 * b.height || (above.hasHeadingNumber != line.hasHeadingNumber && b.last == u'）') ||
         (b.room > 2.5f * b.height && above.isEmphasized && above.hasHeadingNumber) ||
         (above.endsWithSentenceMark && b.ExtraGap() > 0.2f * b.height);
}

// ---- Lines that are set apart

bool IsCentredNumber(const ListBreak& b) {
  return b.above.text.size() < 4 && b.above.isDigitsAndPunct && !b.line.latinOnly && !b.above.hasNoContent &&
         !b.line.hasNoContent && b.height > std::fabs(b.above.startIndent - b.room);
}

bool StandsFarOut(const ListBreak& b) {
  return b.ExtraGap() > 0.4f * b.height && b.above.startIndent - b.line.startIndent > 7 * b.height;
}

bool IsUnderlinedLatinLine(const ListBreak& b) {
  if (!b.above.latinOnly || !b.line.latinOnly || !b.line.hasFullUnderline) return false;
  if (b.block.edition() == Edition::Full && b.LabelNeedsMoreRoom()) return false;
  return b.room > 15 * b.height || (b.room > 5 * b.height && b.above.endsWithSentenceMark);
}

bool IsLooseArabicLine(const ListBreak& b) {
  if (!b.above.arabicOnly || !b.line.arabicOnly) return false;
  const float gap = std::max(0.0f, b.block.LineGapBefore(b.index));
  const float gap_above = b.index > 1 ? std::max(0.0f, b.block.LineGapBefore(b.index - 1)) : kNaN;
  return gap - gap_above > 2.5f && std::fabs(b.above.lineHeight - b.line.lineHeight) > 4;
}

bool IsCentredBelowNumbers(const ListBreak& b) {
  const Line& line = b.line;
  return b.above.isBracketedNumberOnly && b.above.text.size() > 20 && !b.above.closesOpenBracket &&
         line.endIndent > 5 * line.fontSize &&
         1.5f * line.fontSize > std::fabs(line.endIndent - line.startIndent);
}

bool IsShortBelowNumberRow(const ListBreak& b) {
  return b.above.columnGapLine && b.above.isNumberList && 0.5f * b.LengthAbove() > b.Length();
}

bool IsAnswerBelowQuestion(const ListBreak& b) {
  return b.above.endsWithSentenceMark && b.above.HasLabels() && b.line.firstPartText.size() == 1 &&
         base::InRange(b.line.firstPartText[0], 'A', 'F');
}

// Below the first line of a list, a paragraph begins.
bool IsParagraphBelowFirstLine(const ListBreak& b) {
  constexpr PerEdition<float> kFarIn{.full = 3, .lite = 2.2f};
  const Line &above = b.above, &line = b.line;
  if (b.index != b.range.lines.begin + 1 || !above.HasLabels() || b.HangsBelowItem()) return false;
  const Line* before = b.block.StateGetItem(b.index - 2);
  const bool follows_sentence = before && before->endsWithSentenceMark && before->endIndent > 2 * b.height;
  if (above.isFalseNumberLabel && !follows_sentence) return false;

  const float start = line.startIndent;
  const bool is_centred =
      std::fabs(start - line.endIndent) < 9 && start > kFarIn[b.block.edition()] * b.height;
  const bool is_speech = line.isDialogue && line.colonIndex < 5 && std::isnan(line.linkExtent);
  if ((is_centred || is_speech) && !line.endsWithSentenceMark && b.room > 1.5f * b.height) return true;

  const bool has_paragraph_indent = std::fabs(start - 2 * line.fontSize) < 2.3f;
  const float label = line.linkExtent >= b.height ? line.linkExtent : b.height;
  return has_paragraph_indent && (b.room > 15 * b.height || (above.endsWithSentenceMark && b.room > label));
}

// ---- Forms and conversations

bool AreFieldsOfForm(const ListBreak& b) {
  const Line &above = b.above, &line = b.line;
  return above.HasLabels() && line.HasLabels() && above.isFalseNumberLabel && line.isFalseNumberLabel &&
         above.text.size() < 10 && line.text.size() < 10 && above.columnGapLine && line.columnGapLine;
}

bool RepeatsSpeech(const ListBreak& b) {
  if (!b.line.isDialogue) return false;
  if (b.line.text == b.above.text) return true;
  const Line* next = b.block.StateGetItem(b.index + 1);
  return next && (b.block.edition() == Edition::Lite || !b.line.text.empty()) && b.line.text == next->text;
}

bool HasCheckBoxes(const ListBreak& b) {
  const float short_line = 5 * b.block.block_mean_line_height;
  const bool is_labelled = b.above.HasLabels() && !b.above.isFalseNumberLabel;
  return (b.line.checkboxPair && (b.room > short_line || is_labelled)) ||
         (b.above.checkboxPair && b.line.endIndent > short_line);
}

bool AreShortLinesOfTwoSizes(const ListBreak& b) {
  const float far = 21 * b.height;
  return b.room > far && far < b.line.endIndent && (b.above.latinOnly || b.line.latinOnly) &&
         std::fabs(b.above.lineHeight - b.line.lineHeight) > 5;
}

constexpr ListBreakVeto kListBreakVetoes[] = {
    {"list: a sentence is over", SentenceIsOver},
    {"list: a heading with its text", IsHeadingWithText},
    {"list: a centred number", IsCentredNumber, kFullOnly},
    {"list: another font", ChangesFont},
    {"list: a line far out", StandsFarOut, kFullOnly},
    {"list: an underlined line", IsUnderlinedLatinLine},
    {"list: loose Arabic lines", IsLooseArabicLine},
    {"list: a centred line below numbers", IsCentredBelowNumbers, kFullOnly},
    {"list: a short line below a row of numbers", IsShortBelowNumberRow, kFullOnly},
    {"list: an answer below its question", IsAnswerBelowQuestion, kFullOnly},
    {"list: a paragraph begins", IsParagraphBelowFirstLine},
    {"list: fields of a form", AreFieldsOfForm},
    {"list: a line is said twice", RepeatsSpeech},
    {"list: boxes to tick", HasCheckBoxes},
    {"list: lines at different places",
     [](const ListBreak& b) {
       return b.room > 10 * b.height && std::fabs(b.line.startIndent - b.above.startIndent) > 10 * b.height;
     }},
    {"list: short lines of two sizes", AreShortLinesOfTwoSizes},
};

// ---- The line above the list

// The first line of the range goes on with the text above, and what looks like a label is a part of it.
bool GoesOnFromAbove(const ListBreak& b) {
  const Line &above = b.above, &line = b.line;
  const float little = 0.5f * b.height;
  if (!line.HasLabels() || !(little > b.room) || !(little > line.startIndent)) return false;
  if (!above.endsWithSentenceMark) {
    if (above.HasLabels() && above.indentLevel != line.indentLevel) return true;
    if (line.closesOpenBracket || line.isFalseNumberLabel) return true;
  }
  const char16_t last = above.runText.empty() ? u'\0' : above.runText.back();
  return IsOneOf(last, U",\u2013\u2265\uFF0C") || (IsOneOf(last, U"-~") && line.isFalseNumberLabel);
}

// "3 kg" below a short line.
bool BeginsWithQuantity(const ListBreak& b) {
  const ListLabelCode label = UnpackLabel(StatisticLineFirstPositive(b.line).value_or(0));
  // A single number or capital; three levels count as well.
  const bool may_be_figure =
      label.form == LabelForm::kMultiLevel && static_cast<int>(label.kind) % 2 == 1 && label.detail % 2 == 1;
  if (!may_be_figure || !b.line.isFalseNumberLabel) return false;
  if (b.block.edition() == Edition::Full && b.line.latinOnly) return false;
  const char16_t last =
      label.length > 0 && b.line.text.size() > label.length ? b.line.text[label.length - 1] : u'\0';
  return !IsDotLeaderChar(last) && b.room > 15 * b.height;
}

constexpr ListBreakVeto kVetoesOfLineAbove[] = {
    {"list: the text above goes on", GoesOnFromAbove},
    {"list: a quantity", BeginsWithQuantity},
};

// "结语" ("conclusion") below a single line is a heading.
bool EndsWithConclusion(const RangeFacts& range) {
  return range.Count() == 2 && range.Last().runText.size() < 4 &&
         range.Last().firstPartText.Find(u"结语") >= 0;
}

}  // namespace

bool ListLinesConsistent(const RangeFacts& range) {
  const CJXQDFLR_RecognizeContext& context = *range.block.context;
  const bool has_line_above = range.lines.begin > 0 && (range.edition() == Edition::Lite ||
                                                        range.block.region_kind != RegionKind::kFootnote);
  if (has_line_above && AnyOf(context, kVetoesOfLineAbove, ListBreak(range, range.lines.begin))) return false;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    if (AnyOf(context, kListBreakVetoes, ListBreak(range, i))) return false;
  }
  return !EndsWithConclusion(range);
}

}  // namespace layout
