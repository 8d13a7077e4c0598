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
    const float x = point.x - last.rect.left;
    return SearchInLine(index - 1, last.FindLine({x, point.y - last.rect.top}), x);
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
  if (section.HasColumns()) return SearchInLine(index, section.FindLine(inner), inner.x);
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
  int found = in_left_half != section.layout.IsRightToLeft(word) ? word - 1 : word;
  while (found + 1 <= line->end_word && BelongsToWordBefore(section, found + 1)) ++found;
  return found < line->begin_word ? head : Place{index, line_index, found};
}

Place CJXQPDF_VariableText::GetUpWordPlace(const Place& place, CJXQ_PointF page_point) const {
  const CSection* const section = SectionAt(place.section);
  if (!section) return place;
  const bool in_section = !section->IsAtTop(place.line);
  const int target = in_section ? place.section : place.section - 1;
  if (target < 0) return place;
  const CSection& above = *sections_[target];
  const float x = ToInnerPoint(page_point).x - above.rect.left;
  return SearchInLine(target, in_section ? place.line - 1 : above.FindLine({x, above.rect.Height()}), x);
}

Place CJXQPDF_VariableText::GetDownWordPlace(const Place& place, CJXQ_PointF page_point) const {
  const CSection* const section = SectionAt(place.section);
  if (!section) return place;
  const bool in_section = !section->IsAtBottom(place.line);
  const int target = in_section ? place.section : place.section + 1;
  if (target >= GetSectionCount()) return place;
  const CSection& below = *sections_[target];
  const float x = ToInnerPoint(page_point).x - below.rect.left;
  return SearchInLine(target, in_section ? place.line + 1 : below.FindLine({x, 0}), x);
}
