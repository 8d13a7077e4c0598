/*
 * Splits a text wherever a wide gap between two of its glyphs holds a glyph of another text on the
 * same baseline. The glyphs of all upright texts are first brought into common, turned coordinates
 * and sorted by height, so that each gap is checked only against a narrow strip of them. Positions
 * are taken before the first cut.
 */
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
#include "pdf/text/upright_turn.h"

namespace pdf {

namespace {

struct Glyph {
  const CJXQPDF_TextObject* text;
  uint32_t code;
  CJXQ_PointF origin;
};

}  // namespace

void CutInterleavedTexts(CJXQPDF_PageObjects& objects) {
  constexpr float kLeastGap = 0.15f, kSameLine = 0.1f, kOverhang = 0.15f;  // in font sizes
  std::vector<CJXQPDF_TextObject*> texts;
  std::vector<PlacedText> placed;
  for (const auto& object : objects.GetObjects()) {
    CJXQPDF_TextObject* const text = object->AsText();
    if (!text || !text->GetFont()) continue;
    texts.push_back(text);
    placed.push_back({text, {}});
  }
  const CJXQ_Matrix turn = FindTurnToUpright(placed);
  // From here on the code relies on lines that run along x: it takes the size from matrix.d and
  // compares baselines by y.
  std::erase_if(texts, [&](const CJXQPDF_TextObject* text) { return !IsUpright({text, turn}); });

  std::vector<Glyph> glyphs;
  for (const CJXQPDF_TextObject* const text : texts) {
    const CJXQ_Matrix matrix = text->GetTextMatrix() * turn;
    for (const TextItem& item : text->GetItems()) {
      if (!item.IsKerning()) glyphs.push_back({text, item.code, matrix.Transform({item.position, 0})});
    }
  }
  const auto height_of = [](const Glyph& glyph) { return glyph.origin.y; };
  std::ranges::sort(glyphs, {}, height_of);

  for (CJXQPDF_TextObject* const text : texts) {
    const CJXQ_Matrix matrix = text->GetTextMatrix() * turn;
    const float size = std::abs(text->GetFontSize() * matrix.d);
    const auto is_filled = [&](float from, float to) {
      const CJXQ_PointF start = matrix.Transform({from, 0}), end = matrix.Transform({to, 0});
      auto glyph = std::ranges::lower_bound(glyphs, start.y - kSameLine * size, {}, height_of);
      for (; glyph != glyphs.end() && glyph->origin.y < start.y + kSameLine * size; ++glyph) {
        // At size 10 and a gap from 100 to 130, a glyph that starts at 99 counts (100.5), one at
        // 129 does not (130.5).
        const float x = glyph->origin.x + kOverhang * size;
        if (glyph->text != text && start.x <= x && x < end.x &&
            glyph->text->GetFont()->UnicodeFromCharCode(glyph->code) != u" ")
          return true;
      }
      return false;
    };
    std::vector<int> cuts;
    // Nothing precedes the first glyph, and no position minus infinity exceeds the least gap.
    float end = INFINITY;
    const std::span<const TextItem> items = text->GetItems();
    for (int i = 0; i < std::ssize(items); ++i) {
      // Leaves end at the last glyph, so that space made by kerning is part of the gap.
      if (items[i].IsKerning()) continue;
      if (items[i].position - end > kLeastGap * text->GetFontSize() && is_filled(end, items[i].position))
        cuts.push_back(i);
      end = items[i].position + text->GetCharAdvance(items[i].code);
    }
    // Comes after the loop, as items and the indexes in cuts refer to the uncut text.
    CutText(objects, *text, std::move(cuts));
  }
}

}  // namespace pdf
