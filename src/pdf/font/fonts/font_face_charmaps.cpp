// From character codes and names to the glyphs of a face.

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_CID_H

#include <algorithm>

#include "pdf/font/fonts/font_face.h"
#include "pdf/font/fonts/typeface.h"

namespace {

using pdf::CharmapEncoding;

struct EncodingTag {
  CharmapEncoding encoding;
  FT_Encoding tag;
};

// Read in both directions, by Describe from tag to encoding and by FindCharmap from encoding to
// tag, so each value should occur only once in its column.
constexpr EncodingTag kEncodingTags[] = {
    {CharmapEncoding::kUnicode, FT_ENCODING_UNICODE},
    {CharmapEncoding::kSymbol, FT_ENCODING_MS_SYMBOL},
    {CharmapEncoding::kAppleRoman, FT_ENCODING_APPLE_ROMAN},
    {CharmapEncoding::kAdobeStandard, FT_ENCODING_ADOBE_STANDARD},
    {CharmapEncoding::kAdobeExpert, FT_ENCODING_ADOBE_EXPERT},
    {CharmapEncoding::kAdobeCustom, FT_ENCODING_ADOBE_CUSTOM},
    {CharmapEncoding::kLatin1, FT_ENCODING_ADOBE_LATIN_1},
    {CharmapEncoding::kGb2312, FT_ENCODING_PRC},
    {CharmapEncoding::kBig5, FT_ENCODING_BIG5},
    {CharmapEncoding::kShiftJis, FT_ENCODING_SJIS},
    {CharmapEncoding::kJohab, FT_ENCODING_JOHAB},
};

pdf::Charmap Describe(FT_CharMap charmap) {
  // A map with a tag that is not listed becomes kOther but keeps its platform and encoding ids, so
  // SelectCharmapByIds can still find it.
  const EncodingTag* known = std::ranges::find(kEncodingTags, charmap->encoding, &EncodingTag::tag);
  return {{charmap->platform_id, charmap->encoding_id},
          known == std::end(kEncodingTags) ? CharmapEncoding::kOther : known->encoding};
}

// FreeType knows which of several Unicode maps is the fullest.
std::optional<int> FindCharmap(const pdf::Typeface* face, CharmapEncoding encoding) {
  const EncodingTag* known = std::ranges::find(kEncodingTags, encoding, &EncodingTag::encoding);
  // kOther has no tag, so it can't be searched for.
  if (!face || known == std::end(kEncodingTags)) return std::nullopt;
  const auto lock = face->Lock();
  // This changes the current map of the shared face, not the choice of any font. The index is read
  // back under the same lock, before another font can select something else.
  if (FT_Select_Charmap(face->handle(), known->tag) != 0) return std::nullopt;
  return FT_Get_Charmap_Index(face->handle()->charmap);
}

// The caller must hold the face's lock and keep it until its lookup is done. Fonts that share the
// face may have left another map current, so this goes before every lookup; it calls FreeType only
// if the map really has to change.
bool UseCharmap(FT_Face face, size_t index) {
  if (index >= static_cast<size_t>(face->num_charmaps)) return false;
  return face->charmap == face->charmaps[index] || FT_Set_Charmap(face, face->charmaps[index]) == 0;
}

}  // namespace

std::vector<pdf::Charmap> CJXQ_Font::GetCharmaps() const {
  std::vector<pdf::Charmap> charmaps;
  for (int i = 0; HasFace() && i < handle()->num_charmaps; ++i)
    charmaps.push_back(Describe(handle()->charmaps[i]));
  return charmaps;
}

std::optional<pdf::Charmap> CJXQ_Font::GetSelectedCharmap() const {
  if (charmap_ == kNoCharmap) return std::nullopt;
  // A selected index implies a face: it is set only after being checked against the face's maps,
  // and Adopt resets it.
  return Describe(handle()->charmaps[charmap_]);
}

void CJXQ_Font::SelectCharmapAt(size_t index) {
  if (HasFace() && index < static_cast<size_t>(handle()->num_charmaps)) charmap_ = static_cast<int>(index);
}

bool CJXQ_Font::SelectCharmap(CharmapEncoding encoding) {
  const std::optional<int> index = FindCharmap(GetTypeface(), encoding);
  // If the face has no such map, the earlier selection stays.
  charmap_ = index.value_or(charmap_);
  return index.has_value();
}

bool CJXQ_Font::SelectCharmapByIds(pdf::CharmapIds ids) {
  for (int i = 0; HasFace() && i < handle()->num_charmaps; ++i) {
    // The first map with these ids wins, in the order of the face.
    if (Describe(handle()->charmaps[i]).ids != ids) continue;
    charmap_ = i;
    return true;
  }
  return false;
}

bool CJXQ_Font::SelectNonUnicodeCharmap() {
  const std::vector<pdf::Charmap> charmaps = GetCharmaps();
  // Takes map 0 unless that is a Unicode map, and then map 1. If the Unicode map is the only one,
  // index 1 is out of range: the selection stays and the result is false.
  const size_t index = !charmaps.empty() && charmaps[0].encoding == CharmapEncoding::kUnicode ? 1 : 0;
  SelectCharmapAt(index);
  return index < charmaps.size();
}

int CJXQ_Font::GlyphOfCode(uint32_t code) const {
  return charmap_ == kNoCharmap ? 0 : GlyphOfCodeInCharmapAt(code, charmap_);
}

std::optional<int> CJXQ_Font::GlyphOfCode(uint32_t code, CharmapEncoding encoding) const {
  const std::optional<int> index = FindCharmap(GetTypeface(), encoding);
  // Nothing means that the map is missing, whereas 0 means that the map has no glyph for the code.
  if (!index) return std::nullopt;
  // The lock was released in between, so the index is passed on and the map is selected again
  // under a new lock.
  return GlyphOfCodeInCharmapAt(code, *index);
}

int CJXQ_Font::GlyphOfCodeInCharmapAt(uint32_t code, size_t index) const {
  if (!HasFace()) return 0;
  const auto lock = typeface_->Lock();
  // An index out of range or a map that FreeType refuses gives 0, just like a code without a
  // glyph.
  return UseCharmap(handle(), index) ? static_cast<int>(FT_Get_Char_Index(handle(), code)) : 0;
}

std::vector<int> CJXQ_Font::GetMappedGlyphs(size_t most) const {
  std::vector<int> glyphs;
  if (charmap_ == kNoCharmap) return glyphs;
  const auto lock = typeface_->Lock();
  if (!UseCharmap(handle(), charmap_)) return glyphs;
  FT_UInt glyph = 0;
  // FreeType reports glyph 0 at the end of the map. A glyph that several codes share is listed
  // once for each of them.
  for (FT_ULong code = FT_Get_First_Char(handle(), &glyph); glyph != 0 && glyphs.size() < most;
       code = FT_Get_Next_Char(handle(), code, &glyph)) {
    glyphs.push_back(static_cast<int>(glyph));
  }
  return glyphs;
}

uint32_t CJXQ_Font::FirstCodeOfGlyph(int glyph) const {
  constexpr FT_ULong kLastUsefulCode = 0x10FFFF;  // a hostile map can list four billion
  if (charmap_ == kNoCharmap) return 0;
  const auto lock = typeface_->Lock();
  if (!UseCharmap(handle(), charmap_)) return 0;
  FT_UInt found = 0;
  // FreeType walks the codes upwards, so the lowest code of the glyph is returned. This scans the
  // map on every call. Asking for glyph 0 gives 0, as the walk never yields that glyph.
  for (FT_ULong code = FT_Get_First_Char(handle(), &found); found != 0 && code <= kLastUsefulCode;
       code = FT_Get_Next_Char(handle(), code, &found)) {
    if (static_cast<int>(found) == glyph) return code;
  }
  return 0;
}

int CJXQ_Font::GlyphOfName(const char* name) const {
  if (!HasGlyphNames()) return 0;
  const auto lock = typeface_->Lock();
  // FreeType returns 0 for a name that the face does not have.
  return static_cast<int>(FT_Get_Name_Index(handle(), name));
}

std::string CJXQ_Font::NameOfGlyph(int glyph) const {
  if (!HasGlyphNames()) return {};
  const auto lock = typeface_->Lock();
  char name[256];
  // FreeType cuts a longer name to fit the buffer and ends it with a zero.
  return FT_Get_Glyph_Name(handle(), glyph, name, sizeof name) == 0 ? name : "";
}

// Inverts FreeType's glyph-to-CID mapping. If glyphs 0, 1 and 2 have CIDs 0, 5 and 3, the result
// is {0, 0, 0, 2, 0, 1}.
std::vector<uint16_t> CJXQ_Font::GetGlyphsOfCids() const {
  if (!IsSfnt()) return {};  // in a bare CFF font FreeType takes CIDs
  const auto lock = typeface_->Lock();
  std::vector<uint16_t> glyphs;
  FT_UInt cid = 0;
  for (int glyph = 0; glyph < handle()->num_glyphs; ++glyph) {
    // The call fails for a face that is not CID-keyed, and the empty result tells callers so. One
    // CID beyond 16 bits also discards the whole table.
    if (FT_Get_CID_From_Glyph_Index(handle(), glyph, &cid) != 0 || cid > UINT16_MAX) return {};
    // New places are filled with 0, so a CID that no glyph claims leads to "no glyph". The table
    // ends at the highest CID in use, so callers must check its size.
    if (cid >= glyphs.size()) glyphs.resize(cid + 1);
    if (cid != 0) glyphs[cid] = static_cast<uint16_t>(glyph);
  }
  return glyphs;
}

int CJXQ_Font::GetServiceGlyph(char32_t unicode) const {
  // Looks in the Unicode map whichever map the font has selected; a face without one gives 0.
  return GlyphOfCode(unicode, CharmapEncoding::kUnicode).value_or(0);
}

int CJXQ_Font::GetServiceGlyphCount() const { return HasFace() ? static_cast<int>(handle()->num_glyphs) : 0; }
