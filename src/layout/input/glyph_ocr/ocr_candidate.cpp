/*
 * Keeps what the model read for one glyph, and compares it with the glyph's other texts. A failure
 * is stored too, as U+0000 with confidence 0. So an empty text means that nothing has been tried,
 * and EnsureOcr does not ask the model again after a failure.
 */
#include "layout/input/glyph_ocr/ocr_candidate.h"

#include <numbers>

#include "base/text/unicode_classes.h"
#include "layout/elements/lookalike_characters.h"
#include "layout/framework/fonts/font_utils.h"

namespace layout {
namespace {

// The length is given, so U+0000 makes a text of one unit and not an empty one.
CJXQ_WideString TextOfUnit(char16_t unit) { return CJXQ_WideString(std::u16string_view(&unit, 1)); }

}  // namespace

bool CJXQDFLR_OcrCandidate::EnsureOcr(CJXQDFLR_FontUtils& fonts) {
  if (ocr_text.empty()) SetReading(fonts.RecognizeGlyphText(font, code, PoseFor(orientation)));
  return confidence != 0;
}

void CJXQDFLR_OcrCandidate::SetReading(const std::optional<GlyphReading>& reading) {
  ocr_text = TextOfUnit(reading ? reading->character : 0);
  confidence = reading ? reading->confidence : 0;
}

// Keeps the low 16 bits of the code: 0x10041 gives U+0041.
CJXQ_WideString CJXQDFLR_OcrCandidate::CodeAsText() const { return TextOfUnit(static_cast<char16_t>(code)); }

bool CJXQDFLR_OcrCandidate::OcrMatches(std::u16string_view text) const {
  return FirstCharsMatchFolded(ocr_text, text);
}

GlyphPose PoseFor(GlyphOrientation orientation) {
  using enum GlyphOrientation;
  constexpr float kHalfCircle = std::numbers::pi_v<float>;
  if (orientation == kClockwise) return {.radians = -kHalfCircle / 2};
  if (orientation == kHalfTurn) return {.radians = kHalfCircle};
  if (orientation == kAnticlockwise) return {.radians = kHalfCircle / 2};
  return {.mirror_x = orientation == kMirroredX, .mirror_y = orientation == kMirroredY};
}

bool HasTrackedScript(std::u16string_view text) {
  return GetTrackedScriptCode(SingleCodePointOfText(text)).has_value();
}

}  // namespace layout
