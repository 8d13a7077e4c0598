/*
 * Turns a text into one caption line: a font, the character codes in that font, and their extent.
 * SetCaption looks for a font under the host's family first and under the usual one after that,
 * then encodes the text and measures the result. If the annotation has no document of its own, the
 * fonts go into a side document kept by the page's document, and glyph outlines are gathered too,
 * so that the caption can be drawn without a font resource.
 */
#include "pdf/annot/appearance/caption.h"

#include "base/utf8.h"
#include "pdf/annot/annotation.h"
#include "pdf/core/objects/document.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/character_sets.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/page.h"
#include "services/engine_context.h"

namespace {

constexpr std::u16string_view kUsualFontName = u"SimSun";

// Where the fonts of outlined captions live. It is never saved.
struct OutlinedFonts {
  CJXQPDF_Document document;
};

// A font that is already present is preferred; only then is one asked for by name and character
// set. A negative index means that none was found.
int FindCaptionFont(CPWL_FontMap& fonts, std::u16string_view name, std::u16string_view text) {
  const int present = fonts.GetDocumentFontIndex(name, text);
  if (present >= 0) return present;
  return fonts.GetTextFontIndex(text, fonts.FontIndexForName(name, pdf::CharsetOfText(text).charset));
}

CJXQ_PathData OutlinesOf(const CJXQPDF_Font& font, std::string_view codes, float font_size) {
  CJXQ_PathData outlines;
  float x = 0;
  for (size_t i = 0; i < codes.size();) {
    const uint32_t code = font.ReadNextCharCode(codes, i);
    const pdf::FontGlyph glyph = font.GlyphForCharCode(code);
    const auto outline = glyph.face && glyph.index >= 0 ? glyph.face->LoadGlyphPath(glyph.index, 0) : nullptr;
    const CJXQ_Matrix place{font_size, 0, 0, font_size, x, 0};
    if (outline) outlines.Append(*outline, &place);
    // The pen moves on even where there was no outline, so a space keeps its width.
    x += static_cast<float>(font.GetCharAdvance(code)) * font_size / pdf::kGlyphUnitsPerEm;
  }
  return outlines;
}

}  // namespace

std::u16string GetDefaultAnnotFontName() {
  const CJXQ_EngineContext* const context = GetThreadEngineContext();
  const bool has_wish = context && !context->GetOptionRecord().name.empty();
  return has_wish ? context->GetOptionRecord().name : std::u16string(kUsualFontName);
}

namespace pdf {

std::optional<Caption> SetCaption(const CJXQPDF_Annot& annot, std::u16string_view text, float font_size) {
  CJXQPDF_Document* const document = annot.GetPage() ? annot.GetPage()->GetDocument() : nullptr;
  if (!document) return std::nullopt;
  const std::scoped_lock lock(document->GetMutex());
  const bool may_add_fonts = annot.GetDocument() != nullptr;
  CPWL_FontMap fonts(may_add_fonts ? *document : document->GetService<OutlinedFonts>().document);
  int index = FindCaptionFont(fonts, GetDefaultAnnotFontName(), text);
  if (index < 0) index = FindCaptionFont(fonts, kUsualFontName, text);
  if (index < 0) return std::nullopt;

  Caption caption;
  caption.font = fonts.GetFontByIndex(index);
  for (size_t i = 0; i < text.size();) {
    const uint32_t code = fonts.GetCharCodeInFont(index, base::NextCodePoint(text, i));
    if (code != kNoCharCode) caption.font->AppendChar(caption.codes, code);
  }
  if (caption.codes.empty()) return std::nullopt;
  // Characters without a code were dropped above, so the codes are measured and not the text.
  caption.size = TextExtent(caption.codes, *caption.font, font_size);
  if (!may_add_fonts) caption.outlines = OutlinesOf(*caption.font, caption.codes, font_size);
  return caption;
}

}  // namespace pdf
