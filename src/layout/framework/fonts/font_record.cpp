/*
 * Works out the boxes of a font and its glyphs without taking the font's own statements on trust.
 * The declared font box is kept if its proportions are plausible; otherwise the glyphs of the face
 * are measured and united. A glyph's box is in turn limited by its advance and by that font box,
 * so asking for a glyph can trigger the work for the font, but not the reverse. Results stay in
 * the FontRecord.
 */
#include "layout/framework/fonts/font_record.h"

#include "pdf/font/fonts/type3_font.h"

namespace layout {
namespace {

CJXQDFLR_Rect ToRect(const pdf::GlyphBox& box) {
  // Top and bottom are put in order, as fonts may state them swapped; left and right are taken as
  // they come.
  return {static_cast<float>(box.left), static_cast<float>(box.right),
          static_cast<float>(std::min(box.top, box.bottom)),
          static_cast<float>(std::max(box.top, box.bottom))};
}

// Whether a declared "FontBBox" looks like that of a font, in glyph units.
bool IsCredible(const CJXQDFLR_Rect& box) {
  constexpr float kLeastSide = 50;
  constexpr float kLeastUsualHeight = 450, kGreatestUsualHeight = 1200;
  constexpr float kLeastAscentPerDescent = 1.5f;
  constexpr float kGreatestDescent = 500, kLeastAscent = 350;

  if (box.ShortSide() < kLeastSide) return false;
  // The bottom is negative below the baseline: with -200, the top must exceed 300.
  const bool stands_on_baseline = box.top > -box.bottom * kLeastAscentPerDescent;
  // A box from -400 to 1000 is 1400 high and still passes: 1000 exceeds 600, and 400 is within the
  // greatest descent.
  if (box.Height() > kGreatestUsualHeight) return stands_on_baseline && -box.bottom <= kGreatestDescent;
  if (box.Height() < kLeastUsualHeight) return stands_on_baseline && box.top >= kLeastAscent;
  return true;
}

CJXQDFLR_Rect ChooseFontBox(const CJXQPDF_Font& font) {
  constexpr float kHugeHeight = 2000;
  constexpr float kGreatestHeightPerDeclared = 8;
  constexpr float kLeastSide = 50;

  const CJXQDFLR_Rect declared = ToRect(font.GetFontBBox());
  if (IsCredible(declared)) return declared;

  // Without a face there is nothing to measure and the declared box stands in.
  CJXQDFLR_Rect box = GetGlyphUnionBox(font).value_or(declared);
  // Without a character map, that is only what the face claims.
  if (!font.GetFace().GetSelectedCharmap() && box.Height() > kHugeHeight &&
      box.Height() > kGreatestHeightPerDeclared * declared.Height()) {
    box = declared;
  }
  if (box.HasArea()) return box;
  // Reached when the chosen box has no area, for instance because no glyph has ink. A doubtful
  // declared box is then better than none, unless it is a mere sliver.
  return declared.ShortSide() < kLeastSide ? CJXQDFLR_Rect{0, 0, 0, 0} : declared;
}

// Many Type 3 fonts declare the whole em for every glyph.
CJXQDFLR_Rect CorrectType3Box(const CJXQPDF_Type3Font& font, int code, const CJXQDFLR_Rect& declared) {
  constexpr float kNearlyAnEm = 960;
  if (declared.LongSide() < kNearlyAnEm) return declared;
  const std::optional<CJXQ_FloatRect> ink = font.MeasureGlyphInkBox(code);
  return ink ? CJXQDFLR_Rect{ink->left, ink->right, ink->bottom, ink->top} : declared;
}

}  // namespace

FontRecord::FontRecord(const CJXQPDF_Font& font)
    : font(font), name(NormalizeFamilyName(font.GetBaseFont())), family_class(FamilyClass::Of(name.family)) {}

const CJXQDFLR_Rect& FontRecord::GetFontBox() {
  if (!font_box_) font_box_ = ChooseFontBox(font);
  return *font_box_;
}

FontRecord::Glyph& FontRecord::FindOrAddGlyph(int code) {
  // References into an unordered_map survive its growth, which lets GetGlyph keep pointers to
  // entries.
  Glyph& glyph = glyphs_[code];
  // A new entry starts with code 0, and GetGlyph recognises its recent entries by this field.
  glyph.code = code;
  return glyph;
}

CJXQDFLR_Rect FontRecord::CorrectGlyphBox(int code) {
  CJXQDFLR_Rect box = GetRawCharBBox(font, code);
  if (const CJXQPDF_Type3Font* type3 = font.AsType3Font()) return CorrectType3Box(*type3, code, box);
  if (font.GetKind() == FontKind::kCID) return box;

  const float advance = static_cast<float>(font.GetCharAdvance(code));
  // For an advance of 500 the limit is 850, so a box 900 wide is cut to 500; for 1000 it is 1460.
  if (advance > kSmallGlyphExtent && box.Width() > PlausibleLimit(advance)) box.right = box.left + advance;
  const CJXQDFLR_Rect& font_box = GetFontBox();
  // Both edges are replaced together, as nothing tells which one is wrong.
  if (font_box.Height() > kSmallGlyphExtent && box.Height() > PlausibleLimit(font_box.Height())) {
    box.bottom = font_box.bottom;
    box.top = font_box.top;
  }
  return box;
}

CJXQDFLR_Rect GetRawCharBBox(const CJXQPDF_Font& font, int code) { return ToRect(font.GetCharBox(code)); }

std::optional<CJXQDFLR_Rect> GetGlyphUnionBox(const CJXQPDF_Font& font) {
  // A face with more is no subset: its own box is right, and measuring it would cost more than the page.
  constexpr size_t kMaxGlyphsToMeasure = 2000;

  const CJXQ_Font& face = font.GetFace();
  if (!face.HasFace()) return std::nullopt;
  // Asking for one more than the limit tells a face with exactly 2000 glyphs from a larger one.
  const std::vector<int> glyphs = face.GetMappedGlyphs(kMaxGlyphsToMeasure + 1);
  if (glyphs.empty() || glyphs.size() > kMaxGlyphsToMeasure) return ToRect(*face.GetBBox());

  CJXQDFLR_Rect all;
  for (const int glyph : glyphs) {
    const CJXQDFLR_Rect box = ToRect(face.GetGlyphBBox(glyph));
    // Blank glyphs are left out, or their empty boxes could stretch the union.
    if (box.HasArea()) all.Union(box);
  }
  return all.IsNull() ? CJXQDFLR_Rect{0, 0, 0, 0} : all;
}

}  // namespace layout
