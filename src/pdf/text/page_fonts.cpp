// What editors ask of a text page about fonts and styles.

#include <algorithm>
#include <span>

#include "base/text/presentation_forms.h"
#include "base/text/unicode_properties.h"
#include "pdf/core/objects/object.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/text/glyph_table.h"
#include "pdf/text/missing_unicode.h"
#include "pdf/text/text_page.h"
#include "pdf/writing/edited_font_writer.h"

namespace {

// Without a text object there is no font to look up, and without a code no glyph, so both passes
// of CollectGlyphUsage skip such records before they follow the pointer.
bool HasCode(const PageCharRecord& record) { return record.text_object && record.code != pdf::kNoCharCode; }

}  // namespace

// From the fonts, not from the records: those hold mirrored brackets, hyphen markers and halves of ligatures.
void CJXQPDF_TextPage::CollectFontUnicode(pdf::FontSet& fonts) const {
  if (!page_) return;
  const std::unique_ptr<pdf::CharacterMapper> mapper = MakeMapper();
  pdf::GlyphTables tables(mapper.get());
  for (const pdf::PlacedText& text : pdf::CollectTextObjects(*page_)) {
    const pdf::SharedFont& font = text.object->text_state->font;
    if (font->AsType3Font() || font->HasTwoByteCodes()) continue;
    // Makes the font's entry even if none of its codes has a known text, so a font can stand in
    // the set with an empty map.
    auto& texts = fonts[font];
    for (const uint32_t code : text.object->GetCharCodes()) {
      std::u16string read = tables.Of(*font)[code].text;
      // Other programs would copy a ligature as one character.
      if (read.size() == 1 && base::IsLatinLigature(read[0])) read = DecomposeUnicodeChar(read[0]);
      // U+FFFD marks a character that could not be read; recording it would pass for a real text.
      if (read != u"\uFFFD") texts.try_emplace(code, read);
    }
  }
}

void CJXQPDF_TextPage::ApplyFontUnicode(const pdf::FontSet& fonts) {
  // In the document's order, so that its new objects do not depend on addresses.
  std::vector<const pdf::FontSet::value_type*> sorted;
  for (const auto& entry : fonts) {
    // The sort below reads the object number from the dictionary, so fonts without one have to be
    // left out first.
    if (entry.first && entry.first->GetFontDict()) sorted.push_back(&entry);
  }
  std::ranges::stable_sort(sorted, {},
                           [](const auto* entry) { return entry->first->GetFontDict()->GetObjNum(); });
  for (const auto* const entry : sorted) CompleteToUnicode(*entry->first, entry->second);
}

void CJXQPDF_TextPage::RefreshFontUnicode() const {
  pdf::FontSet fonts;
  CollectFontUnicode(fonts);
  ApplyFontUnicode(fonts);
}

// Works in two passes. The first lists the glyphs of the range, widened so that it does not cut
// through a glyph, and opens an entry for each font in use. The second goes over the whole page
// and adds, for those fonts only, where their codes stand, also outside the range.
pdf::GlyphUsage CJXQPDF_TextPage::CollectGlyphUsage(int start, int count) const {
  pdf::GlyphUsage usage;
  const pdf::CharRange range = WidenedToGlyphs(start, count);
  for (const PageCharRecord& record : std::span(chars_.records).subspan(range.start, range.count)) {
    if (!HasCode(record)) continue;
    const pdf::SharedFont& font = record.text_object->text_state->font;
    usage.glyphs.push_back({record.unicode, record.code, font});
    usage.placements.try_emplace(font);
  }
  for (const PageCharRecord& record : chars_.records) {
    if (!HasCode(record)) continue;
    const auto font = usage.placements.find(record.text_object->text_state->font);
    if (font != usage.placements.end()) font->second.emplace(record.code, record.matrix);
  }
  return usage;
}

std::vector<pdf::FontAndColor> CJXQPDF_TextPage::GetTextStyles() const {
  std::vector<pdf::FontAndColor> styles;
  if (!page_) return styles;
  for (const pdf::PlacedText& text : pdf::CollectTextObjects(*page_)) {
    const CJXQPDF_ColorState& colors = text.object->color_state;
    // Text without a color state, or with a fill color that has no RGB value, gets the default
    // Rgb8.
    const pdf::Rgb8 color = colors.IsNull() ? pdf::Rgb8{} : colors->fill_color.GetRGB().value_or(pdf::Rgb8{});
    styles.push_back({.font_size = text.object->GetFontSize(),
                      .family_name = text.object->GetFont()->GetFace().GetFamilyName(),
                      .red = color.red,
                      .green = color.green,
                      .blue = color.blue});
  }
  return styles;
}
