/*
 * Works out the facts of a character code on first use and keeps them for later calls. The text
 * comes from the mapper if there is one, otherwise from the font. Direction and mark are read from
 * the final text, so every replacement has to come before them.
 */
#include "pdf/text/glyph_table.h"

#include <cstdlib>
#include <string>

#include "base/text/bidi_runs.h"
#include "base/utf8.h"
#include "pdf/font/cmaps/tounicode_map.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/font/fonts/readable_text.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/text/merge/group_scripts.h"
#include "pdf/text/missing_unicode.h"

namespace pdf {

namespace {

int GetCodeAdvance(const CJXQPDF_Font& font, uint32_t code, const GlyphBox& box) {
  if (font.IsVerticalCIDFont())
    return std::abs(font.AsCIDFont()->GetVertWidth(font.AsCIDFont()->CIDFromCharCode(code)));
  // A width of 0 gives way to that of the box: edges at 50 and 550 make 500.
  const int width = font.GetCharAdvance(code);
  return std::abs(width != 0 ? width : box.right - box.left);
}

}  // namespace

const GlyphFacts& GlyphTable::operator[](uint32_t code) {
  // References handed out earlier stay valid, as an unordered_map does not move its elements when
  // it grows.
  const auto [entry, is_new] = glyphs_.try_emplace(code);
  GlyphFacts& glyph = entry->second;
  if (!is_new) return glyph;

  glyph.text = mapper_ ? mapper_->GetUnicode(font_, code) : ReadableTextOf(font_, code);
  glyph.has_unicode = !glyph.text.empty() && glyph.text[0] != 0;
  if (!glyph.has_unicode) {
    // Codes below the space stay as they are here, but code 2 with a box of some width still
    // becomes U+FFFD below.
    const bool is_unreadable = code >= ' ' && HasGlyphNumbers();
    glyph.text.assign(1, is_unreadable ? base::kReplacementCharacter : static_cast<char16_t>(code));
  }
  // A sign without a letter must not vanish as a hyphen marker does.
  constexpr std::u16string_view kMarkers = u"\2\3\t";
  glyph.box = font_.GetCharBox(code);
  if (kMarkers.find(glyph.text[0]) != kMarkers.npos && glyph.box.left != glyph.box.right)
    glyph.text.assign(1, base::kReplacementCharacter);
  // A bare code that happens to equal a mark's number does not count as one.
  glyph.is_mark = glyph.has_unicode && (IsThaiCombiningChar(glyph.text[0]) || IsArabicMark(glyph.text[0]));
  glyph.is_right_to_left = base::DirectionOf(glyph.text[0]) == base::BidiDirection::RightToLeft;
  glyph.advance = GetCodeAdvance(font_, code, glyph.box);
  return glyph;
}

bool GlyphTable::HasGlyphNumbers() {
  if (!has_glyph_numbers_) {
    const CJXQPDF_ToUnicodeMap* map = font_.AsCIDFont() && !mapper_ ? font_.GetToUnicodeMap() : nullptr;
    has_glyph_numbers_ = map && !map->GetCodes().empty();
  }
  return *has_glyph_numbers_;
}

int GlyphTable::SpaceWidth() {
  if (!space_width_) {
    // The code must also read back as a space, since a mapper may give it another text.
    const uint32_t code = font_.CharCodeFromUnicode(u' ');
    space_width_ = code == kNoCharCode || (*this)[code].text != u" " ? 0 : font_.GetCharAdvance(code);
  }
  return *space_width_;
}

}  // namespace pdf
