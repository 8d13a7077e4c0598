#include "pdf/annot/appearance/caption.h"

#include "base/utf8.h"
#include "pdf/annot/annotation.h"
#include "pdf/core/objects/document.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/added_fonts.h"
#include "pdf/form/fonts/character_sets.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/page.h"
#include "services/engine_context.h"

namespace {

constexpr std::u16string_view kUsualFontName = u"SimSun";

struct UnstoredFonts {
  CJXQPDF_Document document;
};

int FindCaptionFont(CPWL_FontMap& fonts, std::u16string_view name, std::u16string_view text) {
  const int present = fonts.GetDocumentFontIndex(name, text);
  if (present >= 0) return present;
  return fonts.GetTextFontIndex(text, fonts.FontIndexForName(name, pdf::CharsetOfText(text).charset));
}

}  // namespace

std::u16string GetDefaultAnnotFontName() {
  const CJXQ_EngineContext* const context = GetThreadEngineContext();
  const bool has_wish = context && !context->GetOptionRecord().name.empty();
  return has_wish ? context->GetOptionRecord().name : std::u16string(kUsualFontName);
}

namespace pdf {

std::optional<Caption> SetCaption(const CJXQPDF_Annot& annot, std::u16string_view text, float font_size) {
  CJXQPDF_Document* const read_only = annot.GetPage() ? annot.GetPage()->GetDocument() : nullptr;
  if (!read_only) return std::nullopt;
  CJXQPDF_Document& owner = annot.GetDocument() ? *annot.GetDocument() : UnstoredFontsOf(*read_only);
  CPWL_FontMap fonts(owner);
  int index = FindCaptionFont(fonts, GetDefaultAnnotFontName(), text);
  if (index < 0) index = FindCaptionFont(fonts, kUsualFontName, text);
  if (index < 0) return std::nullopt;

  Caption caption;
  caption.font = fonts.GetFontByIndex(index);
  caption.font_owner = &owner;
  for (size_t i = 0; i < text.size();) {
    const uint32_t code = fonts.GetCharCodeInFont(index, base::NextCodePoint(text, i));
    if (code != kNoCharCode) caption.font->AppendChar(caption.codes, code);
  }
  if (caption.codes.empty()) return std::nullopt;
  caption.size = TextExtent(caption.codes, *caption.font, font_size);
  return caption;
}

CJXQPDF_Document& UnstoredFontsOf(CJXQPDF_Document& document) {
  return document.GetService<UnstoredFonts>().document;
}

void FinishCaptionFonts(CJXQPDF_Document& document) { AddedFonts::Of(document).Refresh(); }

}  // namespace pdf
