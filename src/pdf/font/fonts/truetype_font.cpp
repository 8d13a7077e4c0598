// Which glyph each code of a TrueType font draws. Producers disagree on how these fonts are encoded,
// so the order of the attempts is what matters.

#include <algorithm>
#include <numeric>

#include "pdf/core/objects/object.h"
#include "pdf/font/fonts/encodings.h"
#include "pdf/font/fonts/simple_font.h"

using pdf::BaseEncoding;
using pdf::CharmapEncoding;
using pdf::kByteCodeCount;

namespace {

constexpr int kUnicodePlatform = 0;

bool IsPlatformEncoding(BaseEncoding encoding) {
  return encoding == BaseEncoding::kWinAnsi || encoding == BaseEncoding::kMacRoman;
}

// The charmap found stays selected in the face, and later calls of GlyphOfCode depend on it. The
// returned ids tell the caller which kind of code to pass.
std::optional<pdf::CharmapIds> SelectFirstOf(CJXQ_Font& face,
                                             std::initializer_list<pdf::CharmapIds> choices) {
  for (const pdf::CharmapIds ids : choices) {
    if (face.SelectCharmapByIds(ids)) return ids;
  }
  return std::nullopt;
}

}  // namespace

uint32_t CJXQPDF_TrueTypeFont::FindCodeInEncoding(char16_t unit) const {
  // A subset may lack the glyph that its encoding promises.
  return IsEmbedded() ? pdf::kNoCharCode : CJXQPDF_SimpleFont::FindCodeInEncoding(unit);
}

void CJXQPDF_TrueTypeFont::BuildGlyphMap() {
  const BaseEncoding encoding = EncodingThatFaceSupports();
  // A "Differences" array that was read makes differences_ non-empty even if it names nothing.
  // Such a font is mapped by names only if it's flagged as nonsymbolic.
  if ((IsPlatformEncoding(encoding) && differences_.empty()) || (flags_ & pdf::font_flag::kNonSymbolic)) {
    MapByNames(encoding);
  } else {
    MapSymbolic(encoding);
  }
}

BaseEncoding CJXQPDF_TrueTypeFont::EncodingThatFaceSupports() const {
  const std::vector<pdf::Charmap> charmaps = face_.GetCharmaps();
  // Only an embedded symbolic font that claims WinAnsi or MacRoman is checked against its
  // charmaps; for the others the claim stands.
  if (!IsEmbedded() || charmaps.empty() || !IsPlatformEncoding(base_encoding_) ||
      !(flags_ & pdf::font_flag::kSymbolic)) {
    return base_encoding_;
  }
  const auto has = [&](int platform) {
    return std::ranges::any_of(charmaps,
                               [=](const pdf::Charmap& map) { return map.ids.platform == platform; });
  };
  const bool windows = has(kUnicodePlatform) || has(pdf::kWindowsUnicode.platform);
  const bool macintosh = has(pdf::kMacintoshRoman.platform);
  if (windows && macintosh) return base_encoding_;
  // A font that claims WinAnsi but has only a Macintosh charmap is read as MacRoman. With neither
  // kind of charmap, the claim is dropped for kBuiltIn.
  return windows ? BaseEncoding::kWinAnsi : macintosh ? BaseEncoding::kMacRoman : BaseEncoding::kBuiltIn;
}

// With neither maps nor names, all we know is that fonts have three special glyphs before the space.
void CJXQPDF_TrueTypeFont::MapInGlyphOrder() {
  constexpr uint16_t kFirstOrdinaryGlyph = 3;
  const uint32_t first = dictionary_->GetIntegerFor("FirstChar");
  if (first >= kByteCodeCount) return;
  glyphs_.fill(0);
  // With FirstChar 32, code 32 gets glyph 3 and code 65 gets glyph 36. Codes before FirstChar keep
  // glyph 0.
  std::iota(glyphs_.begin() + first, glyphs_.end(), kFirstOrdinaryGlyph);
}

void CJXQPDF_TrueTypeFont::MapByNames(BaseEncoding encoding) {
  // A pass of its own, so that the text is known even if the glyphs are then just numbered in
  // order. The loop below also looks glyphs up by these values.
  for (uint32_t code = 0; code < kByteCodeCount; ++code) {
    if (const char* name = GlyphNameIn(encoding, code)) unicodes_[code] = UnicodeOfName(name);
  }
  if (face_.GetCharmaps().empty() && !face_.HasGlyphNames()) return MapInGlyphOrder();

  // The flag decides whether the Macintosh or the symbol charmap is the second choice.
  const std::optional<pdf::CharmapIds> charmap =
      flags_ & pdf::font_flag::kNonSymbolic
          ? SelectFirstOf(face_, {pdf::kWindowsUnicode, pdf::kMacintoshRoman, pdf::kWindowsSymbol})
          : SelectFirstOf(face_, {pdf::kWindowsUnicode, pdf::kWindowsSymbol, pdf::kMacintoshRoman});
  for (uint32_t code = 0; code < kByteCodeCount; ++code) {
    const char* name = GlyphNameIn(encoding, code);
    if (!name) {
      glyphs_[code] = IsEmbedded() ? face_.GlyphOfCode(code) : kUnmapped;
      continue;
    }
    // The Macintosh charmap is indexed by Mac Roman codes, so U+00E9 has to be looked up as 0x8E.
    const uint32_t face_code =
        charmap == pdf::kMacintoshRoman
            ? CodeFromUnicodeInCharmapEncoding(CharmapEncoding::kAppleRoman, unicodes_[code])
            : unicodes_[code];
    int glyph = 0;
    if (charmap == pdf::kWindowsSymbol) {
      // The name plays no part here: a symbol charmap is searched by the raw code.
      glyph = ProbeSymbolArea(code);
    } else if (face_code != 0) {
      glyph = face_.GlyphOfCode(face_code);
    }
    glyphs_[code] = glyph != 0 ? glyph : FindGlyphOfLastResort(code, name);
  }
}

// Tries the glyph's name, then the text from ToUnicodeText and finally the raw code as a
// character. The result may still be 0.
int CJXQPDF_TrueTypeFont::FindGlyphOfLastResort(uint32_t code, const char* name) {
  if (name == std::string_view(".notdef")) return face_.GlyphOfCode(' ');
  if (const int glyph = face_.GlyphOfName(name)) return glyph;
  if (const CJXQ_WideString text = ToUnicodeText(code); !text.empty() && text[0] != 0) {
    // Stays in place even if the face has no glyph for it, so the code's text now follows the
    // font's own map.
    unicodes_[code] = text[0];
    if (const int glyph = face_.GlyphOfCode(text[0])) return glyph;
  }
  return face_.GlyphOfCode(code);
}

void CJXQPDF_TrueTypeFont::MapSymbolic(BaseEncoding encoding) {
  // A failed attempt leaves glyphs_ full of zeros, which does no harm since each later attempt
  // writes every entry.
  if (face_.SelectCharmapByIds(pdf::kWindowsSymbol) && MapThroughSymbolArea()) {
    if (encoding == BaseEncoding::kBuiltIn) {
      // Here the Macintosh charmap serves only as a sign that the codes are Mac Roman; the glyphs
      // found through the symbol charmap are kept.
      if (face_.SelectCharmapByIds(pdf::kMacintoshRoman))
        unicodes_ = *PredefinedEncodingTable(BaseEncoding::kMacRoman);
      return;
    }
    for (uint32_t code = 0; code < kByteCodeCount; ++code) {
      if (const char* name = GlyphNameIn(encoding, code)) unicodes_[code] = UnicodeOfName(name);
    }
    return;
  }
  // The Macintosh map of a text face that stands in knows nothing of this font's encoding.
  if (IsEmbedded() && face_.SelectCharmapByIds(pdf::kMacintoshRoman)) {
    for (uint32_t code = 0; code < kByteCodeCount; ++code) glyphs_[code] = face_.GlyphOfCode(code);
    unicodes_ = *PredefinedEncodingTable(BaseEncoding::kMacRoman);
    return;
  }
  // The last attempt takes the code itself as the glyph number, so code 65 draws glyph 65.
  if (!MapThroughUnicode(encoding)) std::iota(glyphs_.begin(), glyphs_.end(), uint16_t{0});
}

bool CJXQPDF_TrueTypeFont::MapThroughUnicode(BaseEncoding encoding) {
  if (!face_.SelectCharmap(CharmapEncoding::kUnicode)) return false;
  const pdf::EncodingTable* table = PredefinedEncodingTable(encoding);
  for (uint32_t code = 0; code < kByteCodeCount; ++code) {
    if (IsEmbedded()) {
      // An embedded font's codes are taken as Unicode values directly, and neither differences nor
      // the encoding are consulted.
      unicodes_[code] = static_cast<char16_t>(code);
    } else if (const char* name = DifferenceName(code)) {
      unicodes_[code] = UnicodeOfName(name);
    } else if (table) {
      unicodes_[code] = (*table)[code];
    }
    glyphs_[code] = face_.GlyphOfCode(unicodes_[code]);
  }
  // If this is false, the caller renumbers the glyphs, but the characters set above remain.
  return HasAnyGlyph();
}
