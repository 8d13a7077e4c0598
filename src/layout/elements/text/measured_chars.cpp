#include "layout/elements/text/measured_chars.h"

#include "layout/framework/characters/characters.h"
#include "layout/framework/fonts/font_utils.h"

namespace layout {
namespace {

CharKind KindOf(char32_t character, const CJXQDFLR_Rect& glyph) {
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

}  // namespace layout
