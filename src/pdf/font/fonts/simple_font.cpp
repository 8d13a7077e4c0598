#include "pdf/font/fonts/simple_font.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/work_limits.h"
#include "pdf/core/objects/object.h"
#include "pdf/font/faces/face_names.h"
#include "pdf/font/fonts/encodings.h"
#include "pdf/font/fonts/glyph_names.h"
#include "pdf/font/fonts/wingdings.h"

using pdf::BaseEncoding;
using pdf::kByteCodeCount;
namespace font_flag = pdf::font_flag;

namespace {

constexpr uint32_t kSpace = ' ';

// A code beyond the table reads entry 0 instead of running past the end of the arrays.
uint32_t TableIndex(uint32_t code) { return code < kByteCodeCount ? code : 0; }

BaseEncoding NamedEncodingOr(std::string_view name, BaseEncoding fallback, bool allow_expert) {
  // An unknown name keeps the fallback. The test for the expert encoding comes afterwards, so it
  // also replaces a fallback that is MacExpert.
  const BaseEncoding named = EncodingFromName(name).value_or(fallback);
  return named == BaseEncoding::kMacExpert && !allow_expert ? BaseEncoding::kWinAnsi : named;
}

}  // namespace

CJXQPDF_SimpleFont::CJXQPDF_SimpleFont(FontKind kind, CJXQPDF_Document* document,
                                       CJXQPDF_Dictionary* dictionary)
    : CJXQPDF_Font(kind, document, dictionary) {
  glyphs_.fill(kUnmapped);
  widths_.fill(kUnknownWidth);
}

bool CJXQPDF_SimpleFont::LoadSimpleFont() {
  const CJXQPDF_Dictionary* descriptor = dictionary_->GetDictFor("FontDescriptor");
  if (descriptor) LoadFontDescriptor(*descriptor);
  // Must come before LoadSubstituteFace, which looks at widths_ and widths_from_face_ to detect a
  // fixed pitch.
  LoadWidths(descriptor);

  // "ABCDEFG+Arial" has its plus sign at index 7 and becomes "Arial", while "ABCDEF+Arial" has it
  // at index 6 and is kept. The size test ensures that some name is left.
  constexpr size_t kLongTagLength = 7;  // the usual tag of six letters stays
  if (!HasFontFile()) {
    LoadSubstituteFace();
  } else if (base_font_.size() > kLongTagLength + 1 && base_font_[kLongTagLength] == '+') {
    base_font_.erase(0, kLongTagLength + 1);
  }

  if (!(flags_ & font_flag::kSymbolic)) base_encoding_ = BaseEncoding::kStandard;
  LoadEncoding();
  // A font without a face still loads: its widths and encoding are usable, but every glyph stays
  // kUnmapped.
  if (!face_.HasFace()) return true;
  MapGlyphs();
  // Copies entries of the finished glyph table, so it has to follow MapGlyphs.
  if (flags_ & font_flag::kAllCap) DrawLowerCaseAsCapitals();
  EnsureFontBox();
  return true;
}

void CJXQPDF_SimpleFont::LoadWidths(const CJXQPDF_Dictionary* descriptor) {
  const CJXQPDF_Array* widths = dictionary_->GetArrayFor("Widths");
  widths_from_face_ = !widths;
  if (!widths) return;
  if (descriptor && descriptor->KeyExist("MissingWidth")) {
    widths_.fill(pdf::ClampMetric(descriptor->GetIntegerFor("MissingWidth")));
  }
  // A negative FirstChar turns into a huge unsigned number, and the loop below then has nothing to
  // do.
  const size_t first = static_cast<uint32_t>(dictionary_->GetIntegerFor("FirstChar"));
  const int last = dictionary_->GetIntegerFor("LastChar");
  size_t end = std::min<size_t>(first + widths->size(), kByteCodeCount);
  // A LastChar of 0 or less counts as absent. With FirstChar 32, three widths and LastChar 33, end
  // drops from 35 to 34, so only codes 32 and 33 get a width.
  if (last > 0) end = std::min(end, static_cast<size_t>(last) + 1);
  for (size_t code = first; code < end; ++code)
    widths_[code] = pdf::ClampMetric(widths->GetIntegerAt(code - first));
}

bool CJXQPDF_SimpleFont::HasUniformWidths() const {
  int common = 0;
  for (const int width : widths_) {
    // Zero and unknown widths say nothing about the pitch. If there are no others, common stays 0
    // and the answer is false.
    if (width == 0 || width == kUnknownWidth) continue;
    if (common != 0 && width != common) return false;
    common = width;
  }
  return common != 0;
}

void CJXQPDF_SimpleFont::LoadSubstituteFace() {
  if (!widths_from_face_ && HasUniformWidths()) flags_ |= font_flag::kFixedPitch;
  const pdf::SubstituteRequest request = DescribeForSubstitute();
  face_.LoadSubstitute(request);

  constexpr int kMediumWeight = 500;
  CJXQ_ByteString name = base_font_;
  name.MakeLower();
  if (base::Contains(name, "bold") || request.weight >= kMediumWeight) flags_ |= font_flag::kForceBold;
  if (base::Contains(name, "italic") || base::Contains(name, "oblique")) flags_ |= font_flag::kItalic;
}

void CJXQPDF_SimpleFont::LoadEncoding() {
  const CJXQPDF_Object* encoding = dictionary_->GetDirectObjectFor("Encoding");
  // An encoding already set to Symbol or ZapfDingbats can't be replaced by a name or a
  // "BaseEncoding" below, though "Differences" still apply on top of it.
  const bool is_fixed =
      base_encoding_ == BaseEncoding::kSymbol || base_encoding_ == BaseEncoding::kZapfDingbats;
  const bool is_sfnt = face_.IsSfnt();
  if (!encoding) {
    if (base_font_ == "Symbol") {
      base_encoding_ = is_sfnt ? BaseEncoding::kSymbolWithoutPrivateUse : BaseEncoding::kSymbol;
    } else if (!HasFontFile() && base_encoding_ == BaseEncoding::kBuiltIn) {
      base_encoding_ = BaseEncoding::kWinAnsi;
    }
  } else if (encoding->IsName() && !is_fixed) {
    if (!(flags_ & font_flag::kSymbolic) || base_font_ != "Symbol") {
      // MacExpert is refused for a plain name and becomes WinAnsi. An encoding dictionary may have
      // it, unless the face is an sfnt.
      base_encoding_ = NamedEncodingOr(encoding->GetConstString(), base_encoding_, false);
    } else if (!is_sfnt) {
      base_encoding_ = BaseEncoding::kSymbol;
    }
  } else if (const CJXQPDF_Dictionary* entries = encoding->AsDictionary()) {
    if (!is_fixed)
      base_encoding_ = NamedEncodingOr(entries->GetConstStringFor("BaseEncoding"), base_encoding_, !is_sfnt);
    // Of the fonts with an encoding dictionary, only an embedded one that isn't an sfnt can keep
    // kBuiltIn beneath its differences.
    if ((!HasFontFile() || is_sfnt) && base_encoding_ == BaseEncoding::kBuiltIn)
      base_encoding_ = BaseEncoding::kStandard;
    if (const CJXQPDF_Array* differences = entries->GetArrayFor("Differences")) LoadDifferences(*differences);
  }
}

// A number sets the code and each name after it takes the next one: [39 /quotesingle 96 /grave /a]
// names codes 39, 96 and 97. If the work budget refuses, differences_ stays empty and the base
// encoding names all codes.
void CJXQPDF_SimpleFont::LoadDifferences(const CJXQPDF_Array& differences) {
  constexpr int64_t kWorkPerElement = 10;
  if (!base::BudgetScope::Spend(std::ssize(differences) * kWorkPerElement)) return;
  differences_.resize(kByteCodeCount);
  int64_t code = 0;
  for (size_t i = 0; i < differences.size(); ++i) {
    const CJXQPDF_Object* element = differences.GetDirectObjectAt(i);
    if (!element || element->IsNull()) continue;
    if (!element->IsName()) {
      code = element->GetInteger();
      continue;
    }
    // A name out of range is dropped but still counted, so in [-1 /a /b] the name b lands on code
    // 0.
    if (code >= 0 && code < kByteCodeCount) differences_[code] = element->GetConstString();
    ++code;
  }
}

const char* CJXQPDF_SimpleFont::DifferenceName(uint32_t code) const {
  // An empty entry counts as no name. The pointer leads into differences_ and is valid only while
  // that entry is unchanged.
  return code < differences_.size() && !differences_[code].empty() ? differences_[code].c_str() : nullptr;
}

const char* CJXQPDF_SimpleFont::GlyphNameIn(BaseEncoding encoding, uint32_t code) const {
  const char* name = DifferenceName(code);
  return name ? name : GetEncodingGlyphName(encoding, code);
}

char16_t CJXQPDF_SimpleFont::UnicodeOfName(std::string_view name) const {
  char32_t unicode = GlyphNameToUnicode(name);
  // In a Dingbats font this lookup is final, even if it finds nothing.
  if (unicode == 0 && base::Contains(base_font_, "Dingbats")) return pdf::DingbatNameToUnicode(name);
  if (unicode == 0) unicode = pdf::SizedSignToUnicode(name);
  // unicodes_ holds one UTF-16 unit per code, so a character above 0xFFFF is given up as 0 rather
  // than cut to a wrong one.
  return unicode <= UINT16_MAX ? static_cast<char16_t>(unicode) : 0;
}

// Symbol fonts keep their glyphs in one of a few blocks of the private use area.
int CJXQPDF_SimpleFont::ProbeSymbolArea(uint32_t code) const {
  // Code 0x41 is tried as 0x41, 0xF041, 0xF141 and 0xF241, and the first glyph other than 0 wins.
  // The caller must have selected the charmap to search.
  for (const uint32_t block : {0x0000, 0xF000, 0xF100, 0xF200}) {
    if (const int glyph = face_.GlyphOfCode(block + code)) return glyph;
  }
  return 0;
}

bool CJXQPDF_SimpleFont::MapThroughSymbolArea() {
  for (uint32_t code = 0; code < kByteCodeCount; ++code) glyphs_[code] = ProbeSymbolArea(code);
  return HasAnyGlyph();
}

bool CJXQPDF_SimpleFont::HasAnyGlyph() const {
  // Meaningful only once every entry has been looked up, because kUnmapped isn't 0 and would pass
  // for a glyph.
  return std::ranges::any_of(glyphs_, [](uint16_t glyph) { return glyph != 0; });
}

void CJXQPDF_SimpleFont::MapGlyphs() {
  if (HasWingdingsStandIn()) {
    MapInWingdingsStandIn();
  } else if (HasSymbolStandIn()) {
    MapInSymbolStandIn();
  } else {
    BuildGlyphMap();
  }
}

bool CJXQPDF_SimpleFont::HasWingdingsStandIn() const {
  const CJXQ_SubstFont* substitute = face_.GetSubstFont();
  return substitute && !substitute->is_exact && pdf::ParseFaceName(DecodeBaseFont()).family == u"wingdings";
}

// Only the pictures change: the text stays what it would be with the real font.
void CJXQPDF_SimpleFont::MapInWingdingsStandIn() {
  // Fills unicodes_ as for the real font. Its glyphs also remain in use if the face has no Unicode
  // charmap.
  BuildGlyphMap();
  if (!face_.SelectCharmap(pdf::CharmapEncoding::kUnicode)) return;
  for (uint32_t code = 0; code < kByteCodeCount; ++code) {
    const int glyph = face_.GlyphOfCode(pdf::WingdingsLookAlike(code));
    // Glyph 0 would draw the face's sign for a missing character, so a code without a look-alike
    // is left unmapped.
    glyphs_[code] = glyph != 0 ? glyph : kUnmapped;
  }
}

bool CJXQPDF_SimpleFont::HasSymbolStandIn() const {
  const CJXQ_SubstFont* substitute = face_.GetSubstFont();
  return substitute && substitute->charset == pdf::FontCharset::kSymbol && face_.HasGlyphNames();
}

// Whatever Latin encoding the dictionary names, Symbol and ZapfDingbats can only mean their own.
void CJXQPDF_SimpleFont::MapInSymbolStandIn() {
  const bool is_symbol = face_.GetSubstFont()->family == u"Symbol";
  // Set before the loop because GetCodeGlyphName reads it. Names from "Differences" still take
  // precedence over this encoding.
  base_encoding_ = is_symbol ? BaseEncoding::kSymbol : BaseEncoding::kZapfDingbats;
  for (uint32_t code = 0; code < kByteCodeCount; ++code) {
    const char* name = GetCodeGlyphName(code);
    if (!name) continue;
    glyphs_[code] = face_.GlyphOfName(name);
    unicodes_[code] = UnicodeOfName(name);
  }
}

void CJXQPDF_SimpleFont::DrawLowerCaseAsCapitals() {
  // The capital lies 32 codes lower: 0x61 goes to 0x41 and 0xE0 to 0xC0. The gap at 0xF7 is the
  // division sign, whose counterpart 0xD7 is the multiplication sign and no capital.
  constexpr std::pair<uint32_t, uint32_t> kLowerCase[] = {{'a', 'z'}, {0xE0, 0xF6}, {0xF8, 0xFD}};
  for (const auto& [first, last] : kLowerCase) {
    for (uint32_t code = first; code <= last; ++code) {
      // An embedded font keeps the lower-case glyphs it has; a substitute's are always replaced.
      if (glyphs_[code] != kUnmapped && IsEmbedded()) continue;
      const uint32_t capital = code - ('a' - 'A');
      glyphs_[code] = glyphs_[capital];
      if (widths_[capital] != 0) widths_[code] = widths_[capital];
    }
  }
}

pdf::FontGlyph CJXQPDF_SimpleFont::GlyphForCharCode(uint32_t code) const {
  const bool is_mapped = code < kByteCodeCount && glyphs_[code] != kUnmapped;
  return {.index = is_mapped ? glyphs_[code] : pdf::kNoGlyph, .face = &face_};
}

int CJXQPDF_SimpleFont::GetCharAdvance(uint32_t code) const {
  const int width = widths_[TableIndex(code)];
  // If the dictionary has "Widths", the measured advance is reported as 0, so a code that neither
  // the array nor "MissingWidth" covers has no advance.
  return width != kUnknownWidth ? width : GetCharMetrics(TableIndex(code)).advance;
}

pdf::GlyphBox CJXQPDF_SimpleFont::GetCharBox(uint32_t code) const {
  return GetCharMetrics(TableIndex(code)).box;
}

CJXQ_Font::GlyphMetrics CJXQPDF_SimpleFont::GetCharMetrics(uint32_t code) const {
  return metrics_.Get(code, [=, this] { return LoadCharMetrics(code); });
}

CJXQ_Font::GlyphMetrics CJXQPDF_SimpleFont::LoadCharMetrics(uint32_t code) const {
  if (glyphs_[code] == kUnmapped) {
    // Other unmapped codes of a substitute borrow the box of the space. The space itself must
    // return here, or an unmapped space would ask for its own box without end.
    if (IsEmbedded() || code == kSpace) return {};
    return {GetCharBox(kSpace), widths_from_face_ ? GetCharAdvance(kSpace) : 0};
  }
  auto [box, advance] = face_.MeasureGlyph(glyphs_[code]).value_or(CJXQ_Font::GlyphMetrics{});
  if (!widths_from_face_) return {box, 0};

  const int64_t width = widths_[code];
  if (width != kUnknownWidth && advance != 0 && !IsEmbedded()) {
    // Scales the box from the face's advance to the font's width: for width 500 and advance 600, a
    // right edge of 540 becomes 450. The 64-bit width keeps the product from overflowing.
    box.left = pdf::ClampMetric(box.left * width / advance);
    box.right = pdf::ClampMetric(box.right * width / advance);
  }
  return {box, advance};
}

bool CJXQPDF_SimpleFont::HasUnicodeMapping() const {
  return dictionary_->KeyExist("ToUnicode") ||
         (base_encoding_ != BaseEncoding::kBuiltIn && base_encoding_ != BaseEncoding::kSymbol &&
          base_encoding_ != BaseEncoding::kZapfDingbats);
}

uint32_t CJXQPDF_SimpleFont::FindCodeInEncoding(char16_t unit) const {
  // A subset may have a code of its base encoding for another glyph, and that one's width.
  const auto has_width_of_glyph = [&](uint32_t code) {
    // An advance of 556 against a width of 540 passes, but against 530 it doesn't.
    constexpr int kSameWidth = 20;
    return !IsEmbedded() || (glyphs_[code] != kUnmapped && std::abs(face_.GetGlyphAdvance(glyphs_[code]) -
                                                                    GetCharAdvance(code)) < kSameWidth);
  };
  uint32_t found = pdf::kNoCharCode;
  for (uint32_t code = 0; code < kByteCodeCount; ++code) {
    if (unicodes_[code] != unit) continue;
    if (found == pdf::kNoCharCode) {
      // The lowest code is the answer unless its width contradicts its glyph and a later code's
      // doesn't. If none agrees, it is still returned.
      found = code;
    } else if (!has_width_of_glyph(found) && has_width_of_glyph(code)) {
      return code;
    }
  }
  return found;
}

bool CJXQPDF_SimpleFont::ReapplyGlyphOverrides() {
  if (!face_.HasFace()) return false;
  if (!IsEmbedded()) MapGlyphs();  // another substitute numbers its glyphs in another way
  CJXQPDF_Font::ReapplyGlyphOverrides();
  // Overrides go in after MapGlyphs, which would otherwise wipe them out. A glyph number of 0 or
  // less hides the code.
  for (const auto& [code, glyph] : GetGlyphOverrides()) {
    if (code < kByteCodeCount) glyphs_[code] = glyph > 0 ? glyph : kUnmapped;
  }
  // The kept boxes and advances were measured on the former glyphs.
  metrics_.Clear();
  return true;
}
