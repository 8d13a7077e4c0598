#include "pdf/text/interleaved_texts.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/page_objects.h"
#include "pdf/page/text_object.h"
#include "pdf/text/line_pieces.h"
#include "pdf/text/merge/text_cutting.h"

namespace pdf {

namespace {

struct Glyph {
  const CJXQPDF_TextObject* text;
  CJXQ_PointF origin;
};

}  // namespace

void CutInterleavedTexts(CJXQPDF_PageObjects& objects) {
  constexpr float kLeastGap = 0.15f, kSameLine = 0.1f, kOverhang = 0.15f;  // in font sizes
  std::vector<CJXQPDF_TextObject*> texts;
  std::vector<Glyph> glyphs;
  for (const auto& object : objects.GetObjects()) {
    CJXQPDF_TextObject* const text = object->AsText();
    if (!text || !text->GetFont() || !IsUpright({text, {}})) continue;
    texts.push_back(text);
    for (const TextItem& item : text->GetItems()) {
      if (!item.IsKerning() && text->GetFont()->UnicodeFromCharCode(item.code) != u" ")
        glyphs.push_back({text, text->GetTextMatrix().Transform({item.position, 0})});
    }
  }
  const auto height_of = [](const Glyph& glyph) { return glyph.origin.y; };
  std::ranges::sort(glyphs, {}, height_of);

  for (CJXQPDF_TextObject* const text : texts) {
    const CJXQ_Matrix matrix = text->GetTextMatrix();
    const float size = std::abs(text->GetFontSize() * matrix.d);
    const auto is_filled = [&](float from, float to) {
      const CJXQ_PointF start = matrix.Transform({from, 0}), end = matrix.Transform({to, 0});
      auto glyph = std::ranges::lower_bound(glyphs, start.y - kSameLine * size, {}, height_of);
      for (; glyph != glyphs.end() && glyph->origin.y < start.y + kSameLine * size; ++glyph) {
        const float x = glyph->origin.x + kOverhang * size;
        if (glyph->text != text && start.x <= x && x < end.x) return true;
      }
      return false;
    };
    std::vector<int> cuts;
    float end = INFINITY;
    const std::span<const TextItem> items = text->GetItems();
    for (int i = 0; i < std::ssize(items); ++i) {
      if (items[i].IsKerning()) continue;
      if (items[i].position - end > kLeastGap * text->GetFontSize() && is_filled(end, items[i].position))
        cuts.push_back(i);
      end = items[i].position + text->GetCharAdvance(items[i].code);
    }
    CutText(objects, *text, std::move(cuts));
  }
}

}  // namespace pdf
