/*
 * Finds or creates one CID font for each installed typeface that a document needs, and puts off
 * writing until Refresh. Until then Teach and ReachAsHighAs just collect texts and extents in
 * memory. Fonts for mere viewing go through the same code, but with the AddedFonts of a second
 * document that is kept beside the real one.
 */
#include "pdf/form/fonts/added_fonts.h"

#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "pdf/core/objects/document.h"
#include "pdf/font/cmaps/tounicode_map.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/form/fonts/letter_size.h"
#include "pdf/page/cache/document_resource_cache.h"
#include "pdf/writing/edited_font_writer.h"

namespace pdf {
namespace {

struct UnstoredFonts {
  CJXQPDF_Document holder;
};

// The descriptor belongs to the descendant font, not to the outer dictionary. Without one nothing
// is stated.
void StateExtent(const CJXQPDF_Font& font, const FontExtent& extent) {
  const CJXQPDF_Array* const descendants = font.GetFontDict()->GetArrayFor("DescendantFonts");
  const CJXQPDF_Dictionary* const descendant = descendants ? descendants->GetDictAt(0) : nullptr;
  CJXQPDF_Dictionary* const descriptor = descendant ? descendant->GetDictFor("FontDescriptor") : nullptr;
  if (!descriptor) return;
  // An earlier session may have stated more, for other text.
  descriptor->SetIntegerFor("Ascent", std::max(descriptor->GetIntegerFor("Ascent"), extent.ascent));
  // Descents are negative, so the smaller number reaches lower: -200 and -250 give -250.
  descriptor->SetIntegerFor("Descent", std::min(descriptor->GetIntegerFor("Descent"), extent.descent));
}

}  // namespace

CJXQPDF_Document& AddedFonts::GetUnstored(CJXQPDF_Document& document) {
  return document.GetService<UnstoredFonts>().holder;
}

FontPtr AddedFonts::GetToLookAt(CJXQPDF_Document& document, const SubstituteRequest& request) {
  const std::scoped_lock lock(document.GetMutex());
  AddedFonts& added = Of(GetUnstored(document));
  // A higher count afterwards shows that Get has made a new font. One that was found again, or
  // null, is not registered a second time.
  const size_t count = added.fonts_.size();
  const FontPtr font = added.Get(request);
  // Appearances find it by its dictionary, with all glyphs of its face.
  if (added.fonts_.size() > count) document.GetDocPageData().RegisterFont(font);
  return font;
}

AddedFonts& AddedFonts::Of(CJXQPDF_Document& document) { return document.GetService<AddedFonts>(); }

FontPtr AddedFonts::Get(const SubstituteRequest& request) {
  CJXQ_Font face;
  if (!face.LoadSubstitute(request)) return nullptr;
  for (const FontPtr& font : fonts_) {
    // Different requests may lead to the same typeface; they then share its font.
    if (font->GetFace().GetTypeface() == face.GetTypeface()) return font;
  }
  const std::shared_ptr<CJXQPDF_CIDFont> font = CreateCIDFontFromSubstitute(document_, request);
  if (!font) return nullptr;
  font->AddFlags(font_state::kGlyphIdCodes | font_state::kCidIsGlyph | font_state::kWidthsFromFace |
                 font_state::kFamilyMarker);
  document_.GetDocPageData().RegisterFont(font);
  fonts_.push_back(font);
  return font;
}

void AddedFonts::ReachAsHighAs(const CJXQPDF_Font& helped, const FontPtr& font) {
  if (helped.AsType3Font() || std::ranges::find(fonts_, font) == fonts_.end()) return;
  // Starts from the font's own extent and only widens, so the font covers each font it has helped
  // so far.
  FontExtent& extent =
      helped_.try_emplace(font.get(), FontExtent{font->GetAscent(), font->GetDescent()}).first->second;
  const CJXQ_Font& face = font->GetFace();
  // Text in `font` is set so much larger.
  const float size = VisibleLetterSize(MeasureLetterSize(helped, face).value_or(1), face, kVisiblyLarger);
  // Metrics are relative to the font size, so a larger setting needs smaller ones. At a size of
  // 1.25 an ascent of 900 becomes 720.
  const auto scaled = [size](int metric) { return base::RoundToInt(static_cast<float>(metric) / size); };
  extent.ascent = std::max(extent.ascent, scaled(helped.GetAscent()));
  extent.descent = std::min(extent.descent, scaled(helped.GetDescent()));
}

void AddedFonts::Teach(const FontPtr& font, uint32_t code, std::u16string_view text) {
  constexpr int kMostBytes = 2;
  const CJXQPDF_ToUnicodeMap* const map = font->GetToUnicodeMap();
  // Nothing to teach: the font is not a CID font, its codes are glyph numbers, it has no map to
  // add to, or the map has a text for the code.
  const bool is_known = !font->AsCIDFont() || font->UsesGlyphIdCodes() || !map || !map->Lookup(code).empty();
  if (is_known || text.empty() || font->GetCodeByteLength(code) > kMostBytes) return;
  font->SetToUnicodeText(code, text);
  auto taught = std::ranges::find(taught_, font, &std::pair<FontPtr, CodeTexts>::first);
  if (taught == taught_.end()) taught = taught_.insert(taught_.end(), {font, {}});
  taught->second[code] = text;
}

void AddedFonts::Refresh() {
  // Emptying the list first means that each text is appended once. Teach adds no font without a
  // code, so begin() is valid; the length of that first code is used for all codes of the font.
  for (const auto& [font, texts] : std::exchange(taught_, {}))
    AppendToUnicode(document_, *font->GetFontDict(), texts, font->GetCodeByteLength(texts.begin()->first));
  for (const FontPtr& font : fonts_) {
    UpdateEditedCIDFont(*font, /*force=*/true);
    if (const auto extent = helped_.find(font.get()); extent != helped_.end())
      StateExtent(*font, extent->second);
    font->AddFlags(font_state::kGlyphIdCodes);  // it goes on learning
  }
}

}  // namespace pdf
