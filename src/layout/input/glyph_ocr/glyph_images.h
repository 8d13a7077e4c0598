#pragma once

#include <memory>
#include <optional>
#include <set>
#include <unordered_map>

#include "graphics/bitmap/bitmap.h"
#include "layout/basics/geometry.h"
#include "layout/framework/fonts/glyph_readers.h"
#include "layout/framework/fwd.h"
#include "pdf/page/fwd.h"

namespace layout {

struct Mirroring {
  bool x = false, y = false;

  bool operator==(const Mirroring&) const = default;
};

// Returns which axes a matrix reverses. A half turn reverses both, any other turn none.
Mirroring GetMatrixMirrorSigns(const CJXQ_Matrix& matrix);

// The box that a font states for all its glyphs, unchecked, in glyph units.
CJXQDFLR_Rect StatedFontBox(const CJXQPDF_Font& font);

// Draws the glyphs of a page one by one for the glyph model, black on white. Within a font they keep their
// proportions, so that "o" stays smaller than "O".
class CJXQDFLR_OCR_MissingUnicodeDataHolder final : public GlyphImager {
 public:
  static constexpr int kPictureSide = 36;

  explicit CJXQDFLR_OCR_MissingUnicodeDataHolder(CJXQDFLR_RecognizeContext& context);

  // `matrix` leads from the text's object space to page space. Only fonts that were met so can be drawn.
  void RegisterGlyphs(const CJXQPDF_TextObject& text, const CJXQ_Matrix& matrix);

  // Returns nothing for a blank, and once the page's budget is spent.
  std::optional<CJXQ_DIBitmap> RenderGlyph(const CJXQPDF_Font& font, int code, const GlyphPose& pose);

  std::optional<GlyphReading> Recognize(const CJXQPDF_Font& font, int code, const GlyphPose& pose) override;
  bool LookAlike(char16_t a, char16_t b) const override;

 private:
  struct CJXQDFLR_OcrFontRecord {
    std::shared_ptr<CJXQPDF_Font> font;
    Mirroring on_page;  // of its first text
    std::set<int> codes{};
    std::optional<float> scale{};  // pixels per em; it follows the glyphs that are drawn
  };

  CJXQDFLR_Rect GetGlyphBox(const CJXQPDF_Font& font, int code);  // in ems
  float GetInitialScale(const CJXQDFLR_OcrFontRecord& record);
  float NextScale(CJXQDFLR_OcrFontRecord& record, const CJXQDFLR_Rect& glyph_box);

  CJXQDFLR_RecognizeContext& context_;
  CJXQDFLR_FontUtils& fonts_;
  std::unordered_map<const CJXQPDF_Font*, CJXQDFLR_OcrFontRecord> records_;
};

// The glyph imager of the job's font utilities; it takes the place of any other.
CJXQDFLR_OCR_MissingUnicodeDataHolder& GetOrCreateMissingUnicodeDataHolder(
    CJXQDFLR_RecognizeContext& context);

}  // namespace layout
