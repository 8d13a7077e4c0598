/*
 * Splits a caption into runs of one font each, measures it and hands it to a canvas. Measuring and
 * drawing both go through RunsOf, so a centred caption is placed by the same advances with which
 * it is drawn.
 */
#include "pdf/form/controls/caption_text.h"

#include "pdf/font/fonts/pdf_font.h"

namespace pdf {

// `width` is the pen position as well as the result, so callers pass it in as 0.
std::vector<TextRun> CaptionText::RunsOf(std::u16string_view text, float size, float& width) {
  std::vector<TextRun> runs;
  int index = fonts_.DefaultFontIndex();
  for (const char16_t character : text) {
    index = fonts_.GetCharFontIndex(character, FontCharset::kDefault, index);
    const FontPtr font = fonts_.GetFontByIndex(index);
    const uint32_t code = font ? fonts_.GetCharCodeInFont(index, character) : kNoCharCode;
    // Such a character is dropped and takes no room. This also keeps a null font from being used
    // below.
    if (code == kNoCharCode) continue;
    if (runs.empty() || runs.back().font_index != index) {
      runs.push_back({.font_index = index, .font_size = size, .origin = {width, 0}, .codes = {}});
    }
    runs.back().codes.push_back(code);
    width += font->GetCharAdvance(code) * size / kGlyphUnitsPerEm;
  }
  return runs;
}

float CaptionText::WidthOf(std::u16string_view text, float size) {
  float width = 0;
  RunsOf(text, size, width);
  return width;
}

void CaptionText::Draw(Canvas& canvas, std::u16string_view text, CJXQ_PointF origin, float size,
                       const DeviceColor& color) {
  float width = 0;
  std::vector<TextRun> runs = RunsOf(text, size, width);
  for (TextRun& run : runs) run.origin = run.origin + origin;
  canvas.Text(runs, fonts_, color);
}

void CaptionText::DrawCentred(Canvas& canvas, std::u16string_view text, const CJXQ_FloatRect& rect,
                              float size, const DeviceColor& color) {
  constexpr float kCapHeight = 0.7f;
  const CJXQ_PointF centre = rect.Center();
  // The baseline goes below the centre by half the height of capitals: 3.5 at size 10.
  Draw(canvas, text, {centre.x - WidthOf(text, size) / 2, centre.y - size * kCapHeight / 2}, size, color);
}

}  // namespace pdf
