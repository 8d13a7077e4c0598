/*
 * Makes changed copies of Type 3 fonts. Both public functions clone the font's dictionary, edit
 * the clone, add it to the document and load a new font from it. One adds a glyph under a free
 * code, along with its name, width and Unicode text; the other rescales the font matrix and
 * returns the text size that makes up for it. Both finish by taking over the source's ascent and
 * descent, divided by that size.
 */
#include "pdf/writing/type3_in_ems.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <string>

#include "base/numbers.h"
#include "graphics/raster/path_data.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
#include "pdf/font/cmaps/tounicode_map.h"
#include "pdf/font/fonts/glyph_names.h"
#include "pdf/font/fonts/type3_font.h"
#include "pdf/page/cache/document_resource_cache.h"
#include "pdf/writing/content_text.h"
#include "pdf/writing/font_dictionaries.h"

namespace {

constexpr float kPerEm = pdf::kGlyphUnitsPerEm;

// What the page has told of the font's height.
void TakeExtent(const CJXQPDF_Font& source, float size, CJXQPDF_Font& font) {
  const auto scaled = [size](int metric) {
    return pdf::ClampMetric(base::RoundToInt(static_cast<float>(metric) / size));
  };
  // A negative size turns the order round: descent -800 and ascent 200 at size -2 become 400 and
  // -100, so the smaller one has to be picked as the bottom.
  const auto [bottom, top] = std::minmax({scaled(source.GetDescent()), scaled(source.GetAscent())});
  font.WidenAscentAndDescent({.top = top, .bottom = bottom});
}

// One that shows nothing and means nothing so far; 0 if there is none.
uint32_t FreeCode(const CJXQPDF_Type3Font& font, char16_t letter) {
  const CJXQPDF_ToUnicodeMap* const texts = font.GetToUnicodeMap();
  const auto is_free = [&](uint32_t code) {
    return code > ' ' && code < pdf::kByteCodeCount && !font.LoadGlyph(code) &&
           !(texts && !texts->Lookup(code).empty());
  };
  // The letter's own code is preferred if it is a free single byte.
  if (is_free(letter)) return letter;
  // Otherwise codes are tried from the highest down. Nothing up to the space counts as free, so in
  // a full font the loop runs down to 0.
  uint32_t code = pdf::kByteCodeCount - 1;
  while (code > 0 && !is_free(code)) --code;
  return code;
}

void SetWidth(CJXQPDF_Dictionary& font, int code, float width) {
  const CJXQPDF_Array* const widths = font.GetArrayFor("Widths");
  if (!widths) return;  // the glyphs tell theirs
  const int first = font.GetIntegerFor("FirstChar");
  // The array grows to reach `code` on either side. With FirstChar 65 and code 63, the new array
  // starts at 63: that gets `width`, 64 gets 0, and the old widths follow from 65.
  const int new_first = std::min(first, code);
  const int last = std::max(first + static_cast<int>(widths->size()) - 1, code);
  auto all = NewPdfArray();
  for (int i = new_first; i <= last; ++i)
    all->AddNumber(i == code ? width : i < first ? 0 : widths->GetNumberAt(i - first));
  // `widths` belongs to the entry replaced here, so it must not be read after this.
  font.SetFor("Widths", std::move(all));
  font.SetIntegerFor("FirstChar", new_first);
  font.SetIntegerFor("LastChar", last);
}

// The font must have an "Encoding", since `old` is used without a check; `WithLetter` makes sure
// of it.
void SetName(CJXQPDF_Dictionary& font, int code, std::string_view name) {
  const CJXQPDF_Object* const old = font.GetDirectObjectFor("Encoding");
  std::unique_ptr<CJXQPDF_Dictionary> encoding =
      old->AsDictionary() ? old->AsDictionary()->CloneDict() : NewPdfDictionary();
  // An encoding given just by name becomes the base of the new dictionary, so the other codes keep
  // their meaning.
  if (old->IsName()) encoding->SetNameFor("BaseEncoding", old->GetConstString());
  const CJXQPDF_Array* const present = encoding->GetArrayFor("Differences");
  CJXQPDF_Array& names = *encoding->SetFor("Differences", present ? present->CloneArray() : NewPdfArray());
  // In "Differences" a number sets the code for the names after it, so this pair at the end
  // concerns `code` alone.
  names.AddInteger(code);
  names.AddName(name);
  font.SetFor("Encoding", std::move(encoding));
}

}  // namespace

std::shared_ptr<CJXQPDF_Font> pdf::WithLetter(CJXQPDF_Document& document, const CJXQPDF_Type3Font& font,
                                              char16_t letter, const CJXQ_Font& face) {
  const int glyph = face.GlyphOfCode(letter);
  const uint32_t code = FreeCode(font, letter);
  const std::optional<CJXQ_Matrix> to_glyph = font.GetFontMatrix().Inverse();
  const CJXQPDF_Dictionary* const old = font.GetFontDict();
  const CJXQPDF_Dictionary* const old_glyphs = old ? old->GetDictFor("CharProcs") : nullptr;
  // All of this is checked before anything is added to the document. A font matrix without an
  // inverse is refused too, as the outline couldn't be brought into glyph space.
  if (glyph <= 0 || code == 0 || !to_glyph || !old_glyphs || !old->GetDirectObjectFor("Encoding") ||
      !face.IsEmbeddingAllowed())
    return nullptr;
  const std::unique_ptr<CJXQ_PathData> outline = face.LoadGlyphPath(glyph, 0);
  if (!outline) return nullptr;
  const float em = font.GetEmSize();
  // Leads from ems to the font's glyph space. With an em size of 1 and a font matrix that scales
  // by 0.01, `from_em.a` is 100, and an advance of 500 thousandths becomes a width of 50. A
  // negative em size flips the outline vertically but leaves the width alone.
  const CJXQ_Matrix from_em = CJXQ_Matrix{std::abs(em), 0, 0, em, 0, 0} * *to_glyph;
  outline->Transform(from_em);
  const CJXQ_FloatRect box = outline->GetBoundingBox();
  const float width = static_cast<float>(face.GetGlyphAdvance(glyph)) / kPerEm * from_em.a;
  ContentText content;
  // With "d1" the glyph is a mere shape that takes the colour of the text. The operator wants the
  // width and the bounding box in glyph space.
  content.Numbers(std::array{width, 0.0f, box.left, box.bottom, box.right, box.top}).Operator("d1");
  content.WritePath(outline->points()).Paint(FillRule::Winding, /*stroke=*/false);

  std::unique_ptr<CJXQPDF_Dictionary> entries = old->CloneDict();
  CJXQPDF_Dictionary& glyphs = *entries->SetFor("CharProcs", old_glyphs->CloneDict());
  std::string name(GlyphNameFromUnicode(letter));
  if (name.empty()) return nullptr;
  while (glyphs.KeyExist(name)) name += ".1";  // a suffix does not count
  const base::ByteSpan bytes = base::AsBytes(content.text());
  glyphs.SetReferenceFor(name, &document,
                         document.AddIndirectObject(NewPdfStream({bytes.begin(), bytes.end()}))->GetObjNum());
  SetName(*entries, static_cast<int>(code), name);
  SetWidth(*entries, static_cast<int>(code), width);
  AppendToUnicode(document, *entries, {{code, {letter}}}, 1);
  // The new font is loaded from this dictionary, so resources that the source has from elsewhere
  // must be written into it.
  if (!entries->KeyExist("Resources") && font.GetResources())
    entries->SetFor("Resources", font.GetResources()->CloneDict());
  std::shared_ptr<CJXQPDF_Font> extended =
      document.GetDocPageData().GetFont(document.AddIndirectObject(std::move(entries)));
  if (!extended) return nullptr;
  extended->EnsureFontBox();
  // The copy keeps the font matrix of the source, so its metrics need no scaling.
  TakeExtent(font, 1, *extended);
  return extended;
}

pdf::FontInEms pdf::MeasureInEms(CJXQPDF_Document& document, const std::shared_ptr<CJXQPDF_Font>& font) {
  CJXQPDF_Type3Font* const source = font ? font->AsType3Font() : nullptr;
  if (!source || !source->GetFontDict()) return {font};
  const CJXQ_Matrix& matrix = source->GetFontMatrix();
  const float em = source->GetEmSize();
  // Only upright matrices can be made up for by a size; rotated, slanted or mirrored ones are left
  // alone, at the default size of 1. A negative `d` is allowed.
  if (em == 1 || matrix.a <= 0 || matrix.d == 0 || matrix.b != 0 || matrix.c != 0) return {font};

  // What is a whole number of pixels wide shall be a whole number of thousandths. The size is rounded up: a
  // letter that begins right at the edge of a pixel does not fall back onto the one before.
  constexpr float kRoundingUp = 1 + 3e-7f;
  const float width = std::abs(em);
  // For an em size of -20, 1000 / 20 gives 50 thousandths for each unit, so the scale is 0.05 and
  // the size just beyond -20. For 30, 33.3 is rounded to 33, and the size becomes about 30.3. From
  // 1000 on the exact inverse is used, as rounding could end at 0.
  const float scale = width < kPerEm ? std::round(kPerEm / width) / kPerEm : 1 / width;
  const float size = std::copysign(width == 1 ? 1 : kRoundingUp / scale, em);
  std::unique_ptr<CJXQPDF_Dictionary> entries = source->GetFontDict()->CloneDict();
  // The vertical scale takes the sign of the em size, and so does the returned size. The two
  // cancel out, and text looks as before.
  entries->SetMatrixFor("FontMatrix", matrix * CJXQ_Matrix{scale, 0, 0, std::copysign(scale, em), 0, 0});
  if (!entries->KeyExist("Resources") && source->GetResources())
    entries->SetFor("Resources", source->GetResources()->CloneDict());
  std::shared_ptr<CJXQPDF_Font> measured =
      document.GetDocPageData().GetFont(document.AddIndirectObject(std::move(entries)));
  if (!measured) return {font};
  measured->EnsureFontBox();
  TakeExtent(*source, size, *measured);
  return {std::move(measured), size};
}
