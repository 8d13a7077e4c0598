/*
 * Compares the heights of letters in a document's font with those in an installed face, and finds
 * the code under which a font has a letter. The two measuring functions turn away fonts without a
 * file, with glyph numbers for codes or of Type 3, and then try lists of letters until one yields
 * a ratio. They return the raw ratio; VisibleLetterSize() is applied afterwards to flatten small
 * differences to 1.
 */
#include "pdf/form/fonts/letter_size.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "pdf/font/fonts/pdf_font.h"

namespace {

constexpr int kLeastHeight = 50;  // that can be measured

// Returns 0 if the font lacks the letter.
int HeightOf(const CJXQPDF_Font& font, char16_t letter) {
  const uint32_t code = pdf::CodeOfLetter(font, letter);
  if (code == pdf::kNoCharCode) return 0;
  const pdf::FontGlyph glyph = font.GlyphForCharCode(code);
  return glyph.index > 0 && glyph.face == &font.GetFace() ? font.GetCharBox(code).top : 0;
}

int HeightOf(const CJXQ_Font& face, char16_t letter) {
  const int glyph = face.GlyphOfCode(letter);
  return glyph > 0 ? face.GetGlyphBBox(glyph).top : 0;
}

// Of letters that both fonts have, the middle one counts.
float RatioOf(const CJXQPDF_Font& font, const CJXQ_Font& other, std::u16string_view letters) {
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
  // Of an even number the upper middle one counts: index 2 for four ratios as for five.
  const auto middle = ratios.begin() + std::ssize(ratios) / 2;
  std::ranges::nth_element(ratios, middle);
  return *middle;
}

}  // namespace

uint32_t pdf::CodeOfLetter(const CJXQPDF_Font& font, char16_t letter) {
  const uint32_t code = font.CharCodeFromUnicode(letter);
  if (code != kNoCharCode && code != 0) return code;
  // The search below tries single bytes, which only simple fonts have for codes.
  if (font.AsCIDFont()) return kNoCharCode;
  constexpr uint32_t kByteCodes = 256;
  for (uint32_t named = 0; named < kByteCodes; ++named) {
    if (font.GlyphForCharCode(named).index > 0 &&
        font.UnicodeFromCharCode(named) == std::u16string_view(&letter, 1))
      return named;
  }
  return kNoCharCode;
}

std::optional<float> pdf::MeasureLetterSize(const CJXQPDF_Font& font, const CJXQ_Font& installed) {
  if (!font.HasFontFile() || font.UsesGlyphIdCodes() || font.AsType3Font()) return std::nullopt;
  float ratio = RatioOf(font, installed, u"HEITLBDFMNPRAKUVWXYZПНИЕТГРВКМЛΠΓΛΣΔ");
  // Small letters are a second choice, for subsets that share no measurable capital with the
  // installed face.
  if (ratio == 0) ratio = RatioOf(font, installed, u"xzvwnmrueoacsпниетгрвкмлπκνιστ");
  return ratio > 0 ? std::optional(ratio) : std::nullopt;
}

std::optional<float> pdf::MeasureForeignLetterSize(const CJXQPDF_Font& font, const CJXQ_Font& installed) {
  if (!font.HasFontFile() || font.UsesGlyphIdCodes() || font.AsType3Font()) return std::nullopt;
  // Tall ones by themselves: Arabic letters differ a lot, and many fonts only have their joined shapes.
  for (const std::u16string_view letters :
       {std::u16string_view(u"\u0627\uFE8E\u0644\uFEDF\uFEE0\uFEDE\u0643\uFEDB\uFEDC\u0637\uFEC4"),
        std::u16string_view(u"אבדהוחכםמרת"), std::u16string_view(u"กคงจดนบมรลวสอ")}) {
    if (const float ratio = RatioOf(font, installed, letters); ratio > 0) return ratio;
  }
  return std::nullopt;
}

float pdf::VisibleLetterSize(float size, const CJXQ_Font& installed, float difference) {
  // Typewriter letters that are a little low look better than those that are too wide for their columns.
  if (installed.IsFixedWidth()) difference = std::max(difference, kPlainlyLarger);
  // With a difference of 1.06, sizes from about 0.943 to 1.06 become 1, while 1.1 and 0.9 are
  // returned as they are.
  return size > difference || size < 1 / difference ? size : 1;
}
