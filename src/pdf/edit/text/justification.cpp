// Lines stretched to the width of the content.

#include <algorithm>

#include "pdf/edit/text/typesetting.h"

using pdf::TextAlignment;

// Only words with properties take part. The last line of a section keeps its width.
void CTypeset::JustifyLine(TextAlignment alignment, int line_index) {
  constexpr float kMarkedGap = 1;  // of words that carry their own space
  const CJXQPVT_LineInfo& line = section_.lines[line_index];
  const auto next_in_line = [&](int i) {
    const CJXQPVT_WordInfo* const next = i < line.end_word ? section_.WordAt(i + 1) : nullptr;
    return next && next->props ? next : nullptr;
  };

  float natural_width = 0;
  std::vector<int> gaps;
  for (int i = std::max(line.begin_word, 0); i <= line.end_word; ++i) {
    CJXQPVT_WordInfo& word = section_.words[i];
    if (!word.props) continue;
    const float width = text_.GetWordWidth(section_, i);
    if (i == line.begin_word && word.character == u' ' && line.word_count > 1) {
      word.justify_space -= width;  // a blank at the head of a line takes no room
      continue;
    }
    natural_width += width - word.justify_space;
    const CJXQPVT_WordInfo* const next = next_in_line(i);
    const bool is_gap =
        word.character == u' ' || word.props->extra_space + word.props->extra_advance > kMarkedGap;
    if (next && is_gap && next->character != u' ') gaps.push_back(i);
  }

  const float indent =
      line_index < std::ssize(section_.line_props) ? section_.line_props[line_index].indent : 0;
  const float free = text_.GetInnerContentRect().Width() - natural_width - indent;
  float share = 0;
  if (line_index + 1 < section_.LineCount()) {
    if (alignment == TextAlignment::JustifySpaces && !gaps.empty()) {
      share = free / static_cast<float>(gaps.size());
    } else if (alignment == TextAlignment::Distribute && line.word_count > 1) {
      share = free / static_cast<float>(line.word_count - 1);
    }
  }
  for (int i = std::max(line.begin_word, 0); i <= line.end_word; ++i) {
    CJXQPVT_WordInfo& word = section_.words[i];
    if (!word.props) continue;
    if (alignment != TextAlignment::JustifySpaces || std::ranges::binary_search(gaps, i)) {
      word.justify_space = share;
    } else if (i != line.begin_word) {
      word.justify_space = 0;
    }
  }
}

bool CJXQPDF_VariableText::JustifySection(TextAlignment alignment, int index) {
  CSection* const section = SectionAt(index);
  if (!section) return false;
  if (section->info.sec_props) section->info.sec_props->alignment = alignment;
  CTypeset(*this, index).SetLines(/*justify=*/true);
  return true;
}
