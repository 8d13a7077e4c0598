#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "pdf/edit/text/text_iterator.h"
#include "pdf/edit/text/variable_text.h"

namespace editors {

// By its mark a word of a text is known again, wherever it has moved.
class WordMarks {
 public:
  uint32_t Of(CJXQPDF_VariableText_Iterator& word) {
    if (word.GetMark() == 0) word.SetMark(++last_);
    return word.GetMark();
  }

 private:
  uint32_t last_ = 0;
};

struct PlacedWord {
  uint32_t mark;
  CJXQPVT_WordPlace place;
  CJXQ_PointF at;
  float right, size;
};

// Returns the words of a text that show something, in reading order.
inline std::vector<PlacedWord> ShownWordsOf(CJXQPDF_VariableText& text) {
  std::vector<PlacedWord> words;
  for (auto it = text.GetIterator(); it.NextWord();) {
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    if (!word || word->character == u' ' || word->props.HasStyle(pdf::word_style::kNoOwnGlyph)) continue;
    words.push_back({it.GetMark(), word->place, {word->x, word->y}, word->x + word->width, word->font_size});
  }
  return words;
}

}  // namespace editors
