#include "editors/section/typeset_gaps.h"

#include <algorithm>

#include "base/text/unicode_classes.h"

namespace editors {
namespace {

enum class Kind : uint8_t { Other, Ideograph, Letter, Number };

// Korean has blanks between its words.
Kind KindOf(char32_t character) {
  switch (GetUnicodeScript(character)) {
    case base::Script::Han:
    case base::Script::Hiragana:
    case base::Script::Katakana:
      return Kind::Ideograph;
    case base::Script::Latin:
    case base::Script::Greek:
    case base::Script::Cyrillic:
      return Kind::Letter;
    default:
      return base::MajorClassOf(character) == base::MajorClass::Number ? Kind::Number : Kind::Other;
  }
}

// The word before a place of the caret.
std::optional<CJXQPVT_Word> WordBefore(CJXQ_Edit& edit, int caret) {
  return caret > 0 ? edit.GetWordAt(edit.WordIndexToWordPlace(caret)) : std::nullopt;
}

// The page has a gap there, not a blank.
bool IsThinGap(const std::optional<CJXQPVT_Word>& word) {
  constexpr float kWidest = 0.5f;  // in font sizes
  return word && word->character == u' ' && word->props.char_code == pdf::kNoCharCode &&
         word->props.on_page.glyph != 0 && word->width < kWidest * word->font_size;
}

struct GapsAround : GapRange {
  Kind before = Kind::Other, behind = Kind::Other;  // what stands there
};

GapsAround FindGapsAround(CJXQ_Edit& edit, int caret) {
  GapsAround gaps{{caret, caret}};
  while (IsThinGap(WordBefore(edit, gaps.begin))) --gaps.begin;
  while (gaps.end < edit.GetTotalWords() && IsThinGap(WordBefore(edit, gaps.end + 1))) ++gaps.end;
  if (gaps.IsEmpty()) return gaps;
  const auto kind_at = [&](int place) {
    const std::optional<CJXQPVT_Word> word = WordBefore(edit, place);
    return word ? KindOf(word->code_point) : Kind::Other;
  };
  gaps.before = kind_at(gaps.begin);
  gaps.behind = kind_at(gaps.end + 1);
  // Between Latin words they are blanks that the page leaves out, unless an ideograph was deleted there.
  const bool are_typeset = gaps.before != Kind::Other && gaps.behind != Kind::Other &&
                           (gaps.before == Kind::Ideograph || gaps.behind == Kind::Ideograph);
  return are_typeset ? gaps : GapsAround{{caret, caret}};
}

}  // namespace

GapRange FindGapsBefore(CJXQ_Edit& edit, int caret) { return {FindGapsAround(edit, caret).begin, caret}; }
GapRange FindGapsBehind(CJXQ_Edit& edit, int caret) { return {caret, FindGapsAround(edit, caret).end}; }

GapRange FindPlaceAmongGaps(CJXQ_Edit& edit, int caret, char32_t character) {
  const GapsAround gaps = FindGapsAround(edit, caret);
  const Kind kind = KindOf(character);
  if (gaps.IsEmpty() || kind == Kind::Other) return {caret, caret};
  const auto needs_gap = [&](Kind beside) {
    return (beside == Kind::Ideograph) != (kind == Kind::Ideograph);
  };
  // A number goes on, but behind a word a new one begins: there the gap does for the blank.
  const bool goes_on = kind == Kind::Ideograph || (kind == Kind::Number && gaps.before == Kind::Number);
  if (caret > gaps.begin && !needs_gap(gaps.before) && !goes_on) return {caret, caret};
  const int count = gaps.end - gaps.begin, before = std::min(int{needs_gap(gaps.before)}, count),
            behind = std::min(int{needs_gap(gaps.behind)}, count - before);
  return {gaps.begin + before, gaps.end - behind};
}

}  // namespace editors
