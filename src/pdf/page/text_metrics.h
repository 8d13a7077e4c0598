#pragma once

// How wide the characters of a text object are, in text space.
//
// Where a substitute draws a CID font, its Latin letters seldom fit the widths that the file states.
// Printable ASCII then advances by the substitute's own widths, all corrected alike so that the text keeps
// its length.

#include <cstdint>
#include <span>

#include "pdf/page/text_object.h"

// The correction for these characters; 0 where the stated widths hold.
float AverageWidthCorrection(const CJXQPDF_Font& font, float font_size, std::span<const pdf::TextItem> items);

// Returns the width without character and word spacing; negative in vertical writing.
float CharWidth(const CJXQPDF_Font& font, float font_size, uint32_t code, float correction = 0);

namespace pdf {

// Glyph metrics and kernings count in thousandths of the font size.
inline float ScaleToFontSize(float thousandths, float font_size) { return thousandths * font_size / 1000; }
inline float ScaleToFontSize(int thousandths, float font_size) {
  return ScaleToFontSize(static_cast<float>(thousandths), font_size);
}

// Whether a gap between two glyphs parts words. All in thousandths of the font size; `space` is the width of
// the font's own, 0 if it has none.
bool IsWordGap(float gap, int space, int next_advance);

// A glyph's box seen from the point at which the text stands, in thousandths of the font size.
CJXQ_FloatRect GlyphBoxFromTextPosition(const CJXQPDF_Font& font, uint32_t code, bool vertical);

}  // namespace pdf
