// The place under a point of the page.

#include <algorithm>
#include <cmath>
#include <ranges>

#include "pdf/edit/text/drop_cap.h"
#include "pdf/edit/text/variable_text.h"
#include "pdf/font/fonts/thai_forms.h"

using Place = CJXQPVT_WordPlace;

namespace {

// A point on the border between two lines or sections belongs to the upper one, even after
// rounding.
constexpr float kSameHeight = 0.0001f;

// Marks stand over or under the letter before them.
bool BelongsToWordBefore(const CSection& section, int word) {
  const CJXQPVT_WordInfo* const info = section.WordAt(word);
  return info && (section.StaysWithPrevious(word) || IsThaiCombiningChar(info->character));
}

}  // namespace

// Goes from section to line to word, and each step makes the point relative to what it has found.
// The binary search needs the sections ordered from top to bottom, as inner y grows downwards.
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
    // Descent is negative below the baseline: with y 20 and descent -5, the line reaches down to
    // 25.
    return inner.y > candidate.y - candidate.descent + kSameHeight;
  });
  if (line == section.lines.end()) return section.EndPlace(index);
  return SearchInLine(index, static_cast<int>(line - section.lines.begin()), inner.x);
}

// A place names the word that the caret stands behind. The head of the line has -1 for its word,
// as no word of this line is before it.
Place CJXQPDF_VariableText::SearchInLine(int index, int line_index, float x) const {
  const CSection& section = *sections_[index];
  const Place head{index, line_index, -1};
  const CJXQPVT_LineInfo* const line = section.LineAt(line_index);
  if (!line) return {index, 0, -1};

  std::vector<int> order;
  section.GetDisplayOrder(*line, order);
  // These words have no glyph of their own to hit, so the point has to find the word that is drawn
  // there.
  std::erase_if(order, [&](int word) {
    const CJXQPVT_WordInfo* const info = section.WordAt(word);
    return !info || info->HasNoOwnGlyph() || section.IsSecondHalf(word);
  });
  if (order.empty()) return head;

  // The word over which the point lies, or the nearest.
  const auto right = std::ranges::upper_bound(order, x, {}, [&](int word) { return section.words[word].x; });
  // Takes the last word in display order that begins at or left of x. Left of all words, the first
  // one counts.
  const int word = right == order.begin() ? order.front() : *std::prev(right);
  const float middle = section.words[word].x + GetWordWidth(section, word) / 2;
  const bool in_left_half = x <= middle;
  // The left half of a word that runs to the right means the place before it, so behind word - 1.
  // In a word that runs to the left, the left half is its end, so the place is behind the word
  // itself.
  int found = in_left_half != section.layout.IsRightToLeft(word) ? word - 1 : word;
  while (found + 1 <= line->end_word && BelongsToWordBefore(section, found + 1)) ++found;
  // If the line begins with word 5 and its left half is hit, found is 4, which belongs to the line
  // above. The head keeps the caret in this line.
  return found < line->begin_word ? head : Place{index, line_index, found};
}

// The x comes from the given point, not from the place. From the top of a section it goes to the
// one above, where the section's full height as y looks for a line at the bottom. In the first
// section the place stays as it is.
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
  // The sections may begin at different left edges, so x is counted from the target's own. A y of
  // 0 looks for a line at its top.
  const float x = ToInnerPoint(page_point).x - below.rect.left;
  return SearchInLine(target, in_section ? place.line + 1 : below.FindLine({x, 0}), x);
}

// Moves by what is seen, not by the order of the text, which differ where directions mix. It
// measures all places of the line and takes the nearest on the wanted side, or nothing if none
// lies there.
std::optional<Place> CJXQPDF_VariableText::FindPlaceBeside(const Place& place, bool to_left,
                                                           bool skip_clusters) const {
  constexpr float kSamePlace = 0.01f;
  const CSection* const section = SectionAt(place.section);
  const CJXQPVT_LineInfo* const line = section ? section->LineAt(place.line) : nullptr;
  if (!line || line->word_count == 0) return std::nullopt;
  // Behind a word that runs to the left, the caret stands at its left edge.
  const auto find_x = [&](const Place& at) {
    const bool is_behind = at.word >= line->begin_word;
    const int word = is_behind ? at.word : line->begin_word;
    // A word at 50 that is 10 wide has the place behind it at 60 if it runs to the right, and at
    // 50 if it runs to the left. At the head of a line it is the other edge of the first word.
    const bool is_at_right = is_behind != section->layout.IsRightToLeft(word);
    return section->words[word].x + (is_at_right ? GetWordWidth(*section, word) : 0);
  };
  // Some places look the same; that which is nearer in the text goes on with the word.
  const auto steps_to = [&](const Place& at) {
    // The head may have -1 for its word even in later lines. In a line that begins with word 12 it
    // counts as 11, one step from that word.
    const int before_line = line->begin_word - 1;
    return std::abs(std::max(at.word, before_line) - std::max(place.word, before_line));
  };
  const Place end = GetLineEndPlace(place);
  const bool is_last = end == section->EndPlace(place.section);  // else its end is the head of the next line
  const float from = find_x(place);
  std::optional<Place> found;
  float least = 0;
  for (Place at = GetLineBeginPlace(place); at < end || (is_last && at == end);) {
    const float distance = to_left ? from - find_x(at) : find_x(at) - from;
    const bool is_better = !found || distance < least - kSamePlace ||
                           (distance < least + kSamePlace && steps_to(at) < steps_to(*found));
    // Places on the other side have a negative distance and those at the caret about zero. Both
    // are left out, so that a step is always seen to move.
    if (distance > kSamePlace && is_better) {
      found = at;
      least = distance;
    }
    // The end of the last line is a place to try too, but the walk must not go on behind it.
    if (at == end) break;
    at = section->NextPlace(at, skip_clusters);
  }
  return found;
}
