/*
 * Measures glyph advances, word gaps and glyph boxes. AverageWidthCorrection goes over a whole
 * text first, and its result is handed to CharWidth for each character. Both pick characters
 * through NeedsWidthCorrection and WidthInSubstitute, so the ones averaged are the ones corrected;
 * the two must go on using the same tests, or the text changes its length.
 */
#include "pdf/page/text_metrics.h"

#include <cmath>
#include <optional>

#include "pdf/font/fonts/cid_font.h"

using pdf::ScaleToFontSize;

namespace {

constexpr float kNegligibleCorrection = 0.0001f;

// Fonts that editors add are drawn with the very face that their widths are from.
bool NeedsWidthCorrection(const CJXQPDF_Font& font) {
  const CJXQPDF_CIDFont* cid_font = font.AsCIDFont();
  return cid_font && !cid_font->HasHalfWidthAscii() && font.GetFace().GetSubstFont() &&
         !font.IsVerticalWriting() && !font.UsesGlyphIdCodes();
}

// Nothing but for printable ASCII that the substitute has.
std::optional<int> WidthInSubstitute(const CJXQPDF_Font& font, uint32_t code) {
  const CJXQ_WideString text = font.UnicodeFromCharCode(code);
  if (text.empty() || text[0] == u' ' || text[0] >= 0x80) return std::nullopt;
  const pdf::FontGlyph glyph = font.GlyphForCharCode(code & 0xFFFF);
  if (glyph.index <= 0) return std::nullopt;
  return glyph.face->GetGlyphWidth(glyph.index);
}

}  // namespace

float AverageWidthCorrection(const CJXQPDF_Font& font, float font_size,
                             std::span<const pdf::TextItem> items) {
  if (!NeedsWidthCorrection(font)) return 0;
  float sum = 0;
  int count = 0;
  for (const pdf::TextItem& item : items) {
    const std::optional<int> drawn = item.IsKerning() ? std::nullopt : WidthInSubstitute(font, item.code);
    if (!drawn) continue;
    // Stated widths of 500 and 500 against drawn ones of 600 and 300 at size 10 differ by -1 and
    // 2, so the average is 0.5. CharWidth then gives 6.5 and 3.5, which add up to the stated 10.
    sum += ScaleToFontSize(font.GetCharAdvance(item.code), font_size) - ScaleToFontSize(*drawn, font_size);
    ++count;
  }
  return count > 0 ? sum / static_cast<float>(count) : 0;
}

float CharWidth(const CJXQPDF_Font& font, float font_size, uint32_t code, float correction) {
  if (font.IsVerticalCIDFont()) {
    const CJXQPDF_CIDFont& cid_font = *font.AsCIDFont();
    return ScaleToFontSize(cid_font.GetVertWidth(cid_font.CIDFromCharCode(code)), font_size);
  }
  // Differences that cancel out on average also end up here, and the stated widths are used.
  if (std::abs(correction) >= kNegligibleCorrection && NeedsWidthCorrection(font)) {
    if (const std::optional<int> drawn = WidthInSubstitute(font, code)) {
      return ScaleToFontSize(*drawn, font_size) + correction;
    }
  }
  return ScaleToFontSize(font.GetCharAdvance(code), font_size);
}

// Half of the font's space, or else a share of the glyph that follows: the wider, the smaller.
bool pdf::IsWordGap(float gap, int space, int next_advance) {
  constexpr int kWidestSpace = 333;  // a wider one is a typewriter's, or not to be trusted
  // A space of 250 asks for a gap of at least 125.
  if (space > 0 && space <= kWidestSpace) return gap >= static_cast<float>(space) / 2;
  const int share = next_advance < 300 ? 2 : next_advance < 500 ? 4 : next_advance < 700 ? 5 : 6;
  // An advance of 600 is divided by 5 and asks for 120. Advances of 1 or less come to no positive
  // threshold and never part words.
  const int threshold = next_advance / share;
  return threshold > 0 && gap >= static_cast<float>(threshold);
}

CJXQ_FloatRect pdf::GlyphBoxFromTextPosition(const CJXQPDF_Font& font, uint32_t code, bool vertical) {
  const GlyphBox glyph = font.GetCharBox(code);
  CJXQ_FloatRect box{static_cast<float>(glyph.left), static_cast<float>(glyph.right),
                     static_cast<float>(glyph.bottom), static_cast<float>(glyph.top)};
  if (vertical) {
    // `vertical` may be true only for a CID font, as the pointer is not checked.
    const CJXQPDF_CIDFont& cid_font = *font.AsCIDFont();
    const VerticalOrigin origin = cid_font.GetVertOrigin(cid_font.CIDFromCharCode(code));
    box.Translate(-static_cast<float>(origin.x), -static_cast<float>(origin.y));
  }
  return box;
}
