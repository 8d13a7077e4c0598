/*
 * Answers what the text layout asks about fonts: how wide and high characters are, which font
 * takes a character and whether a font shows it. Indexes are those of the font map. Known() keeps
 * font, extent and widths for an index, and starts anew when the map returns another font there.
 * For an index without a font, widths are 0 and boxes are empty.
 */
#include "pdf/edit/edit_provider.h"

#include "base/ascii.h"
#include "base/text/unicode_properties.h"
#include "pdf/font/faces/scaled_font_file.h"
#include "pdf/font/fonts/font_face.h"
#include "pdf/font/fonts/font_names.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/writing/text_shaper.h"

using pdf::FontCharset;
using pdf::kNoCharCode;

namespace {

// Whether the font's face draws the character with this glyph.
bool DrawsChar(const CJXQPDF_Font& font, int glyph, char32_t character, FontCharset charset) {
  // Private-use codes say nothing by themselves. Those of Thai forms are turned into the plain
  // letter, and what is still private after that counts as unknown, which is 0.
  auto drawn = static_cast<char16_t>(font.GetFirstFaceCode(glyph));
  if (IsPrivateUseChar(drawn)) {
    drawn = NormalizeThaiPresentationForm(drawn);
    if (IsPrivateUseChar(drawn)) drawn = 0;
  }
  switch (charset) {
    case FontCharset::kArabic: {  // joined letters have glyphs of their own
      const std::u16string plain = DecomposeUnicodeChar(drawn);
      // A ligature or joined form is accepted if the letter is one of its parts. Failing that, a
      // glyph other than glyph 0 is enough.
      return plain.find(static_cast<char16_t>(character)) != plain.npos || glyph > 0;
    }
    case FontCharset::kThai:
      // A known letter has to match exactly; an unknown one is accepted if it has a glyph other
      // than 0.
      return drawn != 0 ? drawn == character : glyph > 0;
    default:
      return drawn != 0 && drawn == character;
  }
}

}  // namespace

pdf::FontExtent IJXQ_Edit_FontMap::GetFontExtent(int index) {
  const pdf::FontPtr font = GetFontByIndex(index);
  return font ? pdf::FontExtent{font->GetAscent(), font->GetDescent()} : pdf::FontExtent{};
}

CJXQ_Edit_Provider::KnownFont& CJXQ_Edit_Provider::Known(int font_index) {
  pdf::FontPtr font = fonts_.GetFontByIndex(font_index);
  if (!font) return missing_;
  // Growing moves the entries, so a reference from an earlier call must not be kept across this
  // one.
  if (font_index >= std::ssize(known_)) known_.resize(font_index + 1);
  KnownFont& known = known_[font_index];
  if (known.font != font) {  // new, or another one was removed
    known = {.font = std::move(font), .extent = fonts_.GetFontExtent(font_index), .widths = {}};
  }
  return known;
}

int CJXQ_Edit_Provider::GetCharWidth(int font_index, char32_t character, uint32_t code) {
  KnownFont& known = Known(font_index);
  if (!known.font) return 0;
  if (code != kNoCharCode) return known.font->GetCharAdvance(code);
  // Widths are remembered by character only where the caller gives no code. A character without a
  // code in this font is remembered with width 0.
  const auto [width, is_new] = known.widths.try_emplace(character);
  if (is_new) {
    code = fonts_.GetCharCodeInFont(font_index, character);
    width->second = code == kNoCharCode ? 0 : known.font->GetCharAdvance(code);
  }
  return width->second;
}

pdf::GlyphBox CJXQ_Edit_Provider::GetCharBBox(int font_index, char32_t character, uint32_t code) {
  const pdf::FontPtr font = fonts_.GetFontByIndex(font_index);
  if (!font) return {};
  if (code == kNoCharCode) code = fonts_.GetCharCodeInFont(font_index, character);
  return code == kNoCharCode ? pdf::GlyphBox{} : font->GetCharBox(code);
}

std::vector<int> CJXQ_Edit_Provider::GetJoinedWidths(int font_index, std::u16string_view letters) {
  const pdf::FontPtr font = fonts_.GetFontByIndex(font_index);
  if (!font || !font->UsesGlyphIdCodes()) return {};
  std::vector<int> widths(letters.size());
  size_t letter = 0;
  // The first letter of a cluster gets the whole advance and the others keep 0: clusters of one,
  // two and one letters give w, w, 0, w. If the clusters don't cover the letters exactly, the
  // result is empty.
  for (const CJXQ_ShapedCluster& cluster : CJXQ_FontShaper(font->GetFace()).ShapeText(letters)) {
    if (letter >= widths.size() || cluster.characters.empty()) return {};
    widths[letter] = font->GetCharAdvance(cluster.glyph);
    letter += cluster.characters.size();
  }
  return letter == widths.size() ? widths : std::vector<int>();
}

int CJXQ_Edit_Provider::GetFontAscent(int font_index) { return Known(font_index).extent.ascent; }

int CJXQ_Edit_Provider::GetFontDescent(int font_index) { return Known(font_index).extent.descent; }

int CJXQ_Edit_Provider::GetFaceAscender(int font_index) {
  const KnownFont& known = Known(font_index);
  return known.font ? known.font->GetFaceAscender() : 0;
}

int CJXQ_Edit_Provider::GetFaceDescender(int font_index) {
  const KnownFont& known = Known(font_index);
  return known.font ? known.font->GetFaceDescender() : 0;
}

int CJXQ_Edit_Provider::GetWordFontIndex(char32_t character, FontCharset charset, int font_index) {
  return fonts_.GetCharFontIndex(character, charset, font_index);
}

bool CJXQ_Edit_Provider::IsLatinWord(char32_t c) {
  return c == '-' || base::IsAsciiLetter(c) || (c >= 0xC0 && c <= 0x2AF);
}

bool CJXQ_Edit_Provider::HasNoUnicodeMap(int font_index) {
  const KnownFont& known = Known(font_index);
  return !known.font || known.font->IsCIDFontWithoutUnicode();
}

bool CJXQ_Edit_Provider::IsCharSupported(int font_index, char32_t character, uint32_t code) {
  const pdf::FontPtr font = Known(font_index).font;
  if (!font) return false;
  const uint32_t own_code = fonts_.GetCharCodeInFont(font_index, character);
  if (code == kNoCharCode) return own_code != kNoCharCode;
  if (own_code == code) return true;
  // For a code other than the map's own choice, only a CID font is looked into further, and only
  // for characters that fit one UTF-16 unit, as both checks below cast to that.
  if (!font->AsCIDFont() || character > UINT16_MAX) return false;
  if (font->IsCodeMappedTo(static_cast<char16_t>(character), code)) return true;
  const int glyph = font->GlyphForCharCode(code).index;
  return glyph >= 0 &&
         DrawsChar(*font, glyph, character, fonts_.CharsetOfChar(character, FontCharset::kDefault));
}

float CJXQ_Edit_Provider::GetLetterSize(int font_index) {
  const pdf::FontPtr font = fonts_.GetFontByIndex(font_index);
  const int units = font ? font->GetFace().GetUnitsPerEm() : 0;
  if (pdf::IsUsualEm(units)) return 1;
  // An earlier session may have embedded it, so only the installed face tells.
  CJXQ_Font installed;
  // The installed face counts only if its PostScript name is the font's own, since loading may
  // yield a substitute. With 1000 units installed against 500 in the document, the result is 2.
  const bool is_known = installed.LoadSubstitute({.name = GetBaseFontText(*font)}) &&
                        installed.GetPsName() == font->GetBaseFont();
  return is_known ? static_cast<float>(installed.GetUnitsPerEm()) / static_cast<float>(units) : 1;
}
