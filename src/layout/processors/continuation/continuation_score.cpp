#include "layout/processors/continuation/continuation_score.h"

#include "layout/processors/continuation/text_marks.h"

namespace layout {
namespace {

float ScoreOfSizes(float difference) {
  if (difference < 0.6f) return 0.15f;
  if (difference < 1.4f) return 0.1f;
  return difference < 2.2f ? 0.05f : 0;
}

// Whether the column is full up to the break, and from its start behind it.
float ScoreOfIndents(const CJXQDFLR_ParaLine& tail, const CJXQDFLR_ParaLine& head) {
  const float indents = tail.end_indent + head.start_indent;
  const float size = (head.font_start + tail.font_end) / 2;
  if (tail.type == StructureType::kListItem && indents < 5 * size) {
    const bool is_new_item =
        std::fabs(2 * head.font_start - head.start_indent) < 1 && EndsParagraph(tail.text);
    return is_new_item ? 0 : 0.1f;
  }
  return indents < 4 ? 0.15f : std::max(0.0f, (1 - indents / (2 * size)) * 0.15f);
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
  if (head.first_colour == tail.last_colour) {
    score += 0.1f;
  } else if (head.first_colour == head.last_colour) {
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
  if (score < threshold) return score;
  const float size = (first->font_start + last->font_end) / 2;
  const float slack = std::clamp(0.35f * size, 4.0f, 10.5f);
  if (last->end_indent + first->start_indent < 2 * size && first->start_indent < slack) {
    constexpr float kPenalty = 0.15f;
    if (head.lines.size() == 1 && !first->text.empty() && !EndsParagraph(first->text)) score -= kPenalty;
    if (last->end_indent > std::max(size, 8.0f) && EndsParagraph(last->text)) score -= kPenalty;
    if (last->start_indent < slack && first->end_indent < slack &&
        !head.element.Is(StructureType::kParagraph))
      score -= kPenalty;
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
