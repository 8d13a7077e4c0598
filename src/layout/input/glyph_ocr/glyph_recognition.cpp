/*
 * Has the glyph model read the picture of one character and weighs its answer against that of the
 * line model. RecognizeGlyphBitmap brings the picture to a size that the model takes.
 * AcceptSingleGlyphOcr calls it for an unsure reading of one character and changes that reading in
 * place, so callers must go on with the changed one.
 */
#include "layout/input/glyph_ocr/glyph_recognition.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/numbers.h"
#include "layout/elements/lookalike_characters.h"
#include "layout/input/glyph_ocr/ambiguous_characters.h"

namespace layout {
namespace {

// Text in a line stands upright: what clearly lies otherwise is more likely a drawing.
bool SpeaksAgainstText(const GlyphReading& turned, float line_confidence) {
  const float sure = turned.confidence, sure_of_turn = turned.orientation_confidence;
  // The less sure the line model is, the less a turn has to be: at 0.5 for the turn and 0.95 for
  // the character, only a line confidence below 0.49 refuses.
  return sure < 0.6f || sure_of_turn > 0.85f || (sure_of_turn > 0.4f && line_confidence < 0.49f) ||
         (sure_of_turn > 0.6f && sure < 0.9f);
}

bool MayFillGap(const GlyphReading& glyph) {
  constexpr float kLeastForLetter = 0.85f, kLeastForDigit = 0.95f;
  return (base::IsAsciiLetter(glyph.character) && glyph.confidence >= kLeastForLetter) ||
         (base::IsAsciiDigit(glyph.character) && glyph.confidence >= kLeastForDigit);
}

}  // namespace

std::optional<GlyphReading> RecognizeGlyphBitmap(const CJXQ_DIBitmap& bitmap, CJXQDF_OCRV2_Module& model) {
  constexpr int kMaxOblong = 3;  // in whole times
  const int shorter = std::min(bitmap.width(), bitmap.height());
  const int longer = std::max(bitmap.width(), bitmap.height());
  if (shorter <= 0 || longer / shorter > kMaxOblong) return std::nullopt;
  if (longer <= model.kLongestSide) return model.Recognize(bitmap);

  const float scale = static_cast<float>(model.kLongestSide) / longer;
  const auto smaller = bitmap.StretchTo(base::ToIntClamped(bitmap.width() * scale),
                                        base::ToIntClamped(bitmap.height() * scale));
  return smaller ? model.Recognize(*smaller) : std::nullopt;
}

bool AcceptSingleGlyphOcr(const CJXQ_DIBitmap& bitmap, LineReading& reading, CJXQDF_OCRV2_Module& model) {
  constexpr float kNeedsNoCheck = 0.95f, kClearlySurer = 0.2f;
  if (reading.text.size() != 1 || reading.confidences.size() != 1) return true;
  char16_t& character = reading.text[0];
  float& confidence = reading.confidences[0];
  if (confidence > kNeedsNoCheck) return true;

  const std::optional<GlyphReading> glyph = RecognizeGlyphBitmap(bitmap, model);
  // Without a second opinion an unsure character is refused, not passed.
  if (!glyph) return false;
  const bool ambiguous = IsOrientationAmbiguous(*glyph);
  const bool upright = glyph->orientation == GlyphOrientation::kUpright;
  if (!ambiguous && !upright && SpeaksAgainstText(*glyph, confidence)) return false;

  if (FirstCharsMatchFolded({&glyph->character, 1}, reading.text)) {
    // Must come before the confidence is raised below, or the glyph model could not be surer by
    // the margin any more.
    if (glyph->confidence > confidence + kClearlySurer) character = glyph->character;
    // A turned or ambiguous shape confirms the character but is no reason to trust it more.
    if (upright && !ambiguous) confidence = std::max(confidence, glyph->confidence);
    return true;
  }
  // Only a gap may take a character that differs from the line model's; any other contradiction
  // refuses the reading.
  const bool is_gap = character == CJXQDF_LineOCR_Module::kUnknown || character == 0;
  if (!is_gap || !MayFillGap(*glyph)) return false;
  character = glyph->character;
  confidence = glyph->confidence;
  return true;
}

bool IsConfidentLineLikeChar(const LineReading& reading) {
  return !reading.text.empty() && reading.confidences.size() == 1 && reading.confidences[0] > 0.5f &&
         IsLineLikeChar(reading.text[0]);
}

}  // namespace layout
