// The names of a font, and the substitute that they lead to.

#include "pdf/font/fonts/font_names.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/code_page.h"
#include "base/utf8.h"
#include "pdf/core/objects/object.h"
#include "pdf/font/faces/font_mapper.h"
#include "pdf/font/faces/standard_names.h"
#include "pdf/font/fonts/encodings.h"
#include "pdf/font/fonts/pdf_font.h"
#include "services/engine_context.h"

namespace {

// Where char is signed, bytes from 0x80 up are negative and would pass the comparison without the
// cast.
bool IsAscii(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return static_cast<uint8_t>(c) < 0x80; });
}

// Names that are neither ASCII nor UTF-8 are mostly Chinese.
CJXQ_WideString DecodeLocalName(std::string_view name) {
  // UTF-8 is tried first because its byte patterns are strict, and GBK would accept many of them
  // too. The local code page is left for names that GBK cannot decode exactly.
  if (base::IsValidUtf8(name)) return CJXQ_WideString::FromUTF8(name);
  return base::DecodeExactly(base::kGbkCodePage, name).value_or(CJXQ_WideString::FromLocal(name));
}

// A null dictionary, a missing key and an empty string all give the empty text.
CJXQ_WideString GetKeyText(const CJXQPDF_Dictionary* dictionary, std::string_view key) {
  const CJXQPDF_Object* value = dictionary ? dictionary->GetDirectObjectFor(key) : nullptr;
  return value && !value->GetConstString().empty() ? value->GetUnicodeText() : CJXQ_WideString();
}

}  // namespace

CJXQ_WideString GetBaseFontText(const CJXQPDF_Font& font) {
  if (font.GetBaseFont().empty()) return {};
  // With a CJK CMap the name is read as character codes of the font itself, so the font has to
  // decode it.
  if (UsesCJKCMapName(font.GetFontDict())) return font.DecodeText(font.GetBaseFont());
  return GetKeyText(font.GetFontDict(), "BaseFont");
}

CJXQ_WideString GetDescendantFamilyText(const CJXQPDF_Font& font) {
  const CJXQPDF_Dictionary* dictionary = font.GetFontDict();
  const CJXQPDF_Array* descendants = dictionary ? dictionary->GetArrayFor("DescendantFonts") : nullptr;
  const CJXQPDF_Dictionary* descendant = descendants ? descendants->GetDictAt(0) : nullptr;
  return descendant ? GetKeyText(descendant->GetDictFor("FontDescriptor"), "FontFamily") : CJXQ_WideString();
}

CJXQ_WideString NormalizeFontName(std::u16string_view name, bool installed_only) {
  const CJXQ_WideString family = MatchFontFaceByName(NormalizeFaceKey(name, true));
  return family.empty() && !installed_only ? CJXQ_WideString(name) : family;
}

CJXQ_WideString CJXQPDF_Font::GetDisplayFontName(pdf::FontNameVariant variant) const {
  CJXQ_WideString& cached = display_names_[static_cast<size_t>(variant)];
  // This lock ends with the if statement, so the search below runs unlocked and two threads may
  // both do it. An empty result is not stored and is searched for again next time.
  if (const std::lock_guard lock(mutex_); !cached.empty()) return cached;
  const CJXQ_WideString name = FindDisplayName(variant);
  if (name.empty()) return name;
  const std::lock_guard lock(mutex_);
  return cached = NormalizeFontName(name);
}

CJXQ_WideString CJXQPDF_Font::FindDisplayName(pdf::FontNameVariant variant) const {
  CJXQ_WideString base_name = StripSubsetPrefix(GetBaseFontText(*this));
  if (IsEmbedded()) {
    // The base name of an embedded font counts only if it contains the family name of the face:
    // "Arial-Bold" fits "Arial". Otherwise the descendant's family is tried, and a "?" in the
    // result sends the search on to the base name.
    const bool base_name_fits = variant == pdf::FontNameVariant::kBaseNameFirst && !base_name.empty() &&
                                base::Contains(base_name, face_.GetFamilyName());
    const CJXQ_WideString name = base_name_fits ? base_name : GetDescendantFamilyText(*this);
    if (!name.empty() && !base::Contains(name, u"?")) return name;
  }
  if (IsContextFeatureEnabled()) {
    CJXQ_WideString lower = base_name;
    lower.MakeLower();
    // The search runs on the lower-case copy and the cut on the original, so "Roboto-Regular"
    // becomes "Roboto". A match at position 0 is ignored, as it would leave nothing.
    if (const int regular = lower.Find(u"-reg"); regular > 0) base_name.resize(regular);
  }
  return base_name;
}

CJXQ_WideString CJXQPDF_Font::DecodeBaseFont() const {
  // Plain ASCII and valid UTF-8 are never read as the font's own codes, even under a CJK CMap.
  const bool is_in_own_coding =
      !IsAscii(base_font_) && !base::IsValidUtf8(base_font_) && UsesCJKCMapName(dictionary_);
  return is_in_own_coding ? DecodeText(base_font_) : DecodeLocalName(base_font_);
}

pdf::SubstituteRequest CJXQPDF_Font::DescribeForSubstitute() const {
  pdf::SubstituteRequest request;
  request.name = DecodeBaseFont();
  request.flags = flags_;
  // A stem of 80 asks for weight 400, one of 140 for weight 700.
  request.weight = pdf::WeightOfStem(stem_width_);
  request.italic_angle = italic_angle_;
  request.vertical = IsVerticalWriting();
  return request;
}

// Only a generic substitute is replaced; an exact or otherwise chosen face stays. The style is
// parsed from the old name before the standard name overwrites it, so a bold font gets the bold
// Times or Helvetica. Overrides are applied again only if the new face loaded.
void CJXQPDF_Font::ReloadSubstituteFace() {
  if (!face_.GetSubstFont() || !face_.GetSubstFont()->is_generic) return;
  pdf::SubstituteRequest request = DescribeForSubstitute();

  constexpr uint32_t kWantsTimes = 0x10;  // not the serif bit
  const pdf::StandardFont family =
      flags_ & kWantsTimes ? pdf::StandardFont::kTimesRoman : pdf::StandardFont::kHelvetica;
  const pdf::FaceName name = pdf::ParseFaceName(request.name);
  request.name =
      CJXQ_WideString::FromLatin1(pdf::StandardFontName(pdf::WithStyle(family, name.bold, name.italic)));
  if (face_.LoadSubstitute(request)) ReapplyGlyphOverrides();
}
