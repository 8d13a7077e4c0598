// Which glyph each code of a Type 1 font draws.

#include "pdf/core/objects/object.h"
#include "pdf/font/faces/standard_names.h"
#include "pdf/font/fonts/simple_font.h"

using pdf::BaseEncoding;
using pdf::kByteCodeCount;
using pdf::StandardFont;

namespace {

constexpr int kCourierWidth = 600;
constexpr std::string_view kNotDef = ".notdef";

}  // namespace

// A standard font's defaults go in before LoadSimpleFont runs; for a name outside the standard
// set, standard_font_ stays empty and nothing is assumed.
bool CJXQPDF_Type1Font::LoadKind() {
  standard_font_ = StandardFontIndex(base_font_);
  if (standard_font_) AssumeStandardFont(*standard_font_);
  return LoadSimpleFont();
}

void CJXQPDF_Type1Font::AssumeStandardFont(StandardFont font) {
  base_font_ = pdf::StandardFontName(font);
  // The enum's order matters here and below: Courier faces come first, Symbol and ZapfDingbats
  // last. The descriptor's Flags entry replaces this guess if there is one.
  flags_ = font >= StandardFont::kSymbol ? pdf::font_flag::kSymbolic : pdf::font_flag::kNonSymbolic;
  if (const CJXQPDF_Dictionary* descriptor = dictionary_->GetDictFor("FontDescriptor")) {
    flags_ = descriptor->GetIntegerForOr("Flags", static_cast<int>(flags_));
  }
  if (font <= StandardFont::kCourierOblique) widths_.fill(kCourierWidth);

  if (font == StandardFont::kSymbol) {
    base_encoding_ = BaseEncoding::kSymbol;
  } else if (font == StandardFont::kZapfDingbats) {
    base_encoding_ = BaseEncoding::kZapfDingbats;
  } else if (flags_ & pdf::font_flag::kNonSymbolic) {
    base_encoding_ = BaseEncoding::kStandard;
  }
}

void CJXQPDF_Type1Font::BuildGlyphMap() {
  // An empty optional compares below every value, so fonts outside the standard set take this path
  // too when their substitute is an sfnt.
  if (!IsEmbedded() && standard_font_ < StandardFont::kSymbol && face_.IsSfnt()) return MapInSfntSubstitute();
  face_.SelectNonUnicodeCharmap();
  if (flags_ & pdf::font_flag::kSymbolic) return MapSymbolic();
  MapByNames();
}

void CJXQPDF_Type1Font::MapInSfntSubstitute() {
  if (face_.SelectCharmapByIds(pdf::kWindowsSymbol) && MapThroughSymbolArea()) return;
  face_.SelectCharmap(pdf::CharmapEncoding::kUnicode);
  // The built-in encoding belongs to a font program that is not embedded, so the substitute needs
  // the names of the standard one.
  if (base_encoding_ == BaseEncoding::kBuiltIn) base_encoding_ = BaseEncoding::kStandard;
  for (uint32_t code = 0; code < kByteCodeCount; ++code) {
    const char* name = GetCodeGlyphName(code);
    if (!name) continue;
    unicodes_[code] = name == kNotDef ? u' ' : UnicodeOfName(name);
    // A name without a Unicode value is looked up in the face by the name itself.
    glyphs_[code] = unicodes_[code] != 0 ? face_.GlyphOfCode(unicodes_[code]) : face_.GlyphOfName(name);
  }
}

// Codes without a name go through the font program's own encoding.
void CJXQPDF_Type1Font::MapSymbolic() {
  for (uint32_t code = 0; code < kByteCodeCount; ++code) {
    if (const char* name = GetCodeGlyphName(code)) {
      unicodes_[code] = UnicodeOfName(name);
      glyphs_[code] = face_.GlyphOfName(name);
      if (glyphs_[code] == 0) glyphs_[code] = face_.GetServiceGlyph(unicodes_[code]);
      continue;
    }
    glyphs_[code] = face_.GlyphOfCode(code);
    // Without a name the search runs the other way: from code to glyph, from glyph to its name,
    // from name to character.
    if (glyphs_[code] != 0) unicodes_[code] = UnicodeOfName(face_.NameOfGlyph(glyphs_[code]));
  }
}

void CJXQPDF_Type1Font::MapByNames() {
  const bool has_unicode_map = face_.SelectCharmap(pdf::CharmapEncoding::kUnicode);
  for (uint32_t code = 0; code < kByteCodeCount; ++code) {
    const char* name = GetCodeGlyphName(code);
    if (!name) continue;
    unicodes_[code] = UnicodeOfName(name);
    glyphs_[code] = face_.GlyphOfName(name);
    if (glyphs_[code] != 0) continue;
    // A space that the face lacks is marked kUnmapped, not left at glyph 0, which is the face's
    // .notdef and often a visible box.
    if (name == kNotDef || name == std::string_view("space")) {
      unicodes_[code] = u' ';
      glyphs_[code] = kUnmapped;
    } else {
      // Without a Unicode charmap the raw code is looked up instead of the character.
      glyphs_[code] = face_.GlyphOfCode(has_unicode_map ? unicodes_[code] : code);
    }
  }
}
