/*
 * Scores how well a line before a break goes on in the line behind it, adding small amounts for
 * font size, weight, colour, indents and punctuation. TailHeadLineScore is the common sum.
 * ScoreInPage applies it to the lines at the break of two paragraphs and then takes off for signs
 * of a title or an early end, while ScoreAcrossPages first rules out pairs such as nearly equal
 * texts. A pair that is ruled out gets -1, which is below any sum.
 */
#include "layout/processors/continuation/continuation_score.h"

#include "layout/processors/continuation/text_marks.h"

namespace layout {
namespace {

float ScoreOfSizes(float difference) {
  if (difference < 0.6f) return 0.15f;
  if (difference < 1.4f) return 0.1f;
  return difference < 2.2f ? 0.05f : 0;
}

// In ragged text a line is full if the next word would not have fitted on it, or if it is as long as others.
bool HasNoRoomForNextWord(const CJXQDFLR_ParaLine& tail, const CJXQDFLR_ParaLine& head, float size) {
  constexpr float kWordGap = 0.15f, kSpace = 0.3f;
  if (head.text.empty() || IsCjkScript(GetUnicodeScript(head.text[0]))) return false;
  const bool goes_on =
      !EndsParagraph(tail.text) || GetCharClass(head.text[0]) == base::CharClass::LowerLetter;
  CJXQDFLR_RangeList words = head.char_ranges;
  // Ranges less than 0.15 of the font size apart become one word, so the gaps between letters do
  // not split it.
  words.MergeCloserThan(kWordGap * size);
  if (!goes_on || words.IsEmpty()) return false;
  // In a line that runs the other way the first word lies in the last range, so the end nearer to
  // the line's start decides which one is measured.
  const bool runs_forwards =
      std::fabs(words.Front().lo - head.line_start) <= std::fabs(words.Back().hi - head.line_start);
  const float word = (runs_forwards ? words.Front() : words.Back()).Length();
  // At size 10 a next word 30 wide needs 33 with its space, so a tail that leaves 25 free counts
  // as full.
  return tail.end_indent < std::max(word + kSpace * size, tail.ragged + 1);
}

// Whether the column is full up to the break, and from its start behind it.
float ScoreOfIndents(const CJXQDFLR_ParaLine& tail, const CJXQDFLR_ParaLine& head) {
  constexpr float kNoIndent = 4;  // points
  const float indents = tail.end_indent + head.start_indent;
  const float size = (head.font_start + tail.font_end) / 2;
  if (tail.type == StructureType::kListItem && indents < 5 * size) {
    // A head indented by about twice its font size, behind a tail that ends its text, counts as a
    // new item.
    const bool is_new_item =
        std::fabs(2 * head.font_start - head.start_indent) < 1 && EndsParagraph(tail.text);
    return is_new_item ? 0 : 0.1f;
  }
  if (head.start_indent < kNoIndent && HasNoRoomForNextWord(tail, head, size)) return 0.15f;
  // Fades with the indents: at size 10 a sum of 5 gives 0.1125, and from 20 on it is 0.
  return indents < kNoIndent ? 0.15f : std::max(0.0f, (1 - indents / (2 * size)) * 0.15f);
}

bool IsQuoteAfterQuote(std::u16string_view tail, std::u16string_view head) {
  return (tail.ends_with(u'”') && head.starts_with(u'“')) || (tail.ends_with(u'"') && head.starts_with(u'"'));
}

}  // namespace

float TailHeadLineScore(const CJXQDFLR_ParaLine& tail, const CJXQDFLR_ParaLine& head) {
  const float difference = std::fabs(tail.font_end - head.font_start);
  if (difference > 10) return 0;
  float score = ScoreOfSizes(difference);
  if (tail.last_weight == head.first_weight) score += 0.2f;
  if (head.first_color == tail.last_color) {
    score += 0.1f;
  } else if (head.first_color == head.last_color) {
    score -= 0.1f;
  }
  if (head.type == StructureType::kParagraph) score += 0.1f;
  score += ScoreOfIndents(tail, head);
  if (!tail.text.empty() && IsContinuationPunct(tail.text.back())) score += 0.05f;
  if (HasBracketOpenInTailClosedInHead(tail.text, head.text)) score += 0.05f;
  return score;
}

float ScoreInPage(const CJXQDFLR_ParaLineArray& tail, const CJXQDFLR_ParaLineArray& head, float threshold) {
  const CJXQDFLR_ParaLine *last = tail.Last(), *first = head.First();
  if (!last || !first) return -1;
  float score = TailHeadLineScore(*last, *first);
  // Goes back without penalties and may be negative, while a score that passes is kept at 0 or
  // more.
  if (score < threshold) return score;

  constexpr float kPenalty = 0.15f;
  const float size = (first->font_start + last->font_end) / 2;
  const float slack = std::clamp(0.35f * size, 4.0f, 10.5f);
  if (last->end_indent + first->start_indent < 2 * size && first->start_indent < slack) {
    const bool is_title = head.lines.size() == 1 && !first->text.empty() && !EndsParagraph(first->text);
    const bool ends_early = last->end_indent > std::max(size, 8.0f) && EndsParagraph(last->text);
    const bool is_filled_line = last->start_indent < slack && first->end_indent < slack &&
                                !head.element.Is(StructureType::kParagraph);
    // Each sign costs 0.15, so 0.7 with two of them becomes 0.4.
    score -= kPenalty * static_cast<float>(is_title + ends_early + is_filled_line);
  }
  return std::max(score, 0.0f);
}

float ScoreAcrossPages(const CJXQDFLR_ParaLine& tail, const CJXQDFLR_ParaLineArray& head) {
  const CJXQDFLR_ParaLine* first = head.First();
  if (!first || AreTextsNearlyEqual(tail.text, first->text) || IsQuoteAfterQuote(tail.text, first->text) ||
      (IsSymmetricCommaPair(tail.text) && IsSymmetricCommaPair(first->text))) {
    return -1;
  }
  return TailHeadLineScore(tail, *first);
}

}  // namespace layout
