/*
 * Turns the characters of an edit engine into rectangles that cover a selection or the visible
 * text, and finds the word at a point. Both kinds of rectangles come from one walk over the
 * characters, which grows a stretch as long as the caller's rule lets the next character join and
 * otherwise begins a new one. The word search starts from the character nearest to the point and
 * extends in both directions over Latin letters. Nothing is kept between calls, so results hold
 * only until the text or its layout changes.
 */
#include "editors/section/controller/text_picking.h"

#include <algorithm>
#include <cmath>

#include "base/ascii.h"
#include "base/text/presentation_forms.h"
#include "pdf/font/fonts/pdf_font.h"

namespace editors {
namespace {

constexpr float kSameEdge = 0.001f;

bool IsSameEdge(float a, float b) { return std::fabs(a - b) <= kSameEdge; }

// The ends may come in either order, and a value just outside still counts, so characters that
// merely touch are joined in spite of rounding.
bool IsWithin(float value, float begin, float end) {
  return value >= std::min(begin, end) - kSameEdge && value <= std::max(begin, end) + kSameEdge;
}

bool FillsSameBand(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  return IsSameEdge(a.top, b.top) && IsSameEdge(a.bottom, b.bottom);
}

bool FillsSameColumn(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  return IsSameEdge(a.left, b.left) && IsSameEdge(a.right, b.right);
}

struct PlacedCharacter {
  CJXQ_FloatRect rect;
  bool right_to_left;
  bool follows_right_to_left;  // on its line
};

// Joins the characters behind `range.begin` up to `range.end`, each to the stretch before it if it may.
template <class MayJoin>
std::vector<TextStretch> CollectStretches(CJXQ_Edit& edit, CJXQPVT_WordRange range, MayJoin may_join) {
  std::vector<TextStretch> stretches;
  if (range.IsEmpty()) return stretches;
  CJXQ_Edit_Iterator it = edit.GetIterator();
  it.SetAt(range.begin);
  CJXQPVT_WordPlace line_head;
  bool line_has_right_to_left = false;
  while (it.NextWord() && it.GetAt() <= range.end) {
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    const std::optional<CJXQPVT_Line> line = it.GetLine();
    // The range begins at the place before its first character, so whatever is not behind that
    // place is left out.
    if (!word || !line || it.GetAt() <= range.begin) continue;
    if (line->line_place != line_head) {
      line_head = line->line_place;
      line_has_right_to_left = false;
    }
    // The height is that of the line, not of the character, so characters of different sizes on
    // one line still fill the same band.
    const PlacedCharacter character{
        {word->x, word->x + word->width, word->y + line->descent, word->y + line->ascent},
        word->right_to_left,
        line_has_right_to_left};
    // Set only after the character was built: its flag speaks of the characters before it, not of
    // itself.
    line_has_right_to_left = line_has_right_to_left || word->right_to_left;
    // A stretch that is still empty, as after a character without width, takes in the next one
    // without asking the rule.
    if (!stretches.empty() && (stretches.back().rect.IsEmpty() || may_join(stretches.back(), character))) {
      stretches.back().rect.UnionNonEmpty(character.rect);
      stretches.back().right_to_left = character.right_to_left;
    } else {
      stretches.push_back({character.rect, character.right_to_left});
    }
  }
  // Since an empty stretch takes in what follows, only the last one can still be empty here.
  std::erase_if(stretches, [](const TextStretch& stretch) { return stretch.rect.IsEmpty(); });
  return stretches;
}

// Only these form words: a digit or a Chinese character is picked alone.
bool IsLatinLetter(char16_t unit) { return base::IsAsciiLetter(unit) || base::IsLatinLigature(unit); }

// The characters of a text by their number, each as wide as its font draws it: without the space that letter
// spacing or justification adds.
class CharacterRects {
 public:
  explicit CharacterRects(CJXQ_Edit& edit) : edit_(edit) {}

  struct Character {
    char16_t unit;
    CJXQ_FloatRect rect;
  };
  // Gives nothing for a number below 1 or one that shares its place with the number before, which
  // is how a walk in either direction finds the end of the text.
  std::optional<Character> At(int number) const {
    const CJXQPVT_WordPlace place = edit_.WordIndexToWordPlace(number);
    if (number < 1 || place == edit_.WordIndexToWordPlace(number - 1)) return {};
    const std::optional<CJXQPVT_Word> word = edit_.GetWordAt(place);
    if (!word) return {};
    CJXQ_FloatRect rect = edit_.GetWordRect(place);
    IJXQ_Edit_FontMap* fonts = edit_.GetFontMap();
    const pdf::FontPtr font = fonts ? fonts->GetFontByIndex(word->font_index) : nullptr;
    if (font && word->props.char_code != pdf::kNoCharCode) {
      // Advances are in thousandths of the font size: 500 at size 12 makes 6 units. Without a font
      // or a character code the width of the layout stays.
      rect.right = rect.left + font->GetCharAdvance(word->props.char_code) * 0.001f * word->font_size;
    }
    return Character{word->character, rect};
  }

 private:
  CJXQ_Edit& edit_;
};

}  // namespace

// Joins a character that touches the stretch with its left edge, or with its right edge if both
// run the same way. After a stretch from 10 to 20, one from 20 to 26 joins in any case, one from 4
// to 10 only in the same direction.
std::vector<TextStretch> StretchesOfSelection(CJXQ_Edit& edit) {
  if (!edit.IsSelected()) return {};
  return CollectStretches(edit, edit.GetSelectWordRange(),
                          [](const TextStretch& stretch, const PlacedCharacter& next) {
                            const CJXQ_FloatRect &rect = stretch.rect, &added = next.rect;
                            const bool same_direction = stretch.right_to_left == next.right_to_left;
                            if (FillsSameBand(rect, added)) {
                              return IsWithin(added.left, rect.left, rect.right) ||
                                     (IsWithin(added.right, rect.left, rect.right) && same_direction);
                            }
                            return FillsSameColumn(rect, added) &&
                                   (IsWithin(added.top, rect.bottom, rect.top) ||
                                    (IsWithin(added.bottom, rect.bottom, rect.top) && same_direction));
                          });
}

// More lenient than the rule for a selection: the middle of the character only has to lie within
// the height of the stretch. Once a line has right-to-left text, gaps no longer part it, while a
// gap in plain left-to-right text begins a new stretch.
std::vector<TextStretch> StretchesOfText(CJXQ_Edit& edit) {
  if (!edit.IsReady()) return {};
  return CollectStretches(
      edit, edit.GetVisibleWordRange(), [](const TextStretch& stretch, const PlacedCharacter& next) {
        const CJXQ_FloatRect &rect = stretch.rect, &added = next.rect;
        if (FillsSameBand(rect, added) || IsWithin(added.Center().y, rect.bottom, rect.top)) {
          return next.right_to_left || next.follows_right_to_left ||
                 IsWithin(added.left, rect.left, rect.right) || IsWithin(added.right, rect.left, rect.right);
        }
        return FillsSameColumn(rect, added) &&
               (IsWithin(added.top, rect.bottom, rect.top) || IsWithin(added.bottom, rect.bottom, rect.top));
      });
}

std::optional<CharacterSpan> WordAtPoint(CJXQ_Edit& edit, CJXQ_PointF point) {
  if (!edit.IsReady() || edit.GetTotalWords() <= 0) return {};
  // A place before the first character has index 0. It is raised to 1, because characters are
  // counted from 1.
  const int picked = std::max(edit.WordPlaceToWordIndex(edit.SearchWordPlace(point)), 1);
  const CharacterRects characters(edit);
  const std::optional<CharacterRects::Character> start = characters.At(picked);
  CharacterSpan span{picked, picked};
  if (!start || !IsLatinLetter(start->unit)) return span;

  // Letters of one word stand on one line and close together.
  constexpr float kSameLine = 0.7f, kWidestGap = 0.15f;
  // Measured once, from the picked character: at a height of 20 a gap of up to 3 units stays
  // within the word. Overlapping letters have a negative gap and pass.
  const float widest_gap = kWidestGap * start->rect.Height();
  const auto extend = [&](int step, int& end) {
    CJXQ_FloatRect last = start->rect;
    while (const auto next = characters.At(end + step)) {
      const float gap = step < 0 ? last.left - next->rect.right : next->rect.left - last.right;
      if (!IsLatinLetter(next->unit) || gap > widest_gap ||
          !last.VerticalOverlapAtLeast(next->rect, kSameLine)) {
        return;
      }
      // The next letter is compared with its neighbour, not with the picked one, so the distance
      // does not add up along a long word.
      last = next->rect;
      end += step;
    }
  };
  extend(-1, span.first);
  extend(+1, span.last);
  return span;
}

}  // namespace editors
