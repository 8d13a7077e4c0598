/*
 * Turns glyph names into characters and back. A name first loses its suffix, is then tried as
 * hexadecimal digits, and only then looked up in a sorted list, with a few extra signs behind it.
 * The way back prefers the names of two predefined encodings and scans the list afterwards.
 * Dingbat names and names with a size ending have lookups of their own, which the general one does
 * not consult, so callers choose them by the kind of font.
 */
#include "pdf/font/fonts/glyph_names.h"

#include <algorithm>
#include <cstdint>
#include <string>
#include <utility>

#include "base/ascii.h"
#include "base/utf8.h"
#include "pdf/font/fonts/encodings.h"

namespace {

using pdf::BaseEncoding;

// The offset leads from kGlyphNames to a zero-terminated name. Being 16 bits wide, it requires
// each name to start below 65,536.
struct ListedGlyph {
  uint16_t name_offset;
  char16_t unicode;
};

#include "pdf/font/fonts/glyph_list.inc"

// Fonts for formulas have them, the list does not.
constexpr std::pair<std::string_view, char32_t> kMoreSigns[] = {{"greaterorequalslant", U'⩾'},
                                                                {"lessorequalslant", U'⩽'}};

std::string_view NameOf(const ListedGlyph& glyph) { return kGlyphNames + glyph.name_offset; }

// 0 unless all are upper-case hexadecimal digits.
char32_t ReadHexName(std::string_view digits) {
  char32_t value = 0;
  for (const char digit : digits) {
    if (base::HexDigitValue(digit) < 0 || base::IsAsciiLower(digit)) return 0;
    value = value * 16 + base::HexDigitValue(digit);
  }
  // Callers pass at most six digits, so the value cannot overflow. "u110000" lies beyond the last
  // code point and gives 0.
  return value <= base::kLastCodePoint ? value : 0;
}

char32_t FindListed(std::string_view name) {
  // The binary search needs the list sorted by the bytes of its names.
  const ListedGlyph* glyph = std::ranges::lower_bound(kGlyphList, name, {}, NameOf);
  if (glyph != std::end(kGlyphList) && NameOf(*glyph) == name) return glyph->unicode;
  const auto* const sign = std::ranges::find(kMoreSigns, name, &std::pair<std::string_view, char32_t>::first);
  return sign == std::end(kMoreSigns) ? 0 : sign->second;
}

// "f_i" is the ligature that the list calls "fi", while "a_e" are two letters.
char32_t FindLigature(std::string_view name) {
  constexpr char32_t kFirst = U'ﬀ', kLast = U'ﬄ';
  std::string letters(name);
  std::erase(letters, '_');
  const char32_t found = FindListed(letters);
  // "a_e" is found as "ae", but that letter lies outside the range of the f-ligatures and is
  // refused.
  return found >= kFirst && found <= kLast ? found : 0;
}

}  // namespace

char32_t GlyphNameToUnicode(std::string_view name) {
  // Searching from the second character keeps ".notdef" whole instead of making it empty.
  name = name.substr(0, name.find('.', 1));
  if (name.starts_with("uni") && name.size() == 7) {
    if (const char32_t value = ReadHexName(name.substr(3))) return value;
  }
  if (name.starts_with('u') && name.size() >= 5 && name.size() <= 7) {
    if (const char32_t value = ReadHexName(name.substr(1))) return value;
  }
  return name.find('_') == name.npos ? FindListed(name) : FindLigature(name);
}

std::string_view GlyphNameFromUnicode(char32_t unicode) {
  // Zero marks unused codes in the encoding tables, so searching for it would find one of those.
  if (unicode == 0) return {};
  for (const BaseEncoding encoding : {BaseEncoding::kPdfDoc, BaseEncoding::kSymbol}) {
    const pdf::EncodingTable& table = *PredefinedEncodingTable(encoding);
    const auto code = static_cast<uint32_t>(std::ranges::find(table, unicode) - table.begin());
    if (const char* name = GetEncodingGlyphName(encoding, code)) return name;
  }
  const ListedGlyph* glyph = std::ranges::find(kGlyphList, unicode, &ListedGlyph::unicode);
  return glyph == std::end(kGlyphList) ? std::string_view() : NameOf(*glyph);
}

bool IsZapfDingbatsGlyphName(std::string_view name) { return pdf::DingbatNameToUnicode(name) != 0; }

char16_t pdf::DingbatNameToUnicode(std::string_view name) {
  for (uint32_t code = 0; code < kByteCodeCount; ++code) {
    const char* listed = GetEncodingGlyphName(BaseEncoding::kZapfDingbats, code);
    if (listed && name == listed) return (*PredefinedEncodingTable(BaseEncoding::kZapfDingbats))[code];
  }
  return 0;
}

char32_t pdf::SizedSignToUnicode(std::string_view name) {
  for (const std::string_view size : {"text", "display", "big", "Big", "bigg", "Bigg"}) {
    // The first matching ending decides: "parenleftBigg" looks up "parenleft", while "context"
    // looks up "con" and gives 0.
    if (name.ends_with(size)) return FindListed(name.substr(0, name.size() - size.size()));
  }
  return 0;
}
