#include "editors/section/editable_text.h"

#include "pdf/font/fonts/type3_font.h"
#include "pdf/page/text_object.h"

namespace {

// Some programs number the glyphs of a Type 3 font as they come. Nobody can tell what such text says, nor
// where its words end.
bool IsReadable(const CJXQPDF_Type3Font& font, uint32_t code) {
  const char* const name = font.GetCodeGlyphName(code);
  return font.HasUnicodeFor(code) || (name && name[0] != 0 && name[1] == 0);
}

}  // namespace

std::optional<pdf::UnsupportedEdit> editors::ReasonAgainstEditing(const TextBoxBlock& block) {
  int readable = 0, unreadable = 0;
  for (const TextBoxLine& line : block.lines) {
    for (const auto& attr : line.objects) {
      const CJXQPDF_Font* const font = attr && attr->object ? attr->object->GetFont() : nullptr;
      if (!font) continue;
      if (font->IsVerticalCIDFont()) return pdf::UnsupportedEdit::VerticalFont;
      const CJXQPDF_Type3Font* const type3_font = font->AsType3Font();
      for (const uint32_t code : attr->object->GetCharCodes())
        ++(!type3_font || IsReadable(*type3_font, code) ? readable : unreadable);
    }
  }
  return unreadable > readable ? std::optional(pdf::UnsupportedEdit::Type3Font) : std::nullopt;
}
