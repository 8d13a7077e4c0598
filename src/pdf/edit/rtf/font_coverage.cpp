#include "pdf/edit/rtf/font_coverage.h"

bool RtfFontCache::HasGlyph(char32_t character, int charset, std::u16string_view font_name) {
  const auto [font, is_new] = fonts_.try_emplace({charset, std::u16string(font_name)});
  if (is_new) {
    font->second.LoadSubstitute(
        {.name = font->first.second, .charset = static_cast<pdf::FontCharset>(charset)});
    font->second.SelectCharmap(pdf::CharmapEncoding::kUnicode);
  }
  return font->second.GlyphOfCode(character) > 0;
}
