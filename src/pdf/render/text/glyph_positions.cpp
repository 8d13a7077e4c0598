/*
 * Turns the character codes of a run into glyphs, each with its face and its origin, and can
 * append their outlines to a path. Load skips kerning items and codes without a glyph, so there
 * may be fewer glyphs than items. For CID fonts it goes on to PlaceCidGlyph, which hangs glyphs of
 * vertical text from their vertical origin and may turn those that are not vertical forms already.
 */
#include "pdf/render/text/glyph_positions.h"

#include "pdf/font/fonts/cid_font.h"

namespace {

// In vertical writing a position counts downwards, and the glyph hangs from a point above its middle.
CJXQ_PointF VerticalOrigin(const CJXQPDF_CIDFont& font, uint16_t cid, float position, float font_size) {
  // At font size 10, a hook half an em across and 0.88 em up turns position -20 into the origin
  // (-5, -28.8).
  const pdf::VerticalOrigin hook = font.GetVertOrigin(cid);
  const float unit = font_size / pdf::kGlyphUnitsPerEm;
  return {-unit * hook.x, position - unit * hook.y};
}

void PlaceCidGlyph(pdf::PositionedGlyph& glyph, const CJXQPDF_CIDFont& font, uint32_t code,
                   bool is_vertical_form, const pdf::GlyphRun& run) {
  const bool vertical = font.IsVerticalWriting() && !run.no_vertical_shift;
  if (!vertical && font.IsEmbedded()) return;
  const uint16_t cid = font.CIDFromCharCode(code);
  // Here origin.x still holds the place along the line, which becomes y. This has to come before
  // the offset of the turn is added below, or that would be lost.
  if (vertical) glyph.origin = VerticalOrigin(font, cid, glyph.origin.x, run.font_size);
  if (is_vertical_form) return;
  if (const std::optional<CJXQ_Matrix> turn = font.FindJapan1VerticalTransform(cid)) {
    glyph.adjust = CJXQ_Matrix{turn->a, turn->b, turn->c, turn->d};
    glyph.origin = glyph.origin + CJXQ_PointF{turn->e, turn->f} * run.font_size;
  }
}

}  // namespace

pdf::GlyphRun pdf::GlyphRun::Of(const CJXQPDF_TextObject& text) {
  // The run refers to the font and the items instead of copying them, so they must outlive it.
  GlyphRun run{.font = *text.GetFont(), .font_size = text.GetFontSize(), .items = text.GetItems()};
  if (text.HasItemOffsets()) {
    for (int i = 0; i < text.CountItems(); ++i) run.offsets.push_back(text.GetItemAdjustment(i).offset);
  }
  return run;
}

void CJXQPDF_GlyphPositions::Load(const pdf::GlyphRun& run) {
  const CJXQPDF_CIDFont* cid_font = run.font.AsCIDFont();
  const bool fits_widths = !cid_font && !run.font.IsEmbedded() && !run.font.IsExactFace();
  glyphs_.clear();
  glyphs_.reserve(run.items.size());
  for (size_t i = 0; i < run.items.size(); ++i) {
    const pdf::TextItem& item = run.items[i];
    if (item.IsKerning()) continue;
    const pdf::FontGlyph found = run.font.GlyphForCharCode(item.code);
    if (found.index == pdf::kNoGlyph) continue;

    pdf::PositionedGlyph& glyph = glyphs_.emplace_back();
    glyph.face = found.face;
    glyph.index = found.index;
    // A substitute's own advances may differ from the font's, so its outline gets fitted to this
    // width later.
    if (fits_widths) glyph.width = run.font.GetCharAdvance(item.code);
    glyph.origin.x = item.position;
    // Offsets go by item, not by glyph: after a skipped kerning item the two counts differ.
    if (i < run.offsets.size()) glyph.origin = glyph.origin + run.offsets[i];
    if (cid_font) PlaceCidGlyph(glyph, *cid_font, item.code, found.is_vertical_form, run);
  }
}

void CJXQPDF_GlyphPositions::AppendOutlines(CJXQ_PathData& path, float font_size,
                                            const CJXQ_Matrix& text_matrix) const {
  for (const pdf::PositionedGlyph& glyph : glyphs_) {
    const CJXQ_Matrix matrix = glyph.Placement(font_size) * text_matrix;
    if (const auto outline = glyph.Outline()) path.Append(*outline, &matrix);
  }
}
