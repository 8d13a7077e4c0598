// Lines stretched to the width of the text.

#include <algorithm>
#include <cstdlib>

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

  // Justification is added before a word is scaled.
  const auto add_room = [this](CJXQPVT_WordInfo& word, float room) {
    constexpr float kPerCent = 0.01f;
    const int scale = text_.rich_text_ ? std::abs(word.props->horz_scale) : text_.horz_scale_;
    word.justify_space = scale != 0 ? room / (static_cast<float>(scale) * kPerCent) : 0;
  };

  const int text_end = section_.TextEndOf(line);
  float natural_width = 0;
  std::vector<int> shown, gaps;
  for (int i = std::max(line.begin_word, 0); i <= text_end; ++i) {
    CJXQPVT_WordInfo& word = section_.words[i];
    if (!word.props || word.IsHidden()) continue;
    const float width = text_.GetWordWidth(section_, i, /*with_justification=*/false);
    add_room(word, 0);
    if (i == line.begin_word && word.character == u' ' && line.word_count > 1) {
      add_room(word, -width);  // a blank at the head of a line takes no room
      continue;
    }
    natural_width += width;
    shown.push_back(i);
    const CJXQPVT_WordInfo* const next = next_in_line(i);
    const bool is_gap =
        word.character == u' ' || word.props->extra_space + word.props->extra_advance > kMarkedGap;
    if (next && is_gap && next->character != u' ') gaps.push_back(i);
  }
  if (line_index + 1 == section_.LineCount()) return;

  const float indent =
      line_index < std::ssize(section_.line_props) ? section_.line_props[line_index].indent : 0;
  // Where only some paragraphs are justified, nobody may see the edges of the box.
  const bool fills_box = text_.alignment_ == TextAlignment::JustifySpaces;
  const float width = fills_box ? text_.GetPlateRect().Width() : text_.GetInnerContentRect().Width();
  const float free = width - natural_width - indent;
  if (alignment == TextAlignment::JustifySpaces) {
    for (const int i : gaps) add_room(section_.words[i], free / static_cast<float>(gaps.size()));
  } else if (alignment == TextAlignment::Distribute && shown.size() > 1) {
    for (const int i : shown) add_room(section_.words[i], free / static_cast<float>(shown.size() - 1));
  }
}
