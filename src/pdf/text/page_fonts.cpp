// What editors ask of a text page about fonts and styles.

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/text/glyph_table.h"
#include "pdf/text/text_page.h"
#include "pdf/writing/edited_font_writer.h"

namespace {

bool CanBeRewritten(const CJXQPDF_Font& font) { return !font.AsType3Font() && !font.HasTwoByteCodes(); }

bool HasCode(const PageCharRecord& record) { return record.text_object && record.code != pdf::kNoCharCode; }

}  // namespace

// From the fonts, not from the records: those hold mirrored brackets, hyphen markers and halves of ligatures.
void CJXQPDF_TextPage::CollectFontUnicode(pdf::FontSet& fonts) const {
  if (!page_) return;
  pdf::GlyphTables tables;
  std::map<CJXQPDF_Font*, std::map<uint32_t, char16_t>> readings;
  for (const pdf::PlacedText& text : pdf::CollectTextObjects(*page_)) {
    CJXQPDF_Font& font = *text.object->GetFont();
    if (!CanBeRewritten(font)) continue;
    for (const uint32_t code : text.object->GetCharCodes())
      readings[&font][code] = tables.Of(font)[code].text[0];
  }
  // Only now: what a font learns changes its answers.
  for (const auto& [font, units] : readings) {
    fonts.insert(font);
    for (const auto& [code, unit] : units) font->AddUnicodeForCode(code, unit);
  }
}

void CJXQPDF_TextPage::ApplyFontUnicode(const pdf::FontSet& fonts) {
  for (CJXQPDF_Font* font : fonts) {
    if (CanBeRewritten(*font) && font->GetDocument()) FinalizeEditedFont(*font);
  }
}

void CJXQPDF_TextPage::RefreshFontUnicode() const {
  pdf::FontSet fonts;
  CollectFontUnicode(fonts);
  ApplyFontUnicode(fonts);
}

pdf::GlyphUsage CJXQPDF_TextPage::CollectGlyphUsage(int start, int count) const {
  pdf::GlyphUsage usage;
  const pdf::CharRange range = WidenedToGlyphs(start, count);
  for (const PageCharRecord& record : std::span(chars_.records).subspan(range.start, range.count)) {
    if (!HasCode(record)) continue;
    usage.glyphs.push_back({record.unicode, record.code, record.text_object->GetFont()});
    usage.placements.try_emplace(record.text_object->GetFont());
  }
  for (const PageCharRecord& record : chars_.records) {
    if (!HasCode(record)) continue;
    const auto font = usage.placements.find(record.text_object->GetFont());
    if (font != usage.placements.end()) font->second.emplace(record.code, record.matrix);
  }
  return usage;
}

std::vector<pdf::FontAndColor> CJXQPDF_TextPage::GetTextStyles() const {
  std::vector<pdf::FontAndColor> styles;
  if (!page_) return styles;
  for (const pdf::PlacedText& text : pdf::CollectTextObjects(*page_)) {
    const CJXQPDF_ColorState& colors = text.object->color_state;
    const pdf::Rgb8 color = colors.IsNull() ? pdf::Rgb8{} : colors->fill_color.GetRGB().value_or(pdf::Rgb8{});
    styles.push_back({.font_size = text.object->GetFontSize(),
                      .family_name = text.object->GetFont()->GetFace().GetFamilyName(),
                      .red = color.red,
                      .green = color.green,
                      .blue = color.blue});
  }
  return styles;
}
