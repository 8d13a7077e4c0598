// Text in a comb: equal cells, one word in each.

#include <algorithm>

#include "pdf/edit/text/typesetting.h"

// Puts the words into cells in display order, each centred in its cell, and makes a single line of
// them. Words beyond the number of cells get no place and do not count in the line. The rectangle
// returned reaches from the top of the plate down to the lowest descent.
pdf::InnerRect CTypeset::LayoutCharArray() {
  const int cells = text_.char_array_;
  const int shown = std::min(section_.WordCount(), cells);
  const float cell_width = PlateWidth() / static_cast<float>(cells);
  const int font = text_.provider_ ? text_.provider_->GetDefaultFontIndex() : -1;
  CJXQPVT_LineInfo line{.word_count = shown,
                        .begin_word = shown > 0 ? 0 : -1,
                        .end_word = shown - 1,
                        .ascent = text_.GetFontAscent(font, text_.font_size_),
                        .descent = text_.GetFontDescent(font, text_.font_size_)};
  line.y = Spacing() + line.ascent;
  if (section_.line_props.empty()) section_.line_props.emplace_back();
  section_.UpdateReadingOrder();

  const int free = cells - section_.WordCount();
  // With 10 cells and 4 words, 6 cells are free: centred text starts in cell 3, right-aligned text
  // in cell 6. An odd rest is rounded down, so 5 free cells put centred text in cell 2.
  const int first_cell = Alignment() == pdf::TextAlignment::Centre  ? free / 2
                         : Alignment() == pdf::TextAlignment::Right ? free
                                                                    : 0;
  float right = 0;
  section_.layout.GetDisplayOrder(0, shown, /*blanks_at_end=*/0, order_);
  // GetWordWidth counts this space, so what an earlier layout left here would push words off the
  // middle of their cells.
  for (CJXQPVT_WordInfo& word : section_.words) word.justify_space = 0;
  for (int position = 0; position < shown; ++position) {
    CJXQPVT_WordInfo& word = section_.words[order_[position]];
    const float width = text_.GetWordWidth(section_, order_[position]);
    // With cells 20 wide, a word 8 wide in cell 3 begins at 3.5 * 20 - 4 = 66.
    word.x = (static_cast<float>(first_cell + position) + 0.5f) * cell_width - width / 2;
    word.y = line.y;
    word.display_index = position;
    word.laid_out = {index_, 0, order_[position]};
    const pdf::LineMetrics metrics = text_.GetWordMetrics(section_, order_[position], false);
    line.ascent = std::max(line.ascent, metrics.ascent);
    line.descent = std::min(line.descent, metrics.descent);
    if (position == 0) line.x = word.x;
    right = word.x + width;
  }
  // Carets and selections reach over the whole cell.
  for (int position = 0; position + 1 < shown; ++position) {
    CJXQPVT_WordInfo& word = section_.words[order_[position]];
    const float next_x = section_.words[order_[position + 1]].x;
    // This needs the final x of the next word, hence the second loop. Words at 66 and 85, the
    // first 8 wide, leave 11. A glyph that reaches into the next cell gets 0, not a negative
    // space.
    word.justify_space = std::max(next_x - word.x - text_.GetWordWidth(section_, order_[position]), 0.0f);
  }
  line.width = right - line.x;
  section_.lines = {line};
  return {0, 0, right, line.y - line.descent};
}
