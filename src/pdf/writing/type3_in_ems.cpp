#include "pdf/writing/type3_in_ems.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
#include "pdf/font/fonts/type3_font.h"
#include "pdf/page/cache/document_resource_cache.h"

namespace {

constexpr float kPerEm = pdf::kGlyphUnitsPerEm;

// What the page has told of the font's height.
void TakeExtent(const CJXQPDF_Font& source, float size, CJXQPDF_Font& font) {
  const auto scaled = [size](int metric) {
    return pdf::ClampMetric(base::RoundToInt(static_cast<float>(metric) / size));
  };
  const auto [bottom, top] = std::minmax({scaled(source.GetDescent()), scaled(source.GetAscent())});
  font.WidenAscentAndDescent({.top = top, .bottom = bottom});
}

}  // namespace

pdf::FontInEms pdf::MeasureInEms(CJXQPDF_Document& document, const std::shared_ptr<CJXQPDF_Font>& font) {
  CJXQPDF_Type3Font* const source = font ? font->AsType3Font() : nullptr;
  if (!source || !source->GetFontDict()) return {font};
  const CJXQ_Matrix& matrix = source->GetFontMatrix();
  const float em = source->GetEmSize();
  if (em == 1 || matrix.a <= 0 || matrix.d == 0 || matrix.b != 0 || matrix.c != 0) return {font};

  // What is a whole number of pixels wide shall be a whole number of thousandths. The size is rounded up: a
  // letter that begins right at the edge of a pixel does not fall back onto the one before.
  constexpr float kRoundingUp = 1 + 3e-7f;
  const float width = std::abs(em);
  const float scale = width < kPerEm ? std::round(kPerEm / width) / kPerEm : 1 / width;
  const float size = std::copysign(width == 1 ? 1 : kRoundingUp / scale, em);
  std::unique_ptr<CJXQPDF_Dictionary> entries = source->GetFontDict()->CloneDict();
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
