/*
 * Cuts words into runs of neighbours and turns styled text into new words. Both halves of a
 * surrogate pair become words, but just the first carries the code point; the glyph test relies on
 * that zero in the second.
 */
#include "editors/section/word_runs.h"

#include "base/utf8.h"
#include "pdf/edit/text/reading_order.h"
#include "pdf/edit/text/text_breaks.h"

namespace editors {

bool HasOwnGlyph(const CJXQPVT_Word& word) {
  // A low surrogate that has a code point of its own still counts as a glyph.
  const bool is_second_half = base::IsLowSurrogate(word.character) && word.code_point == 0;
  return !is_second_half && !word.props.HasStyle(pdf::word_style::kNoOwnGlyph);
}

bool AreOnOneLine(const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
  const CJXQPVT_WordPlace &p = a.props.laid_out, &q = b.props.laid_out;
  return p.section == q.section && p.line == q.line;
}

// The runs are views into `words`, which must outlive them; no words give no runs.
std::vector<std::span<const CJXQPVT_Word>> RunsOf(
    std::span<const CJXQPVT_Word> words,
    base::FunctionRef<bool(const CJXQPVT_Word& previous, const CJXQPVT_Word& next)> same) {
  std::vector<std::span<const CJXQPVT_Word>> runs;
  for (size_t begin = 0, end = 0; begin < words.size(); begin = end) {
    end = begin + 1;
    while (end < words.size() && same(words[end - 1], words[end])) ++end;
    runs.push_back(words.subspan(begin, end - begin));
  }
  return runs;
}

std::vector<CJXQPVT_Word> WordsFrom(std::span<const StyledRun> runs, FontChoice choose_font) {
  std::vector<CJXQPVT_Word> words;
  for (const StyledRun& run : runs) {
    for (size_t index = 0; index < run.text.size();) {
      CJXQPVT_Word word{.charset = run.charset, .props = run.props};
      // Break units skip `choose_font`, so a code copied from the run's props would otherwise stay
      // on them.
      word.props.char_code = pdf::kNoCharCode;
      const size_t begin = index;
      word.code_point = base::NextCodePoint(run.text, index);
      if (!pdf::IsBreakUnit(word.code_point) && !choose_font(word.code_point, word.props)) continue;
      // Which way a bracket faces depends on the text around it.
      if (MirroredChar(word.code_point) != word.code_point) word.props.char_code = pdf::kNoCharCode;
      // Read after `choose_font`, which may have changed the props.
      word.font_index = word.props.font_index;
      word.font_size = word.props.EffectiveSize();
      // U+1D447 gives 0xD835 with the code point, then 0xDC47 with 0.
      for (size_t unit = begin; unit < index; ++unit) {
        word.character = run.text[unit];
        words.push_back(word);
        word.code_point = 0;  // in the second half of a pair
      }
    }
  }
  return words;
}

}  // namespace editors
