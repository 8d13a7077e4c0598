#include "pdf/form/fonts/letter_size.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "pdf/font/fonts/pdf_font.h"

namespace {

constexpr int kLeastHeight = 50;  // that can be measured

// Returns 0 if the font lacks the letter. Fonts that editors add are not made to embed it.
int HeightOf(const CJXQPDF_Font& font, char16_t letter) {
  if (font.UsesGlyphIdCodes()) {
    const int glyph = font.GetFace().GlyphOfCode(letter);
    return glyph > 0 ? font.GetFace().GetGlyphBBox(glyph).top : 0;
  }
  const uint32_t code = pdf::CodeOfLetter(font, letter);
  if (code == pdf::kNoCharCode) return 0;
  const pdf::FontGlyph glyph = font.GlyphForCharCode(code);
  return glyph.index > 0 && glyph.face == &font.GetFace() ? font.GetCharBox(code).top : 0;
}

// Of letters that both fonts have, the middle one counts.
float RatioOf(const CJXQPDF_Font& font, const CJXQPDF_Font& other, std::u16string_view letters) {
  constexpr size_t kEnough = 5;
  std::vector<float> ratios;
  for (const char16_t letter : letters) {
    const int height = HeightOf(font, letter);
    const int other_height = height < kLeastHeight ? 0 : HeightOf(other, letter);
    if (other_height < kLeastHeight) continue;
    ratios.push_back(static_cast<float>(height) / static_cast<float>(other_height));
    if (ratios.size() == kEnough) break;
  }
  if (ratios.empty()) return 0;
  const auto middle = ratios.begin() + std::ssize(ratios) / 2;
  std::ranges::nth_element(ratios, middle);
  return *middle;
}

}  // namespace

uint32_t pdf::CodeOfLetter(const CJXQPDF_Font& font, char16_t letter) {
  const uint32_t code = font.CharCodeFromUnicode(letter);
  if (code != kNoCharCode && code != 0) return code;
  const bool is_ascii = !font.AsCIDFont() && font.GlyphForCharCode(letter).index > 0 &&
                        font.UnicodeFromCharCode(letter) == std::u16string_view(&letter, 1);
  return is_ascii ? letter : kNoCharCode;
}

float pdf::LetterSizeAgainst(const CJXQPDF_Font& font, const CJXQPDF_Font& other, float difference) {
  const bool is_measured = font.HasFontFile() && !font.UsesGlyphIdCodes() && other.UsesGlyphIdCodes();
  if (!is_measured || font.AsType3Font()) return 1;
  // Typewriter letters that are a little low look better than those that are too wide for their columns.
  if (other.GetFace().IsFixedWidth()) difference = std::max(difference, kPlainlyLarger);
  float ratio = RatioOf(font, other, u"HEITLBDFMNPRAKUVWXYZПНИЕТГРВКМЛΠΓΛΣΔ");
  if (ratio == 0) ratio = RatioOf(font, other, u"xzvwnmrueoacsпниетгрвкмлπκνιστ");
  return ratio > difference || (ratio > 0 && ratio < 1 / difference) ? ratio : 1;
}
