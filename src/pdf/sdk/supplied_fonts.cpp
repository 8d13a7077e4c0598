// Adds fonts that the application has supplied to a document.

#include "pdf/core/objects/document.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/interaction/font_request.h"
#include "pdf/page/cache/document_resource_cache.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/writing/edited_font_writer.h"

// Turns the supplied characters into UTF-16 texts by glyph, then returns a matching font that is
// already there or embeds a new one.
std::shared_ptr<CJXQPDF_Font> CPDFSDK_FormFillDoc::AddFontByDescriptor(const pdf::SuppliedFont& supplied) {
  if (supplied.name.empty() || supplied.program.empty() || supplied.unicode_by_glyph.empty()) return nullptr;
  pdf::CodeTexts texts;
  for (const auto& [glyph, character] : supplied.unicode_by_glyph) {
    // Skipped before texts[glyph] makes an entry, so that `texts` stays empty if no character is
    // usable.
    if (character > 0x10FFFF || character == 0) continue;
    std::u16string& text = texts[glyph];
    if (character > 0xFFFF) {
      // Makes a surrogate pair. 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000 in one
      // step: 0x1F600 gives 0xD83D and 0xDE00.
      text.push_back(static_cast<char16_t>(0xD7C0 + (character >> 10)));
      text.push_back(static_cast<char16_t>(0xDC00 + (character & 0x3FF)));
    } else {
      text.push_back(static_cast<char16_t>(character));
    }
  }
  if (texts.empty()) return nullptr;

  // The application may answer with the same font again.
  CPWL_FontMap& fonts = FormFillGetOrCreateFontMap();
  for (int index = 0; index < fonts.GetFontCount(); ++index) {
    const pdf::FontPtr font = fonts.GetFontByIndex(index);
    // The programs are compared by size only, together with the name; their bytes are not.
    if (font && font->HasFamilyMarker() && font->GetFace().GetFontData().size() == supplied.program.size() &&
        font->GetDisplayFontName() == CJXQ_WideString(supplied.name)) {
      return font;
    }
  }
  const std::shared_ptr<CJXQPDF_CIDFont> font = CreateCIDFontFromFontData(
      document_, supplied.name, base::AsBytes(supplied.program), texts, /*vertical=*/false);
  if (!font) return nullptr;
  // The search above passes over fonts without this flag, so a new font needs it to be found
  // again.
  font->AddFlags(pdf::font_state::kFamilyMarker);
  document_.GetDocPageData().RegisterFont(font);
  return font;
}
