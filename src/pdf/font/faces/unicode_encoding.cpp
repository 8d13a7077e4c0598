/*
 * Turns character codes into glyph numbers of a face, asking its Unicode charmap first. Without an
 * answer the code itself serves as the glyph number, unless Apple Roman has one for a substitute
 * with the symbol charset.
 */
#include "pdf/font/faces/unicode_encoding.h"

#include "pdf/font/fonts/font_face.h"

using pdf::CharmapEncoding;

int CJXQ_UnicodeEncoding::GlyphFromCharCode(uint32_t code) const {
  if (const std::optional<int> glyph = face_.GlyphOfCode(code, CharmapEncoding::kUnicode)) return *glyph;
  const int itself = static_cast<int>(code);
  const CJXQ_SubstFont* substitute = face_.GetSubstFont();
  if (!substitute || substitute->charset != pdf::FontCharset::kSymbol) return itself;
  if (face_.GlyphOfCode(code, CharmapEncoding::kSymbol).value_or(0) != 0) return itself;
  return face_.GlyphOfCode(code, CharmapEncoding::kAppleRoman).value_or(itself);
}

int CJXQ_UnicodeEncoding::GlyphFromCharCodeEx(uint32_t code, bool is_unicode) const {
  if (is_unicode || !face_.HasFace()) return GlyphFromCharCode(code);
  const std::vector<pdf::Charmap> charmaps = face_.GetCharmaps();
  // Only the first charmap that is not Unicode is asked, and its answer is final.
  for (size_t i = 0; i < charmaps.size(); ++i) {
    if (charmaps[i].encoding != CharmapEncoding::kUnicode) return face_.GlyphOfCodeInCharmapAt(code, i);
  }
  return face_.GlyphOfCode(code);
}
