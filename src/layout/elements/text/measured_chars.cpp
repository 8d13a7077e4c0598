/*
 * Turns text elements into lists of characters with their code, Unicode value and kind, and groups
 * such lists into words. Both forms of MeasuredChars go through AppendChars, which stores the
 * index of a character in its element, so that the box can be asked for later. MeasuredWords
 * builds on the kinds set there and takes the boxes as running from left to right.
 */
#include "layout/elements/text/measured_chars.h"

#include <utility>

#include "base/text/unicode_classes.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/fonts/font_utils.h"

namespace layout {
namespace {

CharKind KindOf(char32_t character, const CJXQDFLR_Rect& glyph) {
  // Blanks are told first, so a dot whose glyph has no area does not count as a leader.
  if (!glyph.HasArea() || IsSpaceChar(character)) return CharKind::kBlank;
  if (IsDotLeaderChar(character)) return CharKind::kLeaderDot;
  return IsDashLeaderChar(character) ? CharKind::kLeaderDash : CharKind::kOther;
}

void AppendChars(const CJXQDFLR_TextElement& text, std::vector<MeasuredChar>& chars) {
  CJXQDFLR_FontUtils& fonts = text.GetFontUtils();
  const CJXQPDF_Font* font = text.GetFont();
  const auto [begin, end] = text.GetCharIntRange();
  for (int i = begin; i < end; ++i) {
    const int code = text.GetCharCode(i);
    // A kerning takes up an index as well, so the indices in the list may have gaps.
    if (IsInvalidCharCode(code)) continue;
    const char32_t character = fonts.GetCharUnicode(font, code);
    chars.push_back({&text, i, code, character, KindOf(character, fonts.GetCharBBox(font, code))});
  }
}

}  // namespace

std::vector<MeasuredChar> MeasuredChars(const CJXQDFLR_TextElement& text) {
  std::vector<MeasuredChar> chars;
  chars.reserve(text.GetCharCount());
  AppendChars(text, chars);
  return chars;
}

std::vector<MeasuredChar> MeasuredChars(ElementSpan elements) {
  std::vector<MeasuredChar> chars;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (const CJXQDFLR_TextElement* text = AsTextElement(element)) AppendChars(*text, chars);
  }
  return chars;
}

std::vector<MeasuredWord> MeasuredWords(std::span<const MeasuredChar> chars, float size) {
  constexpr float kBlank = 0.15f;  // of the size
  std::vector<MeasuredWord> words;
  bool is_inside = false;
  for (const MeasuredChar& character : chars) {
    const bool was_inside = std::exchange(is_inside, character.kind != CharKind::kBlank);
    if (!is_inside) continue;
    const CJXQDFLR_Rect box = character.Box();
    // The first test also keeps back() from being called on an empty list. At size 10 the limit is
    // 1.5: white of 2 parts two letters, white of 1 does not.
    if (!was_inside || box.left - words.back().box.right > kBlank * size ||
        base::IsCjk(character.code_point)) {
      words.push_back({character, {}});
    }
    words.back().box.Union(box);
  }
  return words;
}

}  // namespace layout
