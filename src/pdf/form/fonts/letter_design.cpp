#include "pdf/form/fonts/letter_design.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string_view>

#include "pdf/font/fonts/font_names.h"
#include "pdf/font/fonts/pdf_font.h"

namespace {

// Returns nothing for a letter that the font doesn't draw.
pdf::GlyphBox BoxOf(const CJXQPDF_Font& font, char16_t letter) {
  const uint32_t code = font.CharCodeFromUnicode(letter);
  return code == pdf::kNoCharCode || code == 0 ? pdf::GlyphBox{} : font.GetCharBox(code);
}

int AdvanceOfFirst(const CJXQPDF_Font& font, std::u16string_view letters) {
  for (const char16_t letter : letters) {
    const pdf::GlyphBox box = BoxOf(font, letter);
    if (box.top != box.bottom) return font.GetCharAdvance(font.CharCodeFromUnicode(letter));
  }
  return 0;
}

bool HasFixedPitch(const CJXQPDF_Font& font) {
  const int narrow = AdvanceOfFirst(font, u"iljtIfr"), wide = AdvanceOfFirst(font, u"mwMWoNHDOn");
  return narrow > 0 && narrow == wide;
}

// What is only a stroke without serifs is wide with them. Some fonts only have them at "I".
bool HasSerifs(const CJXQPDF_Font& font) {
  constexpr float kWide = 0.28f;  // for its height
  bool is_wide = false;
  for (const char16_t letter : std::u16string_view(u"Ili")) {
    const pdf::GlyphBox box = BoxOf(font, letter);
    const int height = std::abs(box.top - box.bottom);
    if (height == 0) continue;
    is_wide = static_cast<float>(box.right - box.left) > kWide * static_cast<float>(height);
    if (!is_wide) return false;
  }
  return is_wide;
}

// The slant widens letters, and of the small ones hardly any has serifs. But "f" reaches below the baseline.
bool HasItalicSerifs(const CJXQPDF_Font& font) {
  constexpr float kWide = 0.28f, kSlant = 0.25f, kDescent = 0.08f;  // for its height
  if (const pdf::GlyphBox box = BoxOf(font, u'I'); box.top != box.bottom) {
    const auto height = static_cast<float>(std::abs(box.top - box.bottom));
    return static_cast<float>(box.right - box.left) > (kWide + kSlant) * height;
  }
  const pdf::GlyphBox box = BoxOf(font, u'f');
  return static_cast<float>(-std::min(box.top, box.bottom)) >
         kDescent * static_cast<float>(std::abs(box.top - box.bottom));
}

}  // namespace

uint32_t pdf::DesignFlagsOf(const CJXQPDF_Font& font) {
  const bool is_italic = font.GetFace().IsItalic() || font.GetItalicAngle() < 0;
  uint32_t flags = is_italic ? font_flag::kItalic : 0;
  if (HasFixedPitch(font)) flags |= font_flag::kFixedPitch;
  if (is_italic ? HasItalicSerifs(font) : HasSerifs(font)) flags |= font_flag::kSerif;
  return flags;
}

bool pdf::IsBoldDesign(const CJXQPDF_Font& font) {
  constexpr int kLeastWeight = 550;
  return font.GetFace().IsBold() || (font.GetFlags() & font_flag::kForceBold) ||
         WeightOfStem(font.GetStemV()) >= kLeastWeight;
}
