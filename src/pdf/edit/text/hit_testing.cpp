// The place under a point of the page.

#include <algorithm>
#include <ranges>

#include "pdf/edit/text/drop_cap.h"
#include "pdf/edit/text/variable_text.h"
#include "pdf/font/fonts/thai_forms.h"

using Place = CJXQPVT_WordPlace;

namespace {

constexpr float kSameHeight = 0.0001f;

// Marks stand over or under the letter before them.
bool BelongsToWordBefore(const CSection& section, int word) {
  const CJXQPVT_WordInfo* const info = section.WordAt(word);
  return info && (section.StaysWithPrevious(word) || IsThaiCombiningChar(info->character));
}

}  // namespace

Place CJXQPDF_VariableText::SearchWordPlace(CJXQ_PointF page_point) const {
  if (!IsValid()) return {};
  const CJXQ_PointF point = ToInnerPoint(page_point);
  const auto section =
      std::ranges::partition_point(sections_, [&](const std::unique_ptr<CSection>& candidate) {
        return point.y > candidate->rect.bottom + kSameHeight;
      });
  const int index = static_cast<int>(section - sections_.begin());
  // Above and below all text, the first and the last line count.
  if (index == GetSectionCount()) {
    const CSection& last = *sections_.back();
    return SearchInLine(index - 1, last.LastLine(), point.x - last.rect.left);
  }
  return SearchInSection(index, point - CJXQ_PointF{(*section)->rect.left, (*section)->rect.top});
}

Place CJXQPDF_VariableText::SearchInSection(int index, CJXQ_PointF inner) const {
  const CSection& section = *sections_[index];
  if (const int text = keeps_line_heights_ ? pdf::FindTextBesideDropCap(section) : 0) {
    const auto is_above = [&](const CJXQPVT_WordInfo& letter) { return inner.y < letter.y; };
    if (inner.x < section.words[text].x &&
        std::ranges::any_of(section.words | std::views::take(text), is_above))
      return SearchInLine(index, 0, inner.x);
  }
  const auto line = std::ranges::partition_point(section.lines, [&](const CJXQPVT_LineInfo& candidate) {
    return inner.y > candidate.y - candidate.descent + kSameHeight;
  });
  if (line == section.lines.end()) return section.EndPlace(index);
  return SearchInLine(index, static_cast<int>(line - section.lines.begin()), inner.x);
}

Place CJXQPDF_VariableText::SearchInLine(int index, int line_index, float x) const {
  const CSection& section = *sections_[index];
  const Place head{index, line_index, -1};
  const CJXQPVT_LineInfo* const line = section.LineAt(line_index);
  if (!line) return {index, 0, -1};

  std::vector<int> order;
  section.GetDisplayOrder(*line, order);
  std::erase_if(order, [&](int word) {
    const CJXQPVT_WordInfo* const info = section.WordAt(word);
    return !info || info->HasNoOwnGlyph() || section.IsSecondHalf(word);
  });
  if (order.empty()) return head;

  // The word over which the point lies, or the nearest.
  const auto right = std::ranges::upper_bound(order, x, {}, [&](int word) { return section.words[word].x; });
  const int word = right == order.begin() ? order.front() : *std::prev(right);
  const float middle = section.words[word].x + GetWordWidth(section, word) / 2;
  const bool in_left_half = x <= middle;

  // Words that run to the left end at their left edge. Only the rightmost can be entered from behind.
  const bool stands_before =
      section.layout.IsRightToLeft(word) ? !in_left_half && word == order.back() : in_left_half;
  int found = stands_before ? word - 1 : word;
  while (found + 1 <= line->end_word && BelongsToWordBefore(section, found + 1)) ++found;
  return found < line->begin_word ? head : Place{index, line_index, found};
}

Place CJXQPDF_VariableText::GetUpWordPlace(const Place& place, CJXQ_PointF page_point) const {
  const CSection* const section = SectionAt(place.section);
  if (!section || (place.section == 0 && place.line <= 0)) return place;
  const int target = place.line > 0 ? place.section : place.section - 1;
  const int line = place.line > 0 ? place.line - 1 : sections_[target]->LastLine();
  return SearchInLine(target, line, ToInnerPoint(page_point).x - sections_[target]->rect.left);
}

Place CJXQPDF_VariableText::GetDownWordPlace(const Place& place, CJXQ_PointF page_point) const {
  const CSection* const section = SectionAt(place.section);
  if (!section) return place;
  const bool in_section = place.line + 1 < section->LineCount();
  const int target = in_section ? place.section : place.section + 1;
  if (target >= GetSectionCount()) return place;
  return SearchInLine(target, in_section ? place.line + 1 : 0,
                      ToInnerPoint(page_point).x - sections_[target]->rect.left);
}
