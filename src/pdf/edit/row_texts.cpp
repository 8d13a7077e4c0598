#include "pdf/edit/row_texts.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <string>

#include "base/ascii.h"
#include "base/text/list_label.h"

namespace pdf {

std::vector<CJXQPVT_Line> LinesOf(CJXQPDF_VariableText& text) {
  std::vector<CJXQPVT_Line> lines;
  CJXQPDF_VariableText_Iterator it = text.GetIterator();
  do {
    if (const std::optional<CJXQPVT_Line> line = it.GetLine()) lines.push_back(*line);
  } while (it.NextLine());
  return lines;
}

std::vector<CJXQPVT_Word> WordsOfLine(CJXQPDF_VariableText& text, const CJXQPVT_WordPlace& at) {
  std::vector<CJXQPVT_Word> words;
  const CJXQPVT_WordPlace end = text.GetLineEndPlace(at);
  auto it = text.GetIterator();
  it.SetAt(text.GetLineBeginPlace(at));
  while (it.GetAt() != end && it.NextWord()) {
    if (const std::optional<CJXQPVT_Word> word = it.GetWord()) words.push_back(*word);
  }
  return words;
}

std::vector<TextBeforeGap> FindTextsBeforeGaps(CJXQPDF_VariableText& text, const CJXQPVT_WordPlace& at) {
  constexpr float kLeast = 1.5f;  // in font sizes
  const std::vector<CJXQPVT_Word> line = WordsOfLine(text, at);
  const auto is_blank = [](const CJXQPVT_Word& word) { return word.character == u' '; };
  const auto is_behind_label = [&](auto blank) {
    std::u16string label;
    for (auto word = line.begin(); word != blank; ++word) label += word->character;
    return label.empty() || base::IsListLabel(label) || (label.size() == 1 && !base::IsAsciiDigit(label[0]));
  };
  // In a line that goes on in the next one, wide blanks may be there to fill it.
  const bool is_last_line = text.GetLineEndPlace(at) == text.GetSectionEndPlace(at);
  std::vector<TextBeforeGap> texts;
  auto begin = line.begin();
  for (auto blank = std::ranges::find_if(line, is_blank); blank != line.end();) {
    const auto next = std::find_if_not(blank, line.end(), is_blank);
    if (next == line.end()) {
      const bool is_gap = !is_last_line && blank != line.begin() && line.back().props.on_page.IsGap();
      if (is_gap) texts.push_back({std::prev(blank)->place, {}, begin->x});
      break;
    }
    const bool is_of_page =
        blank->props.on_page.glyph != 0 && !next->props.HasStyle(pdf::word_style::kLeader);
    const bool is_gap = is_last_line || std::prev(next)->props.on_page.IsGap();
    if (is_of_page && is_gap && !is_behind_label(blank)) {
      const CJXQPVT_Word& last = *std::prev(blank);
      const CJXQ_FloatRect gap = {last.x + last.width, next->x, last.y + last.descent, last.y + last.ascent};
      if (gap.Width() > kLeast * last.font_size) {
        texts.push_back({last.place, gap, begin->x});
        begin = next;
      }
    } else if (is_behind_label(blank)) {
      begin = next;
    }
    blank = std::find_if(next, line.end(), is_blank);
  }
  return texts;
}

}  // namespace pdf
