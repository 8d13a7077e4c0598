/*
 * Draws single glyphs of a page's fonts into pictures of 36 by 36 pixels and has the glyph model
 * read them. A font's texts must be registered first: they leave its codes and mirroring in a
 * record, without which nothing is drawn. Recognize asks the cache, then RenderGlyph, which
 * measures the box, spends budget, picks a scale and places the glyph. The scale stays in the
 * font's record and moves with each drawing, so the order of drawings influences the sizes.
 */
#include "layout/input/glyph_ocr/glyph_images.h"

#include <cmath>

#include "layout/elements/ink/element_rendering.h"
#include "layout/elements/lookalike_characters.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/input/glyph_ocr/glyph_recognition.h"
#include "layout/input/glyph_ocr/ocr_pictures.h"
#include "layout/input/glyph_ocr/ocr_result_cache.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

using Holder = CJXQDFLR_OCR_MissingUnicodeDataHolder;

constexpr float kEmsPerGlyphUnit = 0.001f;
constexpr float kGlyphPixels = 24;  // the longer side of a usual glyph
constexpr float kOffCentre = 4;     // pixels to the right and upwards
constexpr int kWorkPerGlyph = 200;

// The pixels per em at which a box is as large as a usual glyph.
float ScaleToFit(float ems) { return kGlyphPixels / ems; }

// The axes on which a font's glyphs lie on the wrong side of their origin.
Mirroring DesignMirroring(const CJXQPDF_Font& font, const CJXQDFLR_Rect& glyph_box) {
  // Type 3 glyphs are judged one by one and on each axis by itself, other fonts by the box stated
  // for all glyphs. There x counts only along with y: a top of -900 outweighs a bottom of 200, and
  // only then are left and right compared.
  const auto outweighs = [](float edge, float other) { return std::fabs(edge) > std::fabs(other); };
  if (font.GetKind() == FontKind::kType3) {
    return {.x = glyph_box.left < 0 && outweighs(glyph_box.left, glyph_box.right),
            .y = glyph_box.bottom < 0 && outweighs(glyph_box.bottom, glyph_box.top)};
  }
  const pdf::GlyphBox& box = font.GetFontBBox();
  const bool hangs = box.top < 0 && outweighs(box.top, box.bottom);
  return {.x = hangs && outweighs(box.left, box.right), .y = hangs};
}

// A page that mirrors one axis mostly has y running downwards. Its glyphs need the mirror only if they were
// designed for it.
Mirroring MirroringToDraw(Mirroring on_page, Mirroring by_design) {
  if (on_page.x == on_page.y) return on_page;
  return {on_page.x && by_design.x, on_page.y && by_design.y};
}

bool IsPlain(const GlyphPose& pose) {
  return !pose.mirror_x && !pose.mirror_y && std::fabs(pose.radians) <= kEpsilon;
}

}  // namespace

// The eigenvalues are half of trace plus root and of trace minus root. For 1 0 0 -1 these are 1
// and -1, so one axis is reversed; for -1 0 0 -1 both are -1.
Mirroring GetMatrixMirrorSigns(const CJXQ_Matrix& m) {
  // By the signs of the eigenvalues; a turn has no real ones.
  const float trace = m.a + m.d;
  const float discriminant = trace * trace - 4 * (m.a * m.d - m.b * m.c);
  // The tolerance lets a discriminant that rounding has put just below zero count as zero; the
  // fabs then keeps the root real.
  if (discriminant + kEpsilon < 0) return {};
  const float root = std::sqrt(std::fabs(discriminant));
  if (trace + root < 0) return {.x = true, .y = true};
  if (!(trace - root < 0)) return {};

  if (m.a == 0 && m.b == 0) return {.y = true};
  // (c, d) is where the y axis goes. If it lies flat and points right, y counts as reversed, as in
  // the swap of axes 0 1 1 0.
  const bool points_down = m.d < 0 || (m.d == 0 && m.c > 0);
  return {.x = !points_down, .y = points_down};
}

CJXQDFLR_Rect StatedFontBox(const CJXQPDF_Font& font) {
  const pdf::GlyphBox& box = font.GetFontBBox();
  const auto [bottom, top] = std::minmax(box.bottom, box.top);
  return CJXQDFLR_Rect::FromCorners(box.left, bottom, box.right, top);
}

Holder::CJXQDFLR_OCR_MissingUnicodeDataHolder(CJXQDFLR_RecognizeContext& context)
    : context_(context), fonts_(FontUtilsOf(context)) {}

void Holder::RegisterGlyphs(const CJXQPDF_TextObject& text, const CJXQ_Matrix& matrix) {
  CJXQDFLR_OcrFontRecord& record = records_[text.GetFont()];
  // The record shares ownership of the font, so the pointer used as key stays valid. Only the
  // first text sets the mirroring; later ones just add codes.
  if (!record.font) record = {text.text_state->font, GetMatrixMirrorSigns(matrix)};
  for (const pdf::TextItem& item : text.GetItems()) {
    if (!item.IsKerning()) record.codes.insert(static_cast<int>(item.code));
  }
}

CJXQDFLR_Rect Holder::GetGlyphBox(const CJXQPDF_Font& font, int code) {
  CJXQ_Matrix to_ems;
  if (font.IsVerticalCIDFont()) {
    const CJXQPDF_CIDFont& cid_font = *font.AsCIDFont();
    // The origin is in glyph units, so the shift must come before the scaling.
    const pdf::VerticalOrigin origin = cid_font.GetVertOrigin(cid_font.CIDFromCharCode(code));
    to_ems.Translate(-static_cast<float>(origin.x), -static_cast<float>(origin.y));
  }
  to_ems.Scale(kEmsPerGlyphUnit, kEmsPerGlyphUnit);
  return fonts_.GetCharBBox(&font, code).Transformed(to_ems);
}

// By the glyphs on the page; the fewer they are, the more the font's box counts, unless it is far too large.
float Holder::GetInitialScale(const CJXQDFLR_OcrFontRecord& record) {
  constexpr int kEnoughGlyphs = 6;
  constexpr float kWithoutAnyBox = 30;

  float sum = 0;
  int count = 0;
  for (const int code : record.codes) {
    const CJXQDFLR_Rect box = GetGlyphBox(*record.font, code);
    if (!box.HasArea()) continue;
    sum += ScaleToFit(box.LongSide());
    ++count;
  }
  const float by_glyphs = count > 0 ? sum / count : 0;
  if (count >= kEnoughGlyphs && by_glyphs > kEpsilon) return by_glyphs;

  const CJXQDFLR_Rect font_box = StatedFontBox(*record.font);
  if (!font_box.HasArea()) return kWithoutAnyBox;
  const float by_font = ScaleToFit(font_box.LongSide() * kEmsPerGlyphUnit);
  // With 30 by the glyphs, a font box 100 ems long gives 0.24, and 30 > 18 leads to 24. One of 30
  // ems gives 0.8 and leads to 18.6 in the second case.
  if (by_glyphs > 75 * by_font && by_font < 0.5f) return 0.8f * by_glyphs;
  if (by_glyphs > 6 * by_font && by_font < 1) return 0.62f * by_glyphs;
  // Three glyphs weigh half: 20 by the font and 30 by the glyphs give 25.
  return std::lerp(by_font, by_glyphs, static_cast<float>(count) / kEnoughGlyphs);
}

// The font's scale, or less where the glyph would not fit.
float Holder::NextScale(CJXQDFLR_OcrFontRecord& record, const CJXQDFLR_Rect& glyph_box) {
  constexpr float kWeightOfGlyph = 0.15f;
  const float of_font = record.scale ? *record.scale : GetInitialScale(record);
  const float fitting = ScaleToFit(glyph_box.LongSide());
  // With 30 for the font, a glyph of 1.2 ems is drawn at 20, and 28.5 is kept. One of 0.6 ems
  // would fit at 40 but is drawn at 30, and 31.5 is kept.
  record.scale = std::lerp(of_font, fitting, kWeightOfGlyph);
  return std::min(of_font, fitting);
}

std::optional<CJXQ_DIBitmap> Holder::RenderGlyph(const CJXQPDF_Font& font, int code, const GlyphPose& pose) {
  const auto found = records_.find(&font);
  if (found == records_.end()) return std::nullopt;
  CJXQDFLR_OcrFontRecord& record = found->second;
  const CJXQDFLR_Rect box = GetGlyphBox(font, code);
  // Blanks are turned away before budget is spent, and a refused glyph leaves the font's scale as
  // it was.
  if (!box.HasArea() || !context_.budget.Spend(kWorkPerGlyph)) return std::nullopt;

  const float scale = NextScale(record, box);
  const Mirroring mirror = MirroringToDraw(record.on_page, DesignMirroring(font, box));
  CJXQ_Matrix matrix;
  // A mirror of the pose and one of the page cancel each other on the same axis.
  matrix.Scale(mirror.x != pose.mirror_x ? -scale : scale, mirror.y != pose.mirror_y ? -scale : scale);
  matrix.Rotate(pose.radians);
  const CJXQDFLR_Point centre = box.Transformed(matrix).Center();
  // The centre goes to 18 + 4 = 22, so an upright glyph 24 pixels long reaches from 10 to 34.
  constexpr float kMiddle = kPictureSide / 2 + kOffCentre;
  matrix.Translate(kMiddle - centre.x, kMiddle - centre.y);

  CJXQPDF_TextObject glyph;
  glyph.text_state.SetFont(record.font);
  const uint32_t codes[] = {static_cast<uint32_t>(code)};
  glyph.SetCharCodes(codes);
  const std::optional<ElementPicture> picture =
      RenderPageObjectToBitmap(context_.page, glyph, matrix, {0, kPictureSide, 0, kPictureSide}, 1);
  return picture ? ConvertSourceToBitmap(picture->bitmap) : std::nullopt;
}

std::optional<GlyphReading> Holder::Recognize(const CJXQPDF_Font& font, int code, const GlyphPose& pose) {
  constexpr float kLeastConfidenceToKeep = 0.5f;
  const ModelModules& models = ModelsOf(context_);
  if (!models.glyph_ocr) return std::nullopt;

  // The cache's key is font and code without the pose, so a mirrored or turned glyph must be
  // neither looked up nor stored.
  CJXQDFLR_OcrResultCache* const cache = IsPlain(pose) ? models.glyph_readings : nullptr;
  const uint32_t font_key = cache ? fonts_.GetFontKey(&font) : 0;
  if (const GlyphReading* kept = cache ? cache->Find(font_key, code) : nullptr) return *kept;

  const std::optional<CJXQ_DIBitmap> picture = RenderGlyph(font, code, pose);
  const auto reading = picture ? RecognizeGlyphBitmap(*picture, *models.glyph_ocr) : std::nullopt;
  // A weak reading is returned but not kept, so the next request reads the glyph anew.
  if (cache && reading && reading->confidence >= kLeastConfidenceToKeep)
    cache->Insert(font_key, code, *reading);
  return reading;
}

bool Holder::LookAlike(char16_t a, char16_t b) const { return CharsMatchFolded(a, b); }

Holder& GetOrCreateMissingUnicodeDataHolder(CJXQDFLR_RecognizeContext& context) {
  std::unique_ptr<GlyphImager>& imager = FontUtilsOf(context).glyph_imager;
  // The cast gives null for an empty slot as well as for another kind of imager. Replacing an
  // imager destroys it, and references to it end there.
  if (!dynamic_cast<Holder*>(imager.get())) imager = std::make_unique<Holder>(context);
  return static_cast<Holder&>(*imager);
}

}  // namespace layout
